/** A picture that takes longer than this is slow. */
const SLOW_MS = 16;
/** A slow picture waits until the camera has stood still for so long. */
const STILL_MS = 120;

interface Drawing {
  draw(): void;
  /** Shows the last picture as the camera sees it now, which takes no time. */
  shift(): void;
}

/**
 * Draws when something has changed, and not otherwise. After a slow picture the window gets as much
 * time as that had taken. While the person moves the camera, the last one is shifted. While the camera
 * follows the layout it isn't: that would show where the last one ends.
 */
export class Pacing {
  #drawing: Drawing;
  #frame = 0;
  #drawMs = 0;
  #restUntil = 0;
  #movedAt = 0;
  #drawnAt = 0;
  #isStale = false;

  constructor(drawing: Drawing) {
    this.#drawing = drawing;
  }

  /** The graph looks different now. */
  changed(): void {
    this.#isStale = true;
    this.#wake();
  }

  /** Only the camera has moved. */
  moved(): void {
    this.#movedAt = performance.now();
    this.#wake();
  }

  end(): void {
    cancelAnimationFrame(this.#frame);
    this.#frame = -1;
  }

  #wake(): void {
    if (this.#frame === 0) this.#frame = requestAnimationFrame(this.#onFrame);
  }

  #onFrame = (): void => {
    this.#frame = 0;
    const begun = performance.now();
    const isMoving = !this.#isStale && begun < this.#movedAt + STILL_MS;
    if (begun < this.#restUntil || (isMoving && this.#drawMs > SLOW_MS)) {
      if (this.#movedAt > this.#drawnAt) this.#drawing.shift();
      this.#wake();
      return;
    }
    this.#isStale = false;
    this.#drawnAt = begun;
    this.#drawing.draw();
    // The browser puts a canvas on the screen only after this function, and that takes the longest.
    setTimeout(() => {
      const ended = performance.now();
      this.#drawMs = ended - begun;
      if (this.#drawMs > SLOW_MS) this.#restUntil = ended + this.#drawMs;
    });
  };
}
