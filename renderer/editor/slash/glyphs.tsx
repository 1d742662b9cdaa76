import type { ReactNode } from "react";
import { BibleIcon, LineIcon } from "../../ui/icons";
import styles from "./glyphs.module.css";

/** The mark beside a command of the slash menu; `null` for one that has none. */
export function iconForCommandId(id: string): ReactNode {
  return GLYPHS[id] ?? null;
}

const GLYPHS: Record<string, ReactNode> = {
  "slash:heading-1": heading(1),
  "slash:heading-2": heading(2),
  "slash:heading-3": heading(3),
  "slash:heading-4": heading(4),
  "slash:heading-5": heading(5),
  "slash:heading-6": heading(6),
  "slash:bold": letter("B", "bold"),
  "slash:italic": letter("I", "italic"),
  "slash:highlight": letter("H", "highlight"),
  "slash:strikethrough": letter("S", "strikethrough"),
  "slash:inline-code": drawing(<path d="m8.8 7-5 5 5 5M15.2 7l5 5-5 5" />),
  "slash:code-block": drawing(
    <>
      <Frame />
      <path d="m10 9.2-2.8 2.8 2.8 2.8M14 9.2l2.8 2.8-2.8 2.8" />
    </>,
  ),
  "slash:bullet-list": drawing(
    <>
      <Dot x={5} y={6.5} />
      <Dot x={5} y={12} />
      <Dot x={5} y={17.5} />
      <path d="M9.5 6.5h10.7M9.5 12h10.7M9.5 17.5h10.7" />
    </>,
  ),
  "slash:numbered-list": drawing(
    <path d="m4 5.6 1.6-1.1v5M3.9 15.6c.2-2.1 3.2-2 3.1-.2-.1 1.4-2.3 2-3.1 4.1h3.3M11 6.5h9.2M11 12h9.2M11 17.5h9.2" />,
  ),
  "slash:task-list": drawing(
    <>
      <rect x="3.7" y="4.3" width="6.2" height="6.2" rx="1.5" />
      <rect x="3.7" y="13.5" width="6.2" height="6.2" rx="1.5" />
      <path d="m5.4 7.5 1.1 1.1 1.8-2.3M13.5 7.4h6.7M13.5 16.6h6.7" />
    </>,
  ),
  "slash:quote": drawing(
    <path d="M10 6.2c-3 .9-4.6 3-4.6 6v4.6H10v-4.6H5.4M18.9 6.2c-3 .9-4.6 3-4.6 6v4.6h4.6v-4.6h-4.6" />,
  ),
  "slash:callout-note": drawing(
    <>
      <circle cx="12" cy="12" r="8.7" />
      <path d="M12 11.3v5" />
      <Dot x={12} y={7.9} />
    </>,
  ),
  "slash:callout-insight": drawing(
    <path d="m12 3.4 2.6 5.6 6.1.7-4.5 4.2 1.2 6-5.4-3-5.4 3 1.2-6-4.5-4.2 6.1-.7z" />,
  ),
  "slash:callout-important": drawing(
    <>
      <path d="M10.6 4.6 3.4 17.3a1.6 1.6 0 0 0 1.4 2.4h14.4a1.6 1.6 0 0 0 1.4-2.4L13.4 4.6a1.6 1.6 0 0 0-2.8 0zM12 9.4v4.2" />
      <Dot x={12} y={16.5} />
    </>,
  ),
  "slash:callout-quote": drawing(
    <path d="M10 6.6C6.9 8 5.4 10.4 5.4 13.8v5H10v-5H5.4M18.9 6.6c-3.1 1.4-4.6 3.8-4.6 7.2v5h4.6v-5h-4.6" />,
  ),
  "slash:divider": drawing(<path d="M3.8 12h16.4" />),
  "slash:table": drawing(
    <>
      <Frame />
      <path d="M3.5 9.5h17M3.5 14.5h17M9.2 4.5v15M14.8 4.5v15" />
    </>,
  ),
  "slash:footnote": (
    <span className={styles.letter}>
      a<sup>1</sup>
    </span>
  ),
  "slash:math-block": letter("Σ", "formula"),
  "slash:inline-math": letter("x", "formula"),
  "slash:tag": drawing(
    <>
      <path d="M4 5.2v6a2 2 0 0 0 .6 1.4l7 7a2 2 0 0 0 2.8 0l5.2-5.2a2 2 0 0 0 0-2.8l-7-7a2 2 0 0 0-1.4-.6h-6A1.2 1.2 0 0 0 4 5.2z" />
      <circle cx="8.4" cy="8.4" r="1.3" />
    </>,
  ),
  "slash:link": drawing(
    <path d="M10 14a4 4 0 0 0 5.7 0l3.2-3.2a4 4 0 0 0-5.7-5.7L12 6.3M14 10a4 4 0 0 0-5.7 0l-3.2 3.2a4 4 0 0 0 5.7 5.7l1.2-1.2" />,
  ),
  "slash:wikilink": drawing(<path d="M9.3 4.5H5.2v15h4.1M14.7 4.5h4.1v15h-4.1" />),
  "slash:image": drawing(
    <>
      <Frame />
      <circle cx="8.6" cy="9.4" r="1.6" />
      <path d="m3.8 17.6 4.7-4 3 2.5 4-4.4 4.9 4.6" />
    </>,
  ),
  "slash:pdf": drawing(
    <path d="M13.5 3.3H6.7a2 2 0 0 0-2 2v13.4a2 2 0 0 0 2 2h10.6a2 2 0 0 0 2-2V9zV9h5.8M8.3 12.8h7.4M8.3 16.3h5" />,
  ),
  "slash:audio": drawing(<path d="M4 10.2v3.6M8 6.8v10.4M12 3.8v16.4M16 7.8v8.4M20 10.2v3.6" />),
  "slash:video": drawing(
    <>
      <Frame />
      <path d="M10.2 8.9v6.2l5-3.1z" fill="currentColor" />
    </>,
  ),
  "slash:embed": drawing(
    <path d="M18 10V5.5a2 2 0 0 0-2-2H6.5a2 2 0 0 0-2 2v13a2 2 0 0 0 2 2H11M8 8h6.5M8 12h4M13 16.3h7.2M17.3 13.4l2.9 2.9-2.9 2.9" />,
  ),
  "slash:record-audio": drawing(
    <>
      <rect x="9" y="3.3" width="6" height="10.8" rx="3" />
      <path d="M5.6 11.3a6.4 6.4 0 0 0 12.8 0M12 17.7v3M8.8 20.7h6.4" />
    </>,
  ),
  "slash:record-video": drawing(
    <>
      <rect x="3.2" y="6.5" width="12.3" height="11" rx="2" />
      <path d="m15.5 10.7 5.3-3.1v8.8l-5.3-3.1" />
    </>,
  ),
  "slash:comment": drawing(
    <path d="M6 4.5h12a2 2 0 0 1 2 2V15a2 2 0 0 1-2 2h-6.3L7.5 20.6V17H6a2 2 0 0 1-2-2V6.5a2 2 0 0 1 2-2z" />,
  ),
  "slash:insert-bible-ref": <BibleIcon size={20} />,
  "slash:insert-today": drawing(
    <>
      <rect x="3.8" y="5.3" width="16.4" height="15" rx="2" />
      <path d="M3.8 10.1h16.4M8.2 3.2v4M15.8 3.2v4" />
    </>,
  ),
  "vault:new-from-template": drawing(
    <>
      <Frame />
      <path d="M3.5 9.5h17M9.5 9.5v10" />
    </>,
  ),
};

function drawing(children: ReactNode): ReactNode {
  return <LineIcon size={20}>{children}</LineIcon>;
}

function Frame() {
  return <rect x="3.5" y="4.5" width="17" height="15" rx="2" />;
}

function Dot({ x, y }: { x: number; y: number }) {
  return <circle cx={x} cy={y} r="1.1" fill="currentColor" stroke="none" />;
}

function letter(text: string, look: string): ReactNode {
  return (
    <span className={styles.letter} data-look={look} aria-hidden="true">
      {text}
    </span>
  );
}

function heading(level: number): ReactNode {
  return (
    <span className={styles.letter} data-look="heading" aria-hidden="true">
      H<small>{level}</small>
    </span>
  );
}
