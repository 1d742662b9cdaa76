import { ViewPlugin } from "@codemirror/view";

/**
 * Takes a press beside or below the text as one on it: the caret goes to the nearest place. One on the
 * scroll bar leaves the keyboard in the text.
 */
export const marginsAsText = ViewPlugin.define(({ scrollDOM, contentDOM }) => {
  function passOn(event: MouseEvent) {
    const isOnScrollBar = event.offsetX >= scrollDOM.clientWidth + scrollDOM.clientLeft;
    if (event.target !== scrollDOM) return;
    event.preventDefault();
    if (!isOnScrollBar) contentDOM.dispatchEvent(new MouseEvent(event.type, event));
  }
  scrollDOM.addEventListener("mousedown", passOn);
  return { destroy: () => scrollDOM.removeEventListener("mousedown", passOn) };
});
