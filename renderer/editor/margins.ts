import { ViewPlugin } from "@codemirror/view";

/**
 * Takes a press beside or below the text as one on it: the caret goes to the nearest place. One on the
 * scroll bar leaves the keyboard in the text.
 */
export const marginsAsText = ViewPlugin.define(({ scrollDOM, contentDOM }) => {
  function passOn(event: MouseEvent) {
    const { clientWidth, clientLeft, clientHeight, scrollHeight } = scrollDOM;
    // A short note keeps the bar's place free.
    const isOnScrollBar = scrollHeight > clientHeight && event.offsetX >= clientWidth + clientLeft;
    if (event.target !== scrollDOM) return;
    event.preventDefault();
    if (!isOnScrollBar) contentDOM.dispatchEvent(new MouseEvent(event.type, event));
  }
  scrollDOM.addEventListener("mousedown", passOn);
  return { destroy: () => scrollDOM.removeEventListener("mousedown", passOn) };
});
