import { afterEach, expect, test, vi } from "vitest";
import { Desk, type PaneEditor } from "../../test/harness/desk";
import { walkGroups } from "../workspace/tree";

/** A note as all the world knows it, whatever its file is called. */
interface KnownNote {
  path: string;
  /** The one that the window knows: it hears late of a rename. */
  shownPath: string;
  /** The words that somebody wrote in it and nobody took out. Each was written only once. */
  words: Set<string>;
  /** What the other program took out: the person may bring it back without having seen that. */
  takenOut: Set<string>;
  isTypedIn: boolean;
  /** Whether the other program has deleted it. */
  isGone: boolean;
  /** How many writes the disk had seen when the note was made. */
  firstWrite: number;
}

/** One day at the desk: a person at two panes, another program, and a disk that is slow or full. */
class Day {
  readonly desk = new Desk();
  /** What has happened, to read it after a failure. */
  readonly log: string[] = [];
  #notes: KnownNote[] = [];
  /** Paths that the person has taken from a note. */
  #leftPaths = new Set<string>();
  /** Whether somebody is about to rename, delete or replace a file. */
  #isFiling = false;
  /** Makes the file anew that the other program is replacing. */
  #endAbsence = () => {};
  /** Changes that the back end has seen and not yet announced. */
  #announcements: string[] = [];
  #names = 0;
  #random: () => number;

