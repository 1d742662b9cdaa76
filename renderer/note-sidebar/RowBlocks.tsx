import { Children, type ReactNode } from "react";
import styles from "./Rows.module.css";

const ROWS_IN_BLOCK = 24;
const ROW_HEIGHT = 28;

/**
 * Rows of a list that may have thousands. The browser leaves out the blocks that are out of view;
 * asked about each single row, it would take longer over that than over the letter typed beside them.
 */
export function RowBlocks({ children }: { children: ReactNode }) {
  const rows = Children.toArray(children);
  return Array.from({ length: Math.ceil(rows.length / ROWS_IN_BLOCK) }, (_, i) => {
    const block = rows.slice(i * ROWS_IN_BLOCK, (i + 1) * ROWS_IN_BLOCK);
    return (
      <div
        // biome-ignore lint/suspicious/noArrayIndexKey: a block is a place, whatever rows it holds
        key={i}
        className={styles.block}
        style={{ containIntrinsicHeight: `auto ${block.length * ROW_HEIGHT}px` }}
      >
        {block}
      </div>
    );
  });
}
