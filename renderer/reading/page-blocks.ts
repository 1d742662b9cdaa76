import { pageAddress } from "../../shared/attachment-url";
import { basename } from "../../shared/paths";
import type { PageBlock } from "./markdown";

/** What a note's links may open outside of the program, as written in the note. */
export const OUTSIDE_ADDRESS_RE = /^(https?|mailto):/i;
const MEDIA_ADDRESS_RE = /^(data:image\/|qmasset:)/i;
/** Tells Chromium's PDF viewer to give the whole width to the page. */
const PDF_VIEW = "#navpanes=0&view=FitH";
/** About as many as fit, to guess the height of what is not in view. */
const CHARS_IN_LINE = 80;

/** The sizes of the pictures seen so far: they take their place before they have loaded again. */
const pictureSizes = new Map<string, { width: number; height: number }>();

/** Makes a note's blocks out of their HTML. The page loads only what lies in the study. */
export function buildBlocks(blocks: PageBlock[]): DocumentFragment {
  // In a template nothing loads, so every address is put right before the page sees it.
  const template = document.createElement("template");
  template.innerHTML = blocks.map(({ html }) => html).join("");
  const { content } = template;
  for (const link of content.querySelectorAll<HTMLElement>("a[target]")) {
    // Else it would lead into the program's own address.
    if (!OUTSIDE_ADDRESS_RE.test(link.getAttribute("href") ?? "")) link.removeAttribute("href");
  }
  for (const link of content.querySelectorAll(".rv-embed-file")) {
    link.setAttribute("href", pageAddress(link.getAttribute("href") ?? ""));
  }
  for (const media of content.querySelectorAll("[src]")) {
    const address = media.getAttribute("src") ?? "";
    if (MEDIA_ADDRESS_RE.test(address)) media.setAttribute("src", pageAddress(address));
    else if (media instanceof HTMLImageElement) replaceByText(media);
  }
  for (const picture of content.querySelectorAll("img")) {
    Object.assign(picture, pictureSizes.get(picture.getAttribute("src") ?? ""));
  }
  for (const frame of content.querySelectorAll("iframe")) {
    const holder = document.createElement("span");
    holder.className = "rv-pdf";
    Object.assign(holder.dataset, frame.dataset);
    frame.setAttribute("src", frame.getAttribute("src") + PDF_VIEW);
    frame.replaceWith(holder);
    holder.append(frame);
  }
  for (const embed of content.querySelectorAll<HTMLElement>(".rv-embed-image, .rv-pdf")) {
    embed.tabIndex = 0; // so that the keyboard can open its menu, and enter the PDF
  }
  for (const block of content.children) {
    (block as HTMLElement).style.setProperty("--lines", `${guessLines(block)}`);
  }
  return content;
}

/** Remembers the size of a picture that has loaded. */
export function keepPictureSize(picture: HTMLImageElement): void {
  const { naturalWidth: width, naturalHeight: height } = picture;
  if (width === 0 || height === 0) return; // a drawing without a size of its own
  pictureSizes.set(picture.getAttribute("src") ?? "", { width, height });
}

/** Sets a picture's own words in its place, where there is nothing to see. */
export function replaceByText(picture: HTMLImageElement): void {
  const text = document.createElement("span");
  text.className = "rv-picture-text";
  text.textContent = picture.alt;
  Object.assign(text.dataset, picture.dataset);
  if (picture.tabIndex === 0) text.tabIndex = 0;
  picture.replaceWith(text);
}

/** Puts a player with its label into the place that a recording has in the page. */
export function mountPlayer(place: HTMLElement): void {
  const { src = "", label = "Recording", embedTarget } = place.dataset;
  const name = document.createElement("span");
  name.textContent = label === embedTarget ? basename(label) : label;
  const player = document.createElement("audio");
  player.controls = true;
  player.preload = "metadata";
  player.src = pageAddress(src);
  player.ariaLabel = label;
  place.replaceChildren(name, player);
}

function guessLines(block: Element): number {
  const breaks = block.querySelectorAll("br, li, tr").length;
  return Math.max(Math.ceil((block.textContent?.length ?? 0) / CHARS_IN_LINE), breaks);
}
