import { Decoration, WidgetType } from "@codemirror/view";
import { decorateVisible } from "./visible-decorations";

const HR_LINE_RE = /^\s{0,3}(?:(?:-\s*){3,}|(?:\*\s*){3,}|(?:_\s*){3,})$/;

/** Draws a line such as "---" as an ornament, unless the selection touches it. */
export function dividerDecorationPlugin() {
  return decorateVisible(
    ({ state: { doc, selection }, visibleRanges }) => {
      const { main } = selection;
      const decorations = [];
      let number = 1; // of a line that is very long, several ranges may be in view
      for (const { from, to } of visibleRanges) {
        const last = doc.lineAt(to).number;
        for (number = Math.max(number, doc.lineAt(from).number); number <= last; number++) {
          const line = doc.line(number);
          if (!HR_LINE_RE.test(line.text)) continue;
          const isTouched = main.from <= line.to && main.to >= line.from;
          decorations.push(dividerLine.range(line.from));
          if (!isTouched) decorations.push(ornament.range(line.from, line.to));
        }
      }
      return Decoration.set(decorations);
    },
    ({ selectionSet }) => selectionSet,
  );
}

class DividerWidget extends WidgetType {
  override eq(): boolean {
    return true;
  }

  override toDOM(): HTMLElement {
    const dots = ["cm-hr-dot", "cm-hr-dot", "cm-hr-dot"].map((name) => makeSpan(name));
    const divider = makeSpan(
      "cm-hr-ornament",
      makeSpan("cm-hr-rule cm-hr-rule-left"),
      makeSpan("cm-hr-dots", ...dots),
      makeSpan("cm-hr-rule cm-hr-rule-right"),
    );
    divider.role = "separator";
    divider.ariaHidden = "false";
    divider.ariaLabel = "Section break";
    return divider;
  }
}

/** As high with the ornament as with its text, so that nothing jumps when the caret comes by. */
const dividerLine = Decoration.line({ class: "cm-hr-line" });
const ornament = Decoration.replace({ widget: new DividerWidget() });

function makeSpan(className: string, ...children: HTMLElement[]): HTMLElement {
  const span = document.createElement("span");
  span.className = className;
  span.append(...children);
  return span;
}
