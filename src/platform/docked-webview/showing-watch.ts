import type { PageSize } from "./hosted-view.ts";

export interface Showing extends PageSize {
  visible: boolean;
  /** Points of the owner's screen for each pixel of the element. */
  density: number;
}

/** A page that is resized without end never gets to draw. */
const shortestPauseMs = 100;

/** Tells how large an element is, on what screen, and whether the owner can see it, whenever that changes. */
export class ShowingWatch {
  readonly #element: HTMLElement;
  readonly #tell: (showing: Showing) => void;
  readonly #sizes = new ResizeObserver(() => this.check());
  readonly #places = new IntersectionObserver((entries) => {
    this.#isInWindow = entries.at(-1)?.isIntersecting ?? false;
    this.check();
  });
  #isInWindow = false;
  #screen: MediaQueryList | null = null;
  #lastTold: Showing | null = null;
  #lastTime = 0;
  #timer: number | undefined;

  constructor(element: HTMLElement, tell: (showing: Showing) => void) {
    this.#element = element;
    this.#tell = tell;
  }

  start(): void {
    this.#sizes.observe(this.#element);
    this.#places.observe(this.#element);
    document.addEventListener("visibilitychange", this.check);
    this.#watchScreen();
    // Whoever fades the element out is seen to have done so only at the end.
    this.#element.addEventListener("transitionend", this.check);
  }

  stop(): void {
    this.#sizes.disconnect();
    this.#places.disconnect();
    document.removeEventListener("visibilitychange", this.check);
    this.#screen?.removeEventListener("change", this.#watchScreen);
    this.#element.removeEventListener("transitionend", this.check);
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#lastTold = null;
  }

  readonly check = (): void => {
    if (this.#timer !== undefined) return;
    const pause = this.#lastTime + shortestPauseMs - performance.now();
    this.#timer = window.setTimeout(() => {
      this.#timer = undefined;
      this.#look();
    }, pause);
  };

  readonly #watchScreen = (): void => {
    this.#screen?.removeEventListener("change", this.#watchScreen);
    this.#screen = matchMedia(`(resolution: ${devicePixelRatio}dppx)`);
    this.#screen.addEventListener("change", this.#watchScreen);
    this.check();
  };

  #look(): void {
    const { clientWidth, clientHeight } = this.#element;
    const hasSize = clientWidth > 0 && clientHeight > 0;
    const last = this.#lastTold;
    if (!hasSize && !last) return;
    const width = hasSize ? clientWidth : (last?.width ?? 0);
    const height = hasSize ? clientHeight : (last?.height ?? 0);
    const visible = hasSize && this.#isInWindow && !document.hidden && this.#element.checkVisibility({
      opacityProperty: true, visibilityProperty: true,
    });
    const density = devicePixelRatio;
    if (last?.visible === visible && last.width === width && last.height === height && last.density === density) return;
    this.#lastTold = { visible, width, height, density };
    this.#lastTime = performance.now();
    this.#tell(this.#lastTold);
  }
}
