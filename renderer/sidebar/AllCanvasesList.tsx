import { memo } from "react";
import { basename, stripDisplayExt } from "../../shared/paths";
import type { StudyTreeNode } from "../../shared/study";
import type { TabPath } from "../../shared/workspace";
import { useRowMenu } from "../ui/context-menu/useRowMenu";
import { ButtonRows } from "../ui/list/ButtonRows";
import { PanelSurface } from "../ui/panel/PanelSurface";
import styles from "./AllCanvasesList.module.css";
import { noteMenu } from "./note-menu";
import type { PanelActions } from "./panel-context";
import rowStyles from "./rows.module.css";

interface AllCanvasesListProps
  extends Pick<PanelActions, "onOpenFile" | "onCreateCanvas" | "fileActions"> {
  canvases: readonly StudyTreeNode[];
  activePath: TabPath | null;
}

/** Every canvas of the study. */
export const AllCanvasesList = memo(function AllCanvasesList({
  canvases,
  activePath,
  onOpenFile,
  onCreateCanvas,
  fileActions,
}: AllCanvasesListProps) {
  const { openMenu, portal } = useRowMenu((path: TabPath) => noteMenu(path, fileActions));
  return (
    <PanelSurface label="Canvases">
      {canvases.length === 0 ? (
        <div className={styles.empty}>
          <div className={styles.sign} aria-hidden="true">
            ◇
          </div>
          No canvases yet.
          {onCreateCanvas && (
            <>
              <br />
              <button
                type="button"
                className={`qm-button ${styles.create}`}
                onClick={onCreateCanvas}
              >
                Create one
              </button>
            </>
          )}
        </div>
      ) : (
        <ButtonRows>
          <ul className={rowStyles.list} aria-label="Canvases">
            {canvases.map(({ path }) => (
              <li key={path}>
                <button
                  type="button"
                  className={`${rowStyles.row} ${rowStyles.barred}`}
                  title={path}
                  aria-current={path === activePath || undefined}
                  tabIndex={-1}
                  onClick={() => onOpenFile(path)}
                  onContextMenu={(event) => openMenu(event, path)}
                >
                  {stripDisplayExt(basename(path))}
                </button>
              </li>
            ))}
          </ul>
        </ButtonRows>
      )}
      {portal}
    </PanelSurface>
  );
});
