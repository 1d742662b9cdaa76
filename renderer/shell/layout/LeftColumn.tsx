import { memo, useRef } from "react";
import { findPanel } from "../../sidebar/panels";
import { useIsUnderDock } from "../../ui/dock-ground";
import { Column } from "./Column";
import { LEFT_COLUMN_WIDTH } from "./columns";
import styles from "./LeftColumn.module.css";
import { LeftPanel, type LeftPanelProps } from "./LeftPanel";

/** One panel, and below it the study that it belongs to. */
export const LeftColumn = memo(function LeftColumn(props: LeftPanelProps) {
  const { isOpen, panel, studyRoot, actions } = props;
  const { name, path } = studyRoot;
  const footRef = useRef<HTMLElement>(null);
  const isUnderDock = useIsUnderDock(footRef);
  return (
    <Column side="left" label={findPanel(panel).label} isOpen={isOpen} width={LEFT_COLUMN_WIDTH}>
      {/* A tip below a row would cover the next one. */}
      <div className={styles.panel} data-tour="notes-library" data-tooltip-placement="right">
        <LeftPanel {...props} />
      </div>
      <footer ref={footRef} className={styles.study} data-under-dock={isUnderDock || undefined}>
        <div className={styles.names} title={path}>
          <div className={`qm-one-line ${styles.name}`}>
            <bdi>{name}</bdi>
          </div>
          <div className={styles.kind}>study</div>
        </div>
        <button
          type="button"
          className={`qm-button ${styles.close}`}
          title="Close this study and return to welcome"
          onClick={actions.onCloseStudy}
        >
          close
        </button>
      </footer>
    </Column>
  );
});
