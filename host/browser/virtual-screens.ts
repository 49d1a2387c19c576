import type { DevToolsSession } from "./page-session.ts";

/** They don't touch. */
const distance = 8192;

/** The screens of a browser that nobody sees: one for each density at which its pages are shown. */
export class VirtualScreens {
  readonly #browser: DevToolsSession;
  /** Where each begins. */
  readonly #places = new Map<number, Promise<number>>([[1, Promise.resolve(0)]]);

  constructor(browser: DevToolsSession) {
    this.#browser = browser;
  }

  /** Pages in this window see the density of its screen. */
  async moveWindow(windowId: number, density: number): Promise<void> {
    const left = this.#places.get(density) ?? this.#add(density);
    this.#places.set(density, left);
    await this.#browser.send("Browser.setWindowBounds", { windowId, bounds: { left: await left, top: 0 } });
  }

  /** A browser that can't have more screens shows all pages on its first. */
  async #add(density: number): Promise<number> {
    const left = this.#places.size * distance;
    const screen = { left, top: 0, width: Math.round(2560 * density), height: Math.round(1440 * density), devicePixelRatio: density };
    return this.#browser.send("Emulation.addScreen", screen).then(() => left, () => 0);
  }
}