  constructor(seed: number, { isCareless = false } = {}) {
    this.#random = makeRandom(seed);
    this.desk.disk.isCareless = isCareless;
    this.desk.disk.onMove = (oldPath, newPath) => {
      for (const note of this.#notes) if (note.path === oldPath) note.path = newPath;
      // A name that is free again is soon taken.
      if (this.#random() < 0.3) this.#create(oldPath);
      else this.#leftPaths.add(oldPath);
    };
  }

  /** How often each thing happens among the others. */
  readonly #steps: [weight: number, step: () => unknown][] = [
    [30, () => this.#type()],
    [3, () => this.#takeBack()],
    [3, () => this.#compose()],
    [28, () => this.#letDiskWork()],
    [12, () => this.#letTimePass()],
    [8, () => this.#changeFromOutside()],
    [1, () => this.#deleteFromOutside()],
    [5, () => this.#announce()],
    [2, () => this.#fillDisk()],
    [3, () => this.#open()],
    [3, () => this.#close()],
    [3, () => this.#rename()],
    [1, () => this.#delete()],
  ];

  async spend(): Promise<void> {
    const { desk } = this;
    for (const name of ["A", "B", "C"]) this.#create(`/Study/${name}.md`);
    void desk.opening.handleOpenFile("/Study/A.md");
    await desk.rest();
    desk.opening.handleSplitActive();
    void desk.opening.handleOpenFile("/Study/A.md");
    await desk.rest();

    const total = this.#steps.reduce((sum, [weight]) => sum + weight, 0);
    for (let i = 0; i < 60; i++) {
      let roll = this.#random() * total;
      const [, step] = this.#steps.find(([weight]) => {
        roll -= weight;
        return roll < 0;
      }) ?? [0, () => {}];
      await step();
      await desk.settle();
    }
  }

  /** Closes the window in the midst of it all, and tells what isn't on the disk then. */
  async closeWindow(): Promise<string[]> {
    const { disk, notes } = this.desk;
    disk.failure = null;
    this.#endAbsence();
    notes.sayLastWords();
    disk.finishUnheard();
    const texts = Array.from(disk.files.values()).join("\n");
    return this.#notes
      .filter(({ isGone }) => !isGone) // the window asks before it drops these
      .flatMap(({ path, words }) =>
        findLost(words, texts).map((word) => `${path} has lost ${word}`),
      );
  }

  /** Lets the disk stay full, and tells what isn't on the screen then, with the reason. */
  async findUnseen(): Promise<string[]> {
    const { desk } = this;
    desk.disk.failure = "ENOSPC: no space left on device";
    for (const editor of desk.editors) editor.isComposing = false;
    await desk.rest();
    return this.#notes.flatMap(({ path, words }) => {
      const unwritten = findLost(words, desk.disk.files.get(path));
      const note = desk.notes.find(path);
      const isShown = desk.workspace.getState().contents.has(path) && note?.getState();
      const unseen = isShown ? findLost(unwritten, note?.text.toString()) : unwritten;
      return unseen.map((word) => `${path} has lost ${word}`);
    });
  }

  /** Lets everything come to rest, and tells what is wrong then. */
  async findFaults(): Promise<string[]> {
    const { desk } = this;
    const { disk, notes } = desk;
    disk.failure = null;
    for (const editor of desk.editors) editor.isComposing = false;
    await desk.rest();
    for (const path of this.#announcements.splice(0)) notes.fileChanged(path);
    if (this.#notes.some(({ isGone }) => isGone)) notes.treeChanged();
    await desk.rest();
    for (const note of notes.getState()) {
      if (note.getState()?.kind !== "gone") continue;
      notes.saveAgain(note);
      for (const known of this.#notes) known.isTypedIn ||= known.path === note.path;
    }
    await desk.rest();

    const faults = notes.getState().map(({ path }) => `${path} can't be written`);
    for (const { path, words, isTypedIn, firstWrite } of this.#notes) {
      const text = disk.files.get(path);
      const lost = findLost(words, text);
      if (lost.length > 0) faults.push(`${path} has lost ${lost}: ${JSON.stringify(text)}`);
      const shown = notes.find(path)?.text.toString() ?? text;
      if (shown !== text) faults.push(`${path} reads ${JSON.stringify(shown)} in the window`);
      const isWritten = disk.writes.slice(firstWrite).some((write) => write.path === path);
      if (isWritten && !isTypedIn) faults.push(`${path} was written, but nobody typed in it`);
    }
    for (const { note, text } of desk.editors) {
      if (text !== note.text.toString()) faults.push(`${JSON.stringify(text)} in an editor`);
    }
    const back = Array.from(this.#leftPaths).filter((path) => disk.files.has(path));
    return [...faults, ...back.map((path) => `${path} came back`)];
  }

  #type(): void {
    this.#edit("types", (editor) => editor.type(this.#makeChange(editor.text)));
  }

  #takeBack(): void {
    this.#edit("takes back", (editor) => editor.undo());
  }

  #edit(what: string, edit: (editor: PaneEditor) => void): void {
    const editor = this.#pick(this.desk.editors);
    if (!editor) return;
    const before = editor.text;
    edit(editor);
    this.#say(`${what} in ${editor.note.path}: ${JSON.stringify(editor.text)}`);
    const note = this.#notes.find(({ shownPath }) => shownPath === editor.note.path);
    if (!note) return;
    note.isTypedIn = true;
    follow(note, before, editor.text);
  }

  #compose(): void {
    const editor = this.#pick(this.desk.editors);
    if (!editor) return;
    editor.isComposing = !editor.isComposing;
    this.#say(`${editor.isComposing ? "begins" : "ends"} to compose in ${editor.note.path}`);
  }

  #letDiskWork(): void {
    const { disk } = this.desk;
    const loses = this.#random() < 0.02;
    this.#say(`the disk ${loses ? "loses an answer" : "works"}`);
    disk.work({ losesAnswer: loses });
  }

  async #letTimePass(): Promise<void> {
    const duration = this.#pick([100, 300, 600, 1500]) ?? 0;
    this.#say(`${duration} ms pass`);
    await this.desk.pass(duration);
  }

  #fillDisk(): void {
    const { disk } = this.desk;
    disk.failure = disk.failure ? null : "ENOSPC: no space left on device";
    this.#say(`the disk is ${disk.failure ? "full" : "well again"}`);
  }

  #changeFromOutside(): void {
    const note = this.#pick(this.#notes);
    const before = this.desk.disk.files.get(note?.path ?? "");
    if (!note || !before) return; // it is being replaced
    const { from, to, insert } = this.#makeChange(before);
    this.#writeFromOutside(note, before, before.slice(0, from) + insert + before.slice(to));
  }

  #writeFromOutside(note: KnownNote, before: string, text: string): void {
    this.#say(`another program makes ${note.path} ${JSON.stringify(text)}`);
    this.desk.disk.files.set(note.path, text);
    for (const word of findLost(countWords(before).keys(), text)) note.takenOut.add(word);
    follow(note, before, text);
    this.#announcements.push(note.path);
  }

  /** For good, or to make it anew as some programs do when they save; others empty it for that. */
  #deleteFromOutside(): void {
    const note = this.#pick(this.#notes);
    const before = this.desk.disk.files.get(note?.path ?? "");
    if (!note || before === undefined || this.#isFiling) return;
    const text = `${before} ${this.#newWord()}`;
    const isSaving = this.#random() < 0.7;
    const isEmptied = isSaving && this.#random() < 0.5;
    this.#say(
      `another program ${isEmptied ? "empties" : "deletes"} ${note.path}${isSaving ? " and makes it anew" : ""}`,
    );
    if (isEmptied) this.desk.disk.files.set(note.path, "");
    else this.desk.disk.files.delete(note.path);
    if (isSaving) {
      this.#isFiling = true;
      this.#endAbsence = () => {
        this.#endAbsence = () => {};
        this.#isFiling = false;
        this.#writeFromOutside(note, before, text);
      };
      if (isEmptied) this.#announcements.push(note.path);
      setTimeout(() => this.#endAbsence(), 400);
    } else {
      note.isGone = true;
      for (const word of countWords(before).keys()) {
        note.words.delete(word);
        note.takenOut.add(word);
      }
    }
  }

  #create(path: string): void {
    const text = [1, 2, 3].map(() => this.#newWord()).join(this.#pick([" ", "\n"]));
    this.#say(`another program creates ${path}: ${JSON.stringify(text)}`);
    this.desk.disk.files.set(path, text);
    this.#notes.push({
      path,
      shownPath: path,
      words: new Set(countWords(text).keys()),
      takenOut: new Set(),
      isTypedIn: false,
      isGone: false,
      firstWrite: this.desk.disk.writes.length,
    });
  }

  #announce(): void {
    const path = this.#announcements.shift();
    if (path === undefined) return;
    this.#say(`${path} is announced`);
    this.desk.notes.fileChanged(path);
  }

  #open(): void {
    const note = this.#pick(this.#notes);
    const group = this.#pick(walkGroups(this.desk.workspace.getState().root));
    if (!note || !group) return;
    if (this.desk.disk.files.get(note.path) === "") return; // nobody can tell it from an empty note
    this.#say(`opens ${note.path}`);
    void this.desk.opening.handleOpenFile(note.path, group.id);
  }

