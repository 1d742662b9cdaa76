import type { BibleBook, VerseRef } from "../../shared/bible/records";
import { LastingMap } from "../../shared/links/lasting-map";
import type { FileMeta, LastingLinkIndex, LinkRef } from "../../shared/links/records";
import { basename } from "../../shared/paths";
import { getTargetReader, listVerseKeys } from "../notes/cited-verses";
import type { InlineRefMap } from "../notes/inline-refs";
import { forEachInSlices } from "../notes/slices";
import type { VerseBacklinkMap, VerseMention } from "../notes/verse-backlinks";
import type { VerseHeatMap } from "../notes/verse-heat";

/** How often the study's notes cite each verse, and which do. */
export interface VerseCitations {
  heat: VerseHeatMap;
  backlinks: VerseBacklinkMap;
}

/** What a file said when it was counted. */
interface Source {
  mention: VerseMention;
  links: LinkRef[] | undefined;
  refs: VerseRef[] | undefined;
}

/**
 * Keeps the citations of a study, worked out once for all pages. The maps say what `computeUserHeat`
 * and `computeVerseBacklinks` would, but for thousands of notes those take some 80 ms, and nobody
 * should feel a save: only files that say something else are counted again.
 */
export class CitationKeeper {
  #readTarget: (target: string) => VerseRef | null;
  #citations: VerseCitations = { heat: new Map(), backlinks: new Map() };
  #sources = new Map<string, Source>();
  /** What was taken last. */
  #fileMeta = new LastingMap<FileMeta>();
  #inlineRefs: InlineRefMap = new Map();
  /** The files that say something else now, until they are counted again. */
  #changed = new Set<string>();
  /** Of each file in the study's order, which is that of the mentions. */
  #places = new Map<string, number>();

  constructor(books: readonly BibleBook[]) {
    this.#readTarget = getTargetReader(books);
  }

  /**
   * Takes what the notes say now. The record is new whenever they say something else; the maps in it
   * are the same, brought up to date.
   */
  async update(
    { fileMeta }: Pick<LastingLinkIndex, "fileMeta">,
    inlineRefs: InlineRefMap,
    signal?: AbortSignal,
  ): Promise<VerseCitations> {
    const linksOf = (path: string) => fileMeta.get(path)?.links;
    const haveSameRefs = inlineRefs === this.#inlineRefs;
    const listed = haveSameRefs ? [] : [...inlineRefs.keys(), ...this.#sources.keys()];
    const unlike = fileMeta.keysUnlike(this.#fileMeta);
    this.#fileMeta = fileMeta;
    this.#inlineRefs = inlineRefs;
    for (const path of [...this.#changed, ...unlike, ...listed]) {
      const source = this.#sources.get(path);
      const isSame = source?.links === linksOf(path) && source?.refs === inlineRefs.get(path);
      if (isSame) this.#changed.delete(path);
      else this.#changed.add(path);
    }
    if (this.#changed.size === 0) return this.#citations;

    const changed = Array.from(this.#changed);
    // The study has another order only when files have come or gone.
    if (changed.some((path) => fileMeta.has(path) !== this.#places.has(path))) {
      this.#places = new Map(Array.from(fileMeta.keys(), (path, place) => [path, place]));
    }
    this.#citations = { ...this.#citations };
    const count = (path: string) => {
      this.#replace(path, linksOf(path), inlineRefs.get(path));
      this.#changed.delete(path);
    };
    await forEachInSlices(changed, count, signal);
    return this.#citations;
  }

  #replace(path: string, links?: LinkRef[], refs?: VerseRef[]): void {
    const before = this.#sources.get(path);
    if (before) {
      this.#count(before, -1);
      this.#sources.delete(path);
    }
    if (!links && !refs) return;
    const mention = { path, name: basename(path).replace(/\.md$/i, "") };
    const source = { mention, links, refs };
    this.#sources.set(path, source);
    this.#count(source, 1);
  }

  /** Adds what a file cites, or takes it away. */
  #count({ mention, links = [], refs = [] }: Source, step: 1 | -1): void {
    const { heat, backlinks } = this.#citations;
    const linkedRefs = links.flatMap(({ target }) => this.#readTarget(target) ?? []);
    for (const ref of [...linkedRefs, ...refs]) {
      const counts = heat.get(ref.book) ?? new Map<string, number>();
      const mentions = backlinks.get(ref.book) ?? new Map<string, VerseMention[]>();
      heat.set(ref.book, counts);
      backlinks.set(ref.book, mentions);
      for (const key of listVerseKeys(ref)) {
        const count = (counts.get(key) ?? 0) + step;
        if (count > 0) counts.set(key, count);
        else counts.delete(key);

        const others = mentions.get(key) ?? [];
        if (step === 1) this.#insert(others, mention);
        else removeItem(others, mention);
        if (others.length > 0) mentions.set(key, others);
        else mentions.delete(key);
      }
      if (counts.size > 0) continue;
      heat.delete(ref.book);
      backlinks.delete(ref.book);
    }
  }

  /** Adds a file to those that cite a verse, unless it is there. */
  #insert(mentions: VerseMention[], mention: VerseMention): void {
    const placeOf = ({ path }: VerseMention) => this.#places.get(path) ?? 0;
    const place = placeOf(mention);
    // From the end, as at first the files come one after the other.
    const before = mentions.findLastIndex((other) => placeOf(other) <= place);
    if (mentions[before] !== mention) mentions.splice(before + 1, 0, mention);
  }
}

function removeItem<Item>(items: Item[], item: Item): void {
  const index = items.indexOf(item);
  if (index >= 0) items.splice(index, 1);
}
