import { noteName } from "../../shared/paths";
import type { PaneNode } from "../../shared/workspace";
import { isSpecialPath } from "../workspace/tab-paths";
import { walkGroups } from "../workspace/tree";

/** Where the verses of a reader can be put: the note that another pane shows. */
interface InsertTarget {
  groupId: string;
  /** The note's name. */
  label: string;
}

/**
 * Of the other groups that show a note the one in which a note was focused last, else the first.
 * `null` when none does.
 */
export function findInsertTarget(
  root: PaneNode,
  readerGroupId: string,
  lastEditorGroupId: string | null,
): InsertTarget | null {
  const notes = walkGroups(root).flatMap(({ id, activeTab }) =>
    id === readerGroupId || !activeTab || isSpecialPath(activeTab)
      ? []
      : { groupId: id, label: noteName(activeTab) },
  );
  return notes.find(({ groupId }) => groupId === lastEditorGroupId) ?? notes[0] ?? null;
}

/**
 * For every group the name of the note that its reader can put verses into. One that has no editor on
 * the screen, as it is shown as a page, takes none.
 */
export function listInsertTargetLabels(
  root: PaneNode,
  lastEditorGroupId: string | null,
  editors: ReadonlyMap<string, unknown>,
): ReadonlyMap<string, string> {
  return new Map(
    walkGroups(root).flatMap(({ id }) => {
      const target = findInsertTarget(root, id, lastEditorGroupId);
      return target && editors.has(target.groupId) ? [[id, target.label] as const] : [];
    }),
  );
}
