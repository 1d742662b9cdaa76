import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import type { AskedQuestion, Drawing, HostAnswer } from "../drawing";
import { FileDialog } from "./FileDialog";
import { openFrame } from "./frame";
import { MenuBar } from "./MenuBar";
import type { Ask } from "./useFolder";

// The page's half of what the host draws. It runs beside the page's own scripts, which see nothing
// of it, and is loaded when it is first needed.

interface WaitingQuestion {
  resolve(value: unknown): void;
  reject(error: Error): void;
}

const waiting = new Map<number, WaitingQuestion>();
let lastId = 0;

/**
 * Draws over the page until the person has chosen. What the drawing asks the host goes out through
 * `send`; the answers come in through `receiveAnswer`.
 */
export async function draw(
  drawing: Drawing,
  send: (question: AskedQuestion) => void,
): Promise<unknown> {
  const ask = (name: string, ...args: unknown[]) =>
    new Promise((resolve, reject) => {
      const id = ++lastId;
      waiting.set(id, { resolve, reject });
      send({ id, name, args });
    });
  let choose = (_choice: unknown) => {};
  const choice = new Promise((resolve) => {
    choose = resolve;
  });

  const frame = await openFrame(drawing.kind, drawing.title, () => choose(null));
  const root = createRoot(frame.body);
  flushSync(() => root.render(contentOf(drawing, ask as Ask, choose)));
  dispatchEvent(new Event("quillmarsh:drawn")); // the page sends the keys that it has held back
  try {
    return await choice;
  } finally {
    root.unmount();
    frame.close();
  }
}

function contentOf(drawing: Drawing, ask: Ask, choose: (choice: unknown) => void) {
  switch (drawing.kind) {
    case "file-dialog":
      return <FileDialog request={drawing} ask={ask} onChoose={choose} />;
    case "menu-bar":
      return <MenuBar menus={drawing.menus} onChoose={choose} />;
  }
}

export function receiveAnswer(answer: HostAnswer): void {
  const question = waiting.get(answer.id);
  waiting.delete(answer.id);
  if ("error" in answer) question?.reject(new Error(answer.error));
  else question?.resolve(answer.value);
}
