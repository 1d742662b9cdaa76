import { type MouseEvent, useMemo, useState } from "react";
import { basename, stripDisplayExt } from "../../../shared/paths";
import type { StudyTreeNode } from "../../../shared/study";
import type { TabPath } from "../../../shared/workspace";
import { CaretRightIcon } from "../../ui/icons";
import { ButtonRows } from "../../ui/list/ButtonRows";
import { LateRows } from "../../ui/list/LateRows";
import { ROW_HEIGHT } from "../row-height";
import rowStyles from "../rows.module.css";
import styles from "./LibraryTree.module.css";
import { sortEntries } from "./scopes";

/** In px. */
const INDENT_BASE = 12;
const INDENT_STEP = 14;

interface LibraryTreeProps {
  root: StudyTreeNode;
  activePath: TabPath | null;
  onOpen: (path: TabPath) => void;
  onContext: (event: MouseEvent, path: TabPath) => void;
}

/** The Library's folders, all closed at first, with their notes. */
export function LibraryTree({ root, ...inputs }: LibraryTreeProps) {
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set());
  function toggle(path: string): void {
    const toggled = new Set(expanded);
    if (!toggled.delete(path)) toggled.add(path);
    setExpanded(toggled);
  }
  return (
    <ButtonRows>
      <Entries folder={root} depth={0} expanded={expanded} onToggle={toggle} {...inputs} />
    </ButtonRows>
  );
}

interface EntriesProps extends Omit<LibraryTreeProps, "root"> {
  folder: StudyTreeNode;
  /** How many folders below the Library it lies. */
  depth: number;
  expanded: ReadonlySet<string>;
  onToggle: (folderPath: string) => void;
}

function Entries({ folder, depth, ...tree }: EntriesProps) {
  const entries = useMemo(() => sortEntries(folder.children ?? []), [folder]);
  const folders = entries.filter(({ kind }) => kind === "dir");
  const files = entries.slice(folders.length);
  return (
    <ul className={rowStyles.list} aria-label={folder.name}>
      {folders.map((entry) => (
        <FolderRow key={entry.path} folder={entry} depth={depth} {...tree} />
      ))}
      <LateRows
        items={files}
        heightOf={() => ROW_HEIGHT}
        renderRow={({ path }) => (
          <FileRow
            key={path}
            path={path}
            active={path === tree.activePath}
            depth={depth}
            onOpen={tree.onOpen}
            onContext={tree.onContext}
          />
        )}
      />
    </ul>
  );
}

function FolderRow({ folder, depth, ...tree }: EntriesProps) {
  const isOpen = tree.expanded.has(folder.path);
  return (
    <li>
      <button
        type="button"
        className={`${rowStyles.row} ${styles.folder}`}
        style={{ paddingLeft: INDENT_BASE + depth * INDENT_STEP }}
        aria-expanded={isOpen}
        tabIndex={-1}
        onClick={() => tree.onToggle(folder.path)}
      >
        <CaretRightIcon size={11} className={rowStyles.caret} />
        <span className={styles.name}>{folder.name}</span>
      </button>
      {isOpen && <Entries folder={folder} depth={depth + 1} {...tree} />}
    </li>
  );
}

interface FileRowProps extends Pick<LibraryTreeProps, "onOpen" | "onContext"> {
  path: TabPath;
  active: boolean;
  depth: number;
}

function FileRow({ path, active, depth, onOpen, onContext }: FileRowProps) {
  return (
    <li>
      <button
        type="button"
        className={`${rowStyles.row} ${rowStyles.barred} ${styles.leaf}`}
        style={{ paddingLeft: INDENT_BASE + (depth + 1) * INDENT_STEP - 2 }}
        title={path}
        aria-current={active || undefined}
        tabIndex={-1}
        onClick={() => onOpen(path)}
        onContextMenu={(event) => onContext(event, path)}
      >
        {stripDisplayExt(basename(path))}
      </button>
    </li>
  );
}
