import { bible } from "./articles/bible";
import { connections } from "./articles/connections";
import { gettingStarted } from "./articles/getting-started";
import { library } from "./articles/library";
import { maps } from "./articles/maps";
import { organizing } from "./articles/organizing";
import { plans } from "./articles/plans";
import { present } from "./articles/present";
import { recording } from "./articles/recording";
import { settings } from "./articles/settings";
import { templates } from "./articles/templates";
import { views } from "./articles/views";
import { workspace } from "./articles/workspace";
import { writing } from "./articles/writing";

export interface HelpCategory {
  id: string;
  label: string;
}

export interface HelpArticle extends CategoryArticle {
  categoryId: string;
}

export interface CategoryArticle {
  /** Unique among all. */
  id: string;
  title: string;
  /** One sentence. */
  summary: string;
  /** In the grammar of `article-body.ts`, with the keys of a Mac. */
  body: string;
}

const CHAPTERS: readonly (HelpCategory & { articles: readonly CategoryArticle[] })[] = [
  { id: "getting-started", label: "Getting Started", articles: gettingStarted },
  { id: "writing", label: "Writing Notes", articles: writing },
  { id: "views", label: "Views & Display", articles: views },
  { id: "present", label: "Present & Slides", articles: present },
  { id: "organizing", label: "Organizing", articles: organizing },
  { id: "bible", label: "Bible Reader", articles: bible },
  { id: "maps", label: "Maps & Atlas", articles: maps },
  { id: "connections", label: "Graph & Heatmap", articles: connections },
  { id: "workspace", label: "Workspace", articles: workspace },
  { id: "templates", label: "Templates", articles: templates },
  { id: "plans", label: "Reading Plans", articles: plans },
  { id: "library", label: "Resource Library", articles: library },
  { id: "recording", label: "Recording", articles: recording },
  { id: "settings", label: "Settings & Updates", articles: settings },
];

export const HELP_CATEGORIES: readonly HelpCategory[] = CHAPTERS;

export const HELP_ARTICLES: readonly HelpArticle[] = CHAPTERS.flatMap(({ id, articles }) =>
  articles.map((article) => ({ ...article, categoryId: id })),
);