  #close(): void {
    const group = this.#pick(walkGroups(this.desk.workspace.getState().root));
    if (!group?.activeTab) return;
    this.#say(`closes ${group.activeTab}`);
    void this.desk.opening.handleCloseTab(group.id, group.activeTab);
  }

  #rename(): void {
    const note = this.#pick(this.#notes);
    if (!note || this.#isFiling) return;
    const isFolder = this.#random() < 0.2;
    const oldPath = isFolder ? note.path.slice(0, note.path.lastIndexOf("/")) : note.path;
    const name = `N${++this.#names}`;
    this.#say(`renames ${oldPath} to ${name}`);
    const takeAlong = (newPath: string) => {
      // The window also moves a note whose file has gone.
      for (const note of this.#notes) {
        const isMoved = note.isGone && note.path.startsWith(oldPath);
        if (isMoved) note.path = newPath + note.path.slice(oldPath.length);
      }
    };
    this.#file(this.desk.notes.renameFile(oldPath, name).then(takeAlong));
  }

  #delete(): void {
    const note = this.#pick(this.#notes);
    if (!note || note.isGone || this.#isFiling) return;
    this.#say(`deletes ${note.path}`);
    this.#notes = this.#notes.filter((other) => other !== note);
    const { path } = note;
    this.#file(this.desk.notes.deleteFile(path).then(() => this.#leftPaths.add(path)));
  }

  #file(answer: Promise<unknown>): void {
    this.#isFiling = true;
    const end = () => {
      this.#isFiling = false;
      for (const note of this.#notes) note.shownPath = note.path;
    };
    answer.then(end, end);
  }

  /** Takes a word out, writes a new one, or both. */
  #makeChange(text: string) {
    const word = this.#pick(Array.from(text.matchAll(WORD_RE)));
    const from = word?.index ?? 0;
    const to = from + (word?.[0].length ?? 0);
    const roll = this.#random();
    if (roll < 0.1) return { from, to, insert: "" };
    if (roll < 0.3) return { from, to, insert: this.#newWord() };
    if (roll < 0.5) return { from: text.length, to: text.length, insert: `\n${this.#newWord()}` };
    return { from: to, to, insert: this.#pick([" ", "\n"]) + this.#newWord() };
  }

  #newWord(): string {
    return `w${++this.#names}`;
  }

  #say(what: string): void {
    this.log.push(what);
  }

  #pick<Item>(items: readonly Item[]): Item | undefined {
    return items[Math.floor(this.#random() * items.length)];
  }
}

const WORD_RE = /\bw\d+\b/g;

/** Each with how often it stands there: once, but for lines of which both versions were kept. */
function countWords(text = ""): Map<string, number> {
  const counts = new Map<string, number>();
  for (const word of text.match(WORD_RE) ?? []) counts.set(word, (counts.get(word) ?? 0) + 1);
  return counts;
}

function findLost(words: Iterable<string>, text: string | undefined): string[] {
  const there = countWords(text);
  return Array.from(words).filter((word) => !there.has(word));
}

function follow({ words, takenOut }: KnownNote, before: string, after: string): void {
  const [old, now] = [countWords(before), countWords(after)];
  for (const [word, count] of old) if ((now.get(word) ?? 0) < count) words.delete(word);
  for (const word of now.keys()) if (!old.has(word) && !takenOut.has(word)) words.add(word);
}

/** The same numbers for the same seed. */
function makeRandom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

type Ending = "findFaults" | "findUnseen" | "closeWindow";

/** Spends many days at the desk, and tells the story of the first that ended badly. */
async function findBadDay(ending: Ending, days: number, { isCareless = false } = {}) {
  for (let seed = 1; seed <= days; seed++) {
    const day = new Day(seed, { isCareless });
    await day.spend();
    const faults = await day[ending]();
    if (faults.length > 0) return [`Seed ${seed}`, ...day.log, "", ...faults].join("\n");
  }
  return null;
}

afterEach(() => {
  vi.unstubAllGlobals();
});

test.each<[string, Ending, number]>([
  ["in its file and in all editors, once everything is at rest", "findFaults", 1000],
  ["on the screen with the reason, while the disk is full", "findUnseen", 300],
  ["on the disk, when the window closes in the midst of it all", "closeWindow", 300],
])("every word stands %s", async (_where, ending, days) => {
  expect(await findBadDay(ending, days)).toBeNull();
});

test("words would be lost if a save replaced whatever is there", async () => {
  expect(await findBadDay("findFaults", 100, { isCareless: true })).toContain("has lost");
});
