/** One thing in the window that the tour explains. */
export interface TourStep {
  /** Told to the owner, who may have to bring the thing onto the screen first. */
  id: TourStepId;
  title: string;
  description: string;
  /** Finds the element that it lights: the first one wins. */
  targetSelector: string;
}

export type TourStepId =
  | "notes-library"
  | "create-note"
  | "create-topic"
  | "editor-area"
  | "ai-assistant"
  | "graph-view"
  | "graph-controls"
  | "help-library";

export const TOUR_STEPS: readonly TourStep[] = [
  {
    id: "notes-library",
    title: "Notes and topics library",
    description:
      "The left sidebar is your study library. Topics group related notes, loose notes stay visible, and installed resources live below your own work.",
    targetSelector: marked("notes-library"),
  },
  {
    id: "create-note",
    title: "Create a new note",
    description:
      "Use the note button to start a fresh note. Quillmarsh opens it immediately and focuses the title so you can name it without hunting around.",
    targetSelector: marked("create-note"),
  },
  {
    id: "create-topic",
    title: "Create a new topic",
    description:
      "When the Topics panel is active, the folder button becomes New topic. Topics create a home for notes that belong together.",
    targetSelector: marked("create-topic"),
  },
  {
    id: "editor-area",
    title: "Write in the editor",
    description:
      "The center pane is where you write. Type normally, link notes with [[double brackets]], cite Bible references, and let auto-save handle the rest.",
    targetSelector: marked("editor-area"),
  },
  {
    id: "ai-assistant",
    title: "AI assistant",
    description:
      "The AI panel can summarize, draft, search Scripture, and work with the note you have open. It writes when you ask it to, and asks before it deletes a note or makes several.",
    targetSelector: marked("ai-assistant"),
  },
  {
    id: "graph-view",
    title: "Graph View",
    description:
      "Graph View shows how notes connect through links, topics, tags, and Bible references. Use it to find clusters, hubs, and lonely notes.",
    targetSelector: marked("graph-view"),
  },
  {
    id: "graph-controls",
    title: "Graph controls and graph AI",
    description:
      "Use the graph controls to search, filter, change scope, and tune the layout. Switch the sidebar to AI here when you want graph-aware help.",
    targetSelector: marked("graph-controls"),
  },
  {
    id: "help-library",
    title: "Help library",
    description:
      "The help button is always nearby. Open it for guides on notes, topics, AI, graph view, Bible study, and presenting.",
    targetSelector: marked("help-button"),
  },
];

function marked(target: string): string {
  return `[data-tour="${target}"]`;
}
