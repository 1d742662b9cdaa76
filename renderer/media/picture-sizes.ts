/*
 * The sizes of the pictures seen so far, by the page's address: they take their place before they have
 * loaded again, and no text moves.
 */

const sizes = new Map<string, { width: number; height: number }>();

const LEARNING_TIMEOUT_MS = 1000;

/** Remembers the size of a picture that has loaded. */
export function keepPictureSize(picture: HTMLImageElement): void {
  const { naturalWidth: width, naturalHeight: height } = picture;
  if (width === 0 || height === 0) return; // a drawing without a size of its own
  sizes.set(picture.getAttribute("src") ?? "", { width, height });
}

/** Gives a picture that is still to load the size that it will have, if that is known. */
export function givePictureSize(picture: HTMLImageElement): void {
  Object.assign(picture, sizes.get(picture.getAttribute("src") ?? ""));
}

/** Loads a picture for its size. Resolves when that is known, or can't be for now. */
export function learnPictureSize(address: string): Promise<void> {
  const picture = new Image();
  picture.src = address;
  const timeout = new Promise<void>((resolve) => setTimeout(resolve, LEARNING_TIMEOUT_MS));
  return Promise.race([picture.decode().then(() => keepPictureSize(picture)), timeout]).catch(
    () => {}, // damaged, or no picture
  );
}
