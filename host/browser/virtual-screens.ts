import type { DevToolsSession } from "./page-session.ts";

/** They don't touch. */
const distance = 8192;

export interface WindowPlace {
  width: number;
  height: number;
  /** How many points of the screen there are for one of the page. */
  density: number;
  /** Whether somebody looks at pictures of its page. */
  isWatched: boolean;
}

/** The screens of a browser that nobody sees, one for each density at which its pages are shown, and the windows on them. */
export class VirtualScreens {
  readonly #browser: DevToolsSession;
  /** Where each begins. */
  readonly #places = new Map<number, Promise<number>>([[1, Promise.resolve(0)]]);
  #lastPlacing: Promise<void> = Promise.resolve();

  constructor(browser: DevToolsSession) {
    this.#browser = browser;
  }

  /** Afterwards the contents of the page's window have exactly this size. One after the other: a window takes several steps. */
  place(targetId: string, place: WindowPlace): Promise<void> {
    const placing = this.#lastPlacing.then(() => this.#place(targetId, place));
    this.#lastPlacing = placing.catch(() => {});
    return placing;
  }

  async #place(targetId: string, { width, height, density, isWatched }: WindowPlace): Promise<void> {
    // A page opened by another one may share its window, and only the page in front follows the window's size.
    const [, { windowId }] = await Promise.all([
      this.#browser.send("Target.activateTarget", { targetId }),
      this.#browser.send("Browser.getWindowForTarget", { targetId }),
    ]);
    const left = this.#places.get(density) ?? this.#addScreen(density);
    this.#places.set(density, left);
    // One that is put away takes neither a place nor a size.
    await this.#browser.send("Browser.setWindowBounds", { windowId, bounds: { windowState: "normal" } });
    await this.#browser.send("Browser.setWindowBounds", { windowId, bounds: { left: await left, top: 0 } });
    await this.#browser.send("Browser.setContentsSize", { windowId, width, height });
    // The browser then draws the page for its pictures only, and gives nearly twice as many. Unwatched, it would give no screenshot.
    if (isWatched) await this.#browser.send("Browser.setWindowBounds", { windowId, bounds: { windowState: "minimized" } });
  }

  /** A browser that can't have more screens shows all pages on its first. */
  async #addScreen(density: number): Promise<number> {
    const left = this.#places.size * distance;
    const screen = { left, top: 0, width: Math.round(2560 * density), height: Math.round(1440 * density), devicePixelRatio: density };
    return this.#browser.send("Emulation.addScreen", screen).then(() => left, () => 0);
  }
}
