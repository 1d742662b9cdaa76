import { Compartment, type Extension } from "@codemirror/state";
import { EditorView, lineNumbers } from "@codemirror/view";

/** What a person may switch on and off while writing. */
interface WritingAids {
  spellcheck: boolean;
  lineNumbers: boolean;
}

/** Holds them in an editor, which goes on with others as it is. */
export const writingAids = new Compartment();

export function makeWritingAids(wanted: WritingAids): Extension {
  return [
    EditorView.contentAttributes.of({ spellcheck: `${wanted.spellcheck}` }),
    wanted.lineNumbers ? lineNumbers() : [],
  ];
}
