import { type ReactNode, useLayoutEffect, useRef } from "react";
import { findDirection } from "../notes/text-direction";
import styles from "./SlideContent.module.css";
import type { SectionSlide, Slide, TitleSlide, VerseSlide } from "./slides";

/** Below this the last row reads nothing any more: the rest is cut off. */
const SMALLEST_FIT = 0.2;
const FIT_STEPS = 7;

/** A slide that fills its place. Its text gets smaller until all of it shows. */
export function SlideContent({ slide }: { slide: Slide }) {
  switch (slide.kind) {
    case "title":
      return <TitleSlideContent slide={slide} />;
    case "section":
      return <SectionSlideContent slide={slide} />;
    case "verse":
      return <VerseSlideContent slide={slide} />;
  }
}

function TitleSlideContent({ slide: { title, subtitle } }: { slide: TitleSlide }) {
  return (
    <FittedText className={styles.title}>
      <h1 dir="auto">{title}</h1>
      {subtitle && <p dir="auto">{subtitle}</p>}
    </FittedText>
  );
}

const TAGS = { heading: "h3", point: "p", text: "p", row: "p", code: "pre" } as const;

function SectionSlideContent({ slide: { title, texts } }: { slide: SectionSlide }) {
  return (
    <FittedText className={title ? styles.section : `${styles.section} ${styles.untitled}`}>
      {title && <h2 dir="auto">{title}</h2>}
      {texts.map(({ kind, words, direction = findDirection(words) }, i) => {
        const Tag = TAGS[kind];
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: two of them may say the same
          <Tag key={i} className={styles[kind]} dir={direction ?? "auto"}>
            {words}
          </Tag>
        );
      })}
    </FittedText>
  );
}

function VerseSlideContent({ slide: { text, ref } }: { slide: VerseSlide }) {
  return (
    <FittedText className={styles.verse}>
      <blockquote dir="auto">{text}</blockquote>
      <cite dir="auto">{ref}</cite>
    </FittedText>
  );
}

function FittedText({
  className,
  children,
}: {
  className: string | undefined;
  children: ReactNode;
}) {
  const frameRef = useRef<HTMLDivElement>(null);
  const textRef = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const [frame, text] = [frameRef.current, textRef.current];
    if (!frame || !text) return;
    const fitAgain = () => fitText(frame, text);
    fitAgain(); // at each drawing, as the words may be others
    const observer = new ResizeObserver(fitAgain);
    observer.observe(frame);
    document.fonts.addEventListener("loadingdone", fitAgain);
    return () => {
      observer.disconnect();
      document.fonts.removeEventListener("loadingdone", fitAgain);
    };
  });
  return (
    <div ref={frameRef} className={`${styles.frame} ${className}`}>
      <div ref={textRef} className={styles.fitted}>
        {children}
      </div>
    </div>
  );
}

/** Finds the largest size at which the text stays in its frame, by halves. */
function fitText(frame: HTMLElement, text: HTMLElement): void {
  const isFitting = (scale: number) => {
    text.style.setProperty("--fit", `${scale}`);
    return text.offsetHeight <= frame.clientHeight && text.scrollWidth <= text.clientWidth;
  };
  if (isFitting(1)) return;
  let [fitting, tooLarge] = [SMALLEST_FIT, 1];
  for (let i = 0; i < FIT_STEPS; i++) {
    const middle = (fitting + tooLarge) / 2;
    if (isFitting(middle)) fitting = middle;
    else tooLarge = middle;
  }
  isFitting(fitting);
}
