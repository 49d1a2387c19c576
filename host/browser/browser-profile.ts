import type { BrowserPage } from "./browser-page.ts";
import { ProfileBrowser, type ProfileBrowserOptions } from "./profile-browser.ts";

const usualIdleTimeMs = 5 * 60_000;
const longestPauseMs = 30_000;

/** One browser profile. Its browser runs from the first page on, until there was nothing to do for some minutes. */
export class BrowserProfile {
  readonly #options: ProfileBrowserOptions;
  readonly #idleTimeMs: number;
  /** Each start and end waits for the one before: only one browser can use a profile. */
  #browser: Promise<ProfileBrowser | null> = Promise.resolve(null);
  #lastUse = 0;
  #opening = 0;
  #timer: NodeJS.Timeout | undefined;

  constructor(options: ProfileBrowserOptions, idleTimeMs = usualIdleTimeMs) {
    this.#options = options;
    this.#idleTimeMs = idleTimeMs;
  }

  /** Rejects with a reason for the owner. */
  async openPage(url: string, temporaryPartition?: string): Promise<BrowserPage> {
    this.#opening += 1;
    try {
      const browser = this.#browser.then((running) => (running?.isRunning ? running : this.#start()));
      this.#browser = browser.catch(() => null);
      return await (await browser).openPage(url, temporaryPartition);
    } finally {
      this.#opening -= 1;
      this.#lastUse = Date.now();
    }
  }

  close(): Promise<void> {
    clearInterval(this.#timer);
    const closed = this.#browser.then((browser) => browser?.close());
    this.#browser = closed.then(() => null);
    return closed;
  }

  #start(): Promise<ProfileBrowser> {
    clearInterval(this.#timer);
    this.#timer = setInterval(() => void this.#closeWhenIdle(), Math.min(longestPauseMs, this.#idleTimeMs)).unref();
    return ProfileBrowser.start(this.#options);
  }

  async #closeWhenIdle(): Promise<void> {
    if ((await this.#browser)?.isBusy || this.#opening > 0) this.#lastUse = Date.now();
    else if (Date.now() - this.#lastUse >= this.#idleTimeMs) await this.close();
  }
}
