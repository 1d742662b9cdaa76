import { SearchQuery, search, searchPanelOpen, setSearchQuery } from "@codemirror/search";
import { EditorState, type Extension } from "@codemirror/state";
import { EditorView } from "@codemirror/view";
import { positionPastFrontmatter } from "./frontmatter";

/** "Find" and "Replace" above the text. Where front matter is hidden, nothing is looked for there. */
export function findPanel(hidesFrontmatter: boolean): Extension {
  const test = hidesFrontmatter ? isBehindFrontmatter : undefined;
  return [
    search({ top: true }),
    EditorState.phrases.of(FIND_PANEL_WORDS),
    EditorState.transactionExtender.of(({ effects }) => {
      const queries = effects.filter(
        (effect) => effect.is(setSearchQuery) && !(effect.value instanceof NoteQuery),
      );
      if (queries.length === 0) return null; // else the note's next text would be made once more
      return {
        effects: queries.map(({ value }) => setSearchQuery.of(new NoteQuery({ ...value, test }))),
      };
    }),
    EditorView.updateListener.of(({ view, startState, state }) => {
      if (!searchPanelOpen(state) || searchPanelOpen(startState)) return;
      const [find, replace] = view.dom.querySelectorAll(".cm-search .cm-textfield");
      if (replace) find?.after(replace); // Tab leads from one to the other, and then to the buttons
      // The panel waits for a key to come up, which may be after Enter.
      find?.addEventListener("input", () => find.dispatchEvent(new Event("change")));
    }),
  ];
}

const FIND_PANEL_WORDS = {
  next: "Next",
  previous: "Previous",
  all: "Select all",
  "match case": "Match case",
  regexp: "Pattern",
  "by word": "Whole words",
  replace: "Replace",
  "replace all": "Replace all",
  close: "Close",
  go: "Go",
};

function isBehindFrontmatter(_match: string, { doc }: EditorState, from: number): boolean {
  return from >= positionPastFrontmatter(doc);
}

/** What the library makes of a query to look through a text. Its types leave that out. */
interface Finder {
  create(): object;
}

/**
 * Finds quotes and apostrophes of each kind, as typing makes proper ones of those on the keyboard. The panel
 * shows the query as it was typed.
 */
class NoteQuery extends SearchQuery {
  create(): object {
    const { prototype } = SearchQuery as unknown as { prototype: Finder };
    if (this.regexp || !/['‘’"“”]/.test(this.search)) return prototype.create.call(this);
    const finder = prototype.create.call(
      new SearchQuery({
        ...this,
        search: this.search
          .replace(/\\[nrt\\]|[.*+?^${}()|[\]\\]/g, (sign) => (sign[1] ? sign : `\\${sign}`))
          .replace(/['‘’]/g, "['‘’]")
          .replace(/["“”]/g, '["“”]'),
        replace: this.replace.replaceAll("$", "$$$$"), // it would name a part of what was found
        regexp: true,
      }),
    );
    return new Proxy(finder, {
      get: (finder, key) => {
        if (key === "spec") return this;
        const member: unknown = Reflect.get(finder, key);
        return typeof member === "function" ? member.bind(finder) : member;
      },
    });
  }
}
