import {
  type DragEvent,
  type HTMLAttributes,
  useCallback,
  useLayoutEffect,
  useRef,
  useState,
} from "react";

/** What a dragged row of any list carries. */
const MIME = "application/x-quillmarsh-reorder";

/** Where a dropped row would go. */
export interface DropPlace {
  id: string;
  position: "before" | "after";
}

interface ReorderableOptions {
  /** Tells the list from all others on the screen. */
  listId: string;
  /** Of the rows, in the order shown. */
  ids: readonly string[];
  /** Gets all of them in their new order. */
  onReorder: (ids: string[]) => void;
  /** What else a dragged row carries, by type: other parts of the window may take it. */
  extraDataForId?: (id: string, pointed: Element | null) => Record<string, string>;
}

interface Reorderable {
  /** Lets a row be dragged and dropped on. Always the same function, so that rows can rest. */
  getRowProps: (id: string) => HTMLAttributes<HTMLElement>;
  indicator: DropPlace | null;
  draggingId: string | null;
}

/** Lets a person drag the rows of one list into another order. */
export function useReorderable(options: ReorderableOptions): Reorderable {
  const [draggingId, setDraggingId] = useState<string | null>(null);
  const [indicator, setIndicator] = useState<DropPlace | null>(null);
  const latest = useRef(options);
  useLayoutEffect(() => {
    latest.current = options;
  });

  const getRowProps = useCallback((id: string): HTMLAttributes<HTMLElement> => {
    function end(): void {
      setDraggingId(null);
      setIndicator(null);
    }
    return {
      draggable: true,
      onDragStart(event) {
        if (event.target !== event.currentTarget) return; // a row of a list inside this one
        const { listId, extraDataForId } = latest.current;
        event.dataTransfer.setData(MIME, `${listId}:${id}`);
        event.dataTransfer.setData(`${MIME}:${listId}`, id);
        const extraData = extraDataForId?.(id, findPointed(event)) ?? {};
        for (const [type, data] of Object.entries(extraData)) {
          event.dataTransfer.setData(type, data);
        }
        event.dataTransfer.effectAllowed = "copyMove";
        setDraggingId(id);
      },
      onDragEnd(event) {
        if (event.target === event.currentTarget) end();
      },
      onDragOver(event) {
        if (findListType(event, latest.current.listId) === undefined) return;
        event.preventDefault();
        event.dataTransfer.dropEffect = "move";
        const position = readPosition(event);
        setIndicator((before) =>
          before?.id === id && before.position === position ? before : { id, position },
        );
      },
      onDrop(event) {
        const { listId, ids, onReorder } = latest.current;
        const movedId = event.dataTransfer.getData(findListType(event, listId) ?? "");
        if (movedId === "") return;
        end();
        if (movedId === id) return;
        event.preventDefault();
        const reordered = moveId(ids, movedId, { id, position: readPosition(event) });
        if (reordered !== ids) onReorder([...reordered]);
      },
    };
  }, []);
  return { getRowProps, indicator, draggingId };
}

/** The ids with one of them at another place; the same list when it isn't among them any more. */
export function moveId(
  ids: readonly string[],
  movedId: string,
  { id, position }: DropPlace,
): readonly string[] {
  if (id === movedId || !ids.includes(movedId) || !ids.includes(id)) return ids;
  const others = ids.filter((other) => other !== movedId);
  return others.toSpliced(others.indexOf(id) + (position === "after" ? 1 : 0), 0, movedId);
}

/** The list's own type, as the drag names it: browsers lower-case the letters from A to Z. */
function findListType({ dataTransfer }: DragEvent, listId: string): string | undefined {
  const wanted = `${MIME}:${listId}`.toLowerCase();
  return dataTransfer.types.find((type) => type.toLowerCase() === wanted);
}

/** What the pointer is on in the row: the drag itself only tells of the whole. */
function findPointed({ clientX, clientY }: DragEvent): Element | null {
  return document.elementFromPoint(clientX, clientY);
}

/** The middle of the row decides. */
function readPosition({ clientY, currentTarget }: DragEvent): DropPlace["position"] {
  const { top, height } = currentTarget.getBoundingClientRect();
  return clientY < top + height / 2 ? "before" : "after";
}
