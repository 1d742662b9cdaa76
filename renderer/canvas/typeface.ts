import latinExcalifont from "../../node_modules/@excalidraw/excalidraw/dist/prod/fonts/Excalifont/Excalifont-Regular-a88b72a24fb54c9f94e3b5fdaa7481c9.woff2?url";
import { Store } from "../stores/store";

/**
 * Whether the whiteboard's typeface is there, or can't be had. The board would fetch it when it first
 * draws a text, but a card made before that would be measured in another one and lose the ends of its
 * lines.
 */
export const whiteboardTypeface = new Store(false);

const face = new FontFace("Excalifont", `url(${latinExcalifont})`);
face
  .load()
  .then((loaded) => void document.fonts.add(loaded))
  .catch((error) => console.error("[canvas] no typeface", error))
  .then(() => whiteboardTypeface.setState(true));
