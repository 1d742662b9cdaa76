import { EditorView, ViewPlugin } from "@codemirror/view";
import { isAttachable, isAttachableMime } from "../../media/attachment-names";
import type { EmbedPlace } from "../../media/attachments";
import type { EditableNote } from "../../notes/editor-port";
import { findFocusedGrid } from "../tables/table-grid";
import { holdEmbedPlace } from "./embed-places";

/** Pictures, PDFs, sound and video that are pasted or dropped become attachments of the note. */
export function makeAttachmentPasteHandler(
  note: EditableNote,
  attachFiles: (files: File[], place: EmbedPlace) => Promise<void>,
) {
  const attach = (files: File[]) => void attachFiles(files, holdEmbedPlace(note));
  const paste = (event: ClipboardEvent) => {
    const files = attachableFilesFromClipboard(event.clipboardData?.items);
    if (files.length === 0) return false;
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
      const files = Array.from(event.dataTransfer?.files ?? []).filter(isAttachable);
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

function attachableFilesFromClipboard(items: Iterable<DataTransferItem> = []): File[] {
  return Array.from(items)
    .filter(({ kind, type }) => kind === "file" && isAttachableMime(type))
    .flatMap((item) => item.getAsFile() ?? []);
}

/** Whether a drop would be taken. Some systems name the files' types only then, or no file at all. */
function dragHasAttachableFile({ types, items }: DataTransfer): boolean {
  if (!types.includes("Files")) return false;
  const isWelcome = ({ kind, type }: DataTransferItem) =>
    kind === "file" && (type === "" || isAttachableMime(type));
  return items.length === 0 || Array.from(items).some(isWelcome);
}
