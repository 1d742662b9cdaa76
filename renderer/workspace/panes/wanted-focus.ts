import type { TabPath } from "../../../shared/workspace";
import { Store } from "../../stores/store";
import { isSpecialPath } from "../tab-paths";

/** Asks the view of a tab to take the keyboard's focus, once for each id. */
export interface FocusRequest {
  path: TabPath;
  id: number;
  /** A note's title comes with its text selected, to be typed over. Other views have no title. */
  part: "title" | "text";
  /** Where the caret goes in the text; without it, it stays where the editor has it. */
  caret?: number;
  /** What had the focus then. The request lapses when the person has put it elsewhere. */
  from: Element | null;
}

/** Which tab is to take the keyboard's focus. It may only be opening yet. */
export class WantedFocus {
  readonly request = new Store<FocusRequest | null>(null);
  #lastTakenId = 0;
  #findFocus: () => Element | null;
  #holdLetters: (path: TabPath) => void;

  constructor(
    findFocus: () => Element | null = () => null,
    holdLetters: (path: TabPath) => void = () => {},
  ) {
    this.#findFocus = findFocus;
    this.#holdLetters = holdLetters;
  }

  /** Gives the focus to what a tab shows, so that the keys go on there. A note takes those typed before. */
  ask = (path: TabPath, part: FocusRequest["part"] = "text", caret?: number): void => {
    const from = this.#findFocus();
    if (!isSpecialPath(path)) this.#holdLetters(path);
    const id = (this.request.getState()?.id ?? 0) + 1;
    this.request.setState({ path, id, part, caret, from });
  };

  /** What a tab is asked. Asking this is acting on it: nobody else will. */
  take(path: TabPath): FocusRequest | null {
    const request = this.request.getState();
    if (!request || !this.isAsked(path)) return null;
    this.#lastTakenId = request.id;
    return request;
  }

  /** Whether a tab is asked for the focus and hasn't taken it yet. */
  isAsked(path: TabPath | null): boolean {
    const request = this.request.getState();
    return request !== null && request.path === path && request.id !== this.#lastTakenId;
  }
}
