import { EditorView, ViewPlugin } from "@codemirror/view";
import { isAttachable, isAttachableMime } from "../../media/attachment-names";
import type { EmbedPlace } from "../../media/attachments";
import type { EditableNote } from "../../notes/editor-port";
import { pushToast } from "../../ui/toasts";
import { findFocusedGrid } from "../tables/table-grid";
import { holdEmbedPlace } from "./embed-places";

/** Pictures, PDFs, sound and video that are pasted or dropped become attachments of the note. */
export function makeAttachmentPasteHandler(
  note: EditableNote,
  attachFiles: (files: File[], place: EmbedPlace) => Promise<void>,
) {
  const attach = (files: File[]) => void attachFiles(files, holdEmbedPlace(note));
  const paste = (event: ClipboardEvent) => {
    const { clipboardData } = event;
    const files = attachableFilesFromClipboard(clipboardData?.items);
    if (!clipboardData || files.length === 0 || holdsCells(clipboardData)) return false;
    event.preventDefault(); // a text that came along is left out
    attach(files);
    return true;
  };
  // The editor's own handlers don't hear what happens in the cells of a table.
  const pasteInCell = ViewPlugin.define((view) => {
    const hear = (event: ClipboardEvent) => void (findFocusedGrid(view) && paste(event));
    view.contentDOM.addEventListener("paste", hear);
    return { destroy: () => view.contentDOM.removeEventListener("paste", hear) };
  });
  const handlers = EditorView.domEventHandlers({
    paste,
    dragover(event) {
      if (!event.dataTransfer || !dragHasAttachableFile(event.dataTransfer)) return false;
      event.dataTransfer.dropEffect = "copy";
      event.preventDefault();
      return true;
    },
    drop(event, view) {
      const dropped = Array.from(event.dataTransfer?.files ?? []);
      const files = dropped.filter(isAttachable);
      const others = dropped.filter((file) => !files.includes(file));
      // Alone, the editor takes the words of text files.
      void tellOfLeftOut(others, { takesText: files.length === 0 });
      if (files.length === 0) return false;
      event.preventDefault();
      const anchor = view.posAtCoords({ x: event.clientX, y: event.clientY });
      if (anchor !== null) view.dispatch({ selection: { anchor } });
      view.focus();
      attach(files);
      return true;
    },
  });
  return [handlers, pasteInCell];
}

async function tellOfLeftOut(
  files: readonly File[],
  { takesText }: { takesText: boolean },
): Promise<void> {
  const isTaken = await Promise.all(files.map((file) => takesText && isText(file)));
  const names = files.filter((_file, i) => !isTaken[i]).map(({ name }) => `“${name}”`);
  if (names.length === 0) return;
  const reason = "Only pictures, PDFs, sound and video can be dropped into a note";
  pushToast({ kind: "warning", message: `${reason}, not ${names.join(", ")}.` });
}

/** As the editor tells it from others. A folder can't be read at all. */
async function isText(file: File): Promise<boolean> {
  const start = await file
    .slice(0, 10_000)
    .text()
    .catch(() => "\0\0");
  // biome-ignore lint/suspicious/noControlCharactersInRegex: no text has them
  return !/[\0-\x08\x0e-\x1f]{2}/.test(start);
}

function attachableFilesFromClipboard(items: Iterable<DataTransferItem> = []): File[] {
  return Array.from(items)
    .filter(({ kind, type }) => kind === "file" && isAttachableMime(type))
    .flatMap((item) => item.getAsFile() ?? []);
}

/** Whether a picture on the clipboard only shows the cells of a spreadsheet, which are there as text, too. */
function holdsCells(clipboard: DataTransfer): boolean {
  const page = new DOMParser().parseFromString(clipboard.getData("text/html"), "text/html");
  const hasWords = Array.from(page.querySelectorAll("table")).some(
    ({ textContent }) => textContent.trim() !== "",
  );
  return hasWords && clipboard.getData("text/plain") !== "";
}

/** Whether a drop would be taken. Some systems name the files' types only then, or no file at all. */
function dragHasAttachableFile({ types, items }: DataTransfer): boolean {
  if (!types.includes("Files")) return false;
  const isWelcome = ({ kind, type }: DataTransferItem) =>
    kind === "file" && (type === "" || isAttachableMime(type));
  return items.length === 0 || Array.from(items).some(isWelcome);
}
