/** So long after taking the keyboard a PDF may still move the page. */
const SETTLING_MS = 300;

/**
 * Leaves the keyboard and the page where they are when a damaged PDF opens a message of its own: the
 * browser would put the focus there and scroll to it, whoever writes elsewhere. Only a person lets a
 * PDF have the keys, by pressing on it or with Tab.
 */
export function keepFocusFromPdfs(): void {
  /** What has lost the focus in this very moment. */
  let left: EventTarget | null = null;
  let tabPressedAt = Number.NEGATIVE_INFINITY;
  let takenAt = Number.NEGATIVE_INFINITY;
  /** What is scrolled around the PDF, and how far it was. */
  let tops = new WeakMap<Element, number>();

  const options = { capture: true };
  window.addEventListener(
    "focusout",
    ({ target }) => {
      left = target;
      setTimeout(() => {
        left = null;
      });
    },
    options,
  );
  window.addEventListener(
    "keydown",
    ({ key, timeStamp }) => {
      if (key === "Tab") tabPressedAt = timeStamp;
    },
    options,
  );
  window.addEventListener("blur", ({ target, timeStamp }) => {
    const frame = document.activeElement;
    const holder = frame?.closest(".cm-media-embed-pdf, .rv-pdf");
    if (target !== window || !(frame instanceof HTMLIFrameElement) || !holder) return;
    if (left === holder || timeStamp - tabPressedAt < SETTLING_MS) return;
    takenAt = timeStamp;
    const places = ancestorsOf(holder).map((element) => [element, element.scrollTop] as const);
    tops = new WeakMap(places);
    const home = left;
    setTimeout(() => {
      window.focus();
      if (home instanceof HTMLElement) home.focus({ preventScroll: true });
      else frame.blur();
      for (const [element, top] of places) element.scrollTop = top;
    });
  });
  window.addEventListener(
    "scroll",
    (event) => {
      const top = event.target instanceof Element ? tops.get(event.target) : undefined;
      if (top === undefined || event.timeStamp - takenAt > SETTLING_MS) return;
      (event.target as Element).scrollTop = top;
      event.stopImmediatePropagation(); // nothing has moved
    },
    options,
  );
}

function ancestorsOf(element: Element): Element[] {
  const { parentElement } = element;
  return parentElement ? [parentElement, ...ancestorsOf(parentElement)] : [];
}
