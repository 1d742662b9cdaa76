import { type FrontmatterData, parseFrontmatter } from "../../shared/front-matter";
import { cutText, paginateSection } from "./pages";
import { listShownLines, readNoteParts, type SlideText } from "./slide-texts";

export type Slide = TitleSlide | SectionSlide | VerseSlide;

interface SlidePlace {
  /** The line of the note with which it begins, counted from 0. */
  line: number;
}

export interface TitleSlide extends SlidePlace {
  kind: "title";
  title: string;
  subtitle: string | null;
}

export interface SectionSlide extends SlidePlace {
  kind: "section";
  /** Empty for text without a heading, and on the later pages of a long section. */
  title: string;
  /** In the order of the note. */
  texts: SlideText[];
}

export interface VerseSlide extends SlidePlace {
  kind: "verse";
  /** As written. */
  ref: string;
  text: string;
}

interface SlideOptions {
  /** Whether the note's title has a slide of its own in front. */
  includeTitleSlide?: boolean;
}

/** In letters. A longer passage goes on on another slide. */
const LONGEST_VERSE = 350;

/** A note as slides. The name stands in for a title that its front matter doesn't give. */
export function parseSlides(
  content: string,
  noteName: string,
  { includeTitleSlide = true }: SlideOptions = {},
): Slide[] {
  const { data, end } = parseFrontmatter(content);
  const firstLine = content.slice(0, end).split("\n").length - 1;
  const slides: Slide[] = [];
  for (const part of readNoteParts(listShownLines(content.slice(end), firstLine))) {
    const { line } = part;
    const section = slides.at(-1);
    if (part.kind === "verse") slides.push(part);
    else if (part.kind === "title") slides.push(makeSection(part.words, [], line));
    else if (section?.kind === "section") section.texts.push(part);
    else slides.push(makeSection("", [part], line));
  }
  const pages = slides.flatMap(paginate);
  return includeTitleSlide ? leadIn(makeTitleSlide(data, noteName), pages) : pages;
}

/** The place, from 0, of the slide on which a line of its note stands. */
export function findSlide(slides: readonly Slide[], line: number): number {
  const place = slides.findLastIndex((slide) => slide.line <= line);
  return Math.max(place, 0);
}

function makeSection(title: string, texts: SlideText[], line: number): SectionSlide {
  return { kind: "section", title, texts, line };
}

function paginate(slide: Slide): Slide[] {
  if (slide.kind === "section") return paginateSection(slide);
  if (slide.kind === "title") return [slide];
  return cutText(slide.text, LONGEST_VERSE).map((text) => ({ ...slide, text: text.trimEnd() }));
}

/**
 * The title slide in front of the others. A heading that repeats the title spells it better, as a file's
 * name can't have the colon of "Luke 7:13", and needs no slide of its own.
 */
function leadIn(title: TitleSlide, slides: readonly Slide[]): Slide[] {
  const isRepeated = (slide: Slide) =>
    slide.kind === "section" && lettersOf(slide.title) === lettersOf(title.title);
  const heading = slides.find(isRepeated) as SectionSlide | undefined;
  const others = slides.filter(
    (slide) => !isRepeated(slide) || (slide as SectionSlide).texts.length > 0,
  );
  return [{ ...title, title: heading?.title ?? title.title }, ...others];
}

function lettersOf(text: string): string {
  const letters = text.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, " ");
  return letters.trim() || text;
}

function makeTitleSlide(data: FrontmatterData, noteName: string): TitleSlide {
  return {
    kind: "title",
    title: stringField(data, "title") ?? noteName,
    subtitle: stringField(data, "subtitle") ?? stringField(data, "type"),
    line: 0,
  };
}

function stringField(data: FrontmatterData, key: string): string | null {
  const value = data.get(key);
  return typeof value === "string" && value.trim() !== "" ? value : null;
}
