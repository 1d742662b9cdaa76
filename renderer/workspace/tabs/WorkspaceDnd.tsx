import {
  type ClientRect,
  type CollisionDetection,
  DndContext,
  type DragEndEvent,
  DragOverlay,
  PointerSensor,
  type PointerSensorProps,
  useDndContext,
  useSensor,
  useSensors,
} from "@dnd-kit/core";
import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useRef,
} from "react";
import type { PaneNode, TabPath } from "../../../shared/workspace";
import { tabLabel } from "../tab-paths";
import { findDropTarget, parseDndId, planDrop } from "./drop-target";
import styles from "./WorkspaceDnd.module.css";

/** The tab that is being dragged, if any. */
interface WorkspaceDrag {
  draggingPath: TabPath | null;
  draggingFromGroupId: string | null;
}

const NO_DRAG: WorkspaceDrag = { draggingPath: null, draggingFromGroupId: null };

const WorkspaceDndCtx = createContext(NO_DRAG);

export function useWorkspaceDnd(): WorkspaceDrag {
  return useContext(WorkspaceDndCtx);
}

interface WorkspaceDndProps {
  root: PaneNode;
  onMoveTab: (path: TabPath, fromGroupId: string, toGroupId: string, toIndex: number) => void;
  children: ReactNode;
}

// A drag starts at 4 px: the sensor waits until the pointer has moved farther than this.
const POINTER = { activationConstraint: { distance: 3.9 } };

/** Leaves the caret where one writes: otherwise it would be taken away until shortly after the drop. */
class TabSensor extends PointerSensor {
  constructor(props: PointerSensorProps) {
    super(props);
    Object.assign(this, { removeTextSelection() {} });
  }
}

/** Only a pointer drags here, and who sees it needs no words. */
const NO_WORDS = {
  onDragStart: () => undefined,
  onDragOver: () => undefined,
  onDragEnd: () => undefined,
  onDragCancel: () => undefined,
};

/** Lets tabs be dragged within and between all strips inside it, those of the header included. */
export function WorkspaceDnd({ root, onMoveTab, children }: WorkspaceDndProps) {
  const sensors = useSensors(useSensor(TabSensor, POINTER));
  const isOverStrip = useRef(false);
  const boxes = useRef<ReadonlyMap<string, ClientRect>>(new Map());
  const findTarget = useCallback<CollisionDetection>(({ pointerCoordinates, droppableRects }) => {
    boxes.current = new Map(Array.from(droppableRects, ([id, box]) => [String(id), box]));
    const id = pointerCoordinates && findDropTarget(pointerCoordinates, boxes.current);
    return id ? [{ id }] : [];
  }, []);

  const released = useRef({ x: 0, y: 0 });
  useEffect(() => {
    const remember = ({ clientX, clientY }: PointerEvent) => {
      released.current = { x: clientX, y: clientY };
    };
    window.addEventListener("pointerup", remember, { capture: true });
    return () => window.removeEventListener("pointerup", remember, { capture: true });
  }, []);

  function drop({ active }: DragEndEvent) {
    // The event's own target is as old as the last drawing. In a busy window that is a tab over which
    // a quick pointer has only passed.
    const move = planDrop(root, active.id, findDropTarget(released.current, boxes.current));
    if (move) onMoveTab(move.path, move.fromGroupId, move.toGroupId, move.toIndex);
  }

  return (
    <DndContext
      sensors={sensors}
      accessibility={{ announcements: NO_WORDS }}
      collisionDetection={findTarget}
      // Otherwise a strip would go on scrolling while the tab is taken elsewhere.
      autoScroll={{ canScroll: () => isOverStrip.current }}
      onDragOver={({ over }) => {
        isOverStrip.current = over !== null;
      }}
      onDragEnd={drop}
    >
      <DraggedTab>{children}</DraggedTab>
    </DndContext>
  );
}

/** Tells the strips what is dragged, and draws it. */
function DraggedTab({ children }: { children: ReactNode }) {
  const draggedId = useDndContext().active?.id;
  const drag = useMemo((): WorkspaceDrag => {
    const part = parseDndId(draggedId);
    if (part?.path === undefined) return NO_DRAG;
    return { draggingPath: part.path, draggingFromGroupId: part.groupId };
  }, [draggedId]);

  return (
    <WorkspaceDndCtx value={drag}>
      {children}
      {drag.draggingPath !== null && <div className={styles.cover} />}
      <DragOverlay className={styles.overlay} dropAnimation={null}>
        {drag.draggingPath !== null && <TabDragChip label={tabLabel(drag.draggingPath)} />}
      </DragOverlay>
    </WorkspaceDndCtx>
  );
}

/** What follows the pointer while a tab is dragged. */
function TabDragChip({ label }: { label: string }) {
  return <div className={`qm-one-line ${styles.chip}`}>{label}</div>;
}
