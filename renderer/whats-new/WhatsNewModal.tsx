import { type CSSProperties, useMemo } from "react";
import { Modal } from "../dialogs/Modal";
import { toRoman } from "../ui/roman";
import { Sign } from "../ui/Sign";
import {
  type ChangelogBlock,
  type InlinePiece,
  parseBlocks,
  parseInline,
  parseSections,
  selectSections,
} from "./change-log";
import type { News } from "./news";
import styles from "./WhatsNewModal.module.css";

interface WhatsNewModalProps extends News {
  open: boolean;
  onClose: () => void;
}

/** Tells what has changed since the version that the person used last. Without news it draws nothing. */
export function WhatsNewModal({ open, onClose, ...news }: WhatsNewModalProps) {
  const { changelog, sinceVersion, currentVersion } = news;
  const sections = useMemo(
    () => selectSections(parseSections(changelog), sinceVersion, currentVersion),
    [changelog, sinceVersion, currentVersion],
  );
  const isSingle = sections.length === 1;
  return (
    <Modal
      open={open && sections.length > 0}
      onClose={onClose}
      ariaLabel="What's new"
      align="center"
    >
      <article className={styles.card}>
        <header className={styles.header}>
          <p className={`qm-label ${styles.edition}`}>
            Release Notes <i>·</i>
            <span>
              Quillmarsh · {isSingle ? sections[0]?.version : `${sections.length} releases`}
            </span>
          </p>
          <h2 className={styles.title}>What’s new.</h2>
          <p className={styles.lede}>
            A short note on what changed in this update — the design choices, the new flows, and the
            small refinements you’ll meet as you write.
          </p>
        </header>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, also by keyboard */}
        <div className={styles.body} tabIndex={0}>
          {sections.map(({ version, body }, i) => (
            <section key={version} style={{ "--place": i } as CSSProperties}>
              {!isSingle && (
                <h3 className={styles.version}>
                  <span className="qm-label">Version</span> {version}
                </h3>
              )}
              {parseBlocks(body).map(drawBlock)}
            </section>
          ))}
        </div>
        <footer className={styles.footer}>
          <button
            type="button"
            className={styles.dismiss}
            aria-label="Close what's new"
            onClick={onClose}
          >
            Esc to dismiss
          </button>
          <button
            type="button"
            className="qm-button qm-button-primary"
            data-autofocus
            onClick={onClose}
          >
            Continue <Sign kind="→" />
          </button>
        </footer>
      </article>
    </Modal>
  );
}

/** The blocks of a section never change places. */
function drawBlock(block: ChangelogBlock, key: number) {
  switch (block.kind) {
    case "subhead":
      return <h4 key={key}>{block.text}</h4>;
    case "paragraph":
      return <p key={key}>{renderInline(block.text)}</p>;
    case "bullets":
      return (
        <ol key={key}>
          {block.items.map((item, i) => (
            <li key={item}>
              <span aria-hidden="true">{toRoman(i + 1, 20)}</span>
              <div>{renderInline(item)}</div>
            </li>
          ))}
        </ol>
      );
  }
}

function renderInline(text: string) {
  return parseInline(text).map(drawPiece);
}

function drawPiece(piece: InlinePiece, key: number) {
  switch (piece.kind) {
    case "code":
      return <code key={key}>{piece.text}</code>;
    case "strong":
      return <strong key={key}>{piece.text}</strong>;
    case "emphasis":
      return <em key={key}>{piece.text}</em>;
    case "link":
      return (
        <a key={key} href={piece.address} target="_blank" rel="noreferrer">
          {piece.text}
        </a>
      );
    default:
      return piece.text;
  }
}
