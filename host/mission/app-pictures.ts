/*
 * Opens a page in a headless-style phone setting of Chromium and returns a JPEG of it as a data
 * URL. Each picture gets a page of its own, which is closed afterwards, while the browser stays
 * for later pictures. Once no picture is under way, a timer closes the browser and removes its
 * temporary profile folder. A browser that has stopped is cleared away and replaced at the next
 * picture.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { checkNavigationBlocklist } from "#common/guards/navigation-blocklist.ts";
import type { PagePicture } from "#common/operations/mission-operations.ts";
import { createId } from "#common/ids.ts";
import { findChromium } from "../browser/find-chromium.ts";
import { ProfileBrowser } from "../browser/profile-browser.ts";
import { explainFailure } from "../views/page-address.ts";

/** As wide as most phones; what lies further down than a few screens, nobody looks at before he says yes. */
const screen = { width: 390, height: 844, tallest: 3400 };
const longestLoadMs = 20_000;
/** Most pages fetch their contents once they have loaded. */
const settleMs = 800;
/** The owner mostly looks at several pages. */
const idleMs = 60_000;

interface PictureOptions {
  chromiumFlags: readonly string[];
  hideSecrets: (text: string) => string;
}

/** Pages as they look on the phone of somebody who has never been there. */
export class AppPictures {
  readonly #options: PictureOptions;
  /**
   * Holds the promise and not the browser, so that closing can wait for a start that is still
   * under way.
   */
  #browser: Promise<{ browser: ProfileBrowser; folder: string }> | null = null;
  #idle: NodeJS.Timeout | undefined;
  /**
   * Pictures under way. The idle timer is set only when this falls back to zero, so a short
   * picture can't close the browser under a longer one.
   */
  #taken = 0;

  constructor(options: PictureOptions) {
    this.#options = options;
  }

  /** Rejects with a reason for the owner. */
  async take(url: string): Promise<PagePicture> {
    const refusal = checkNavigationBlocklist(url);
    if (refusal) throw new Error(refusal);
    // A timer left by the last picture would otherwise close the browser in the middle of this
    // one.
    clearTimeout(this.#idle);
    this.#taken += 1;
    try {
      return await this.#visit(url);
    } finally {
      this.#taken -= 1;
      // Runs after a failed picture too. Unref keeps the waiting timer from holding the process
      // open.
      if (this.#taken === 0) this.#idle = setTimeout(() => void this.close(), idleMs).unref();
    }
  }

  async close(): Promise<void> {
    clearTimeout(this.#idle);
    // A start that failed has nothing to close here, so its rejection is swallowed.
    const opened = await this.#browser?.catch(() => null);
    this.#browser = null;
    await opened?.browser.close();
    if (opened) await rm(opened.folder, { recursive: true, force: true, maxRetries: 5 }).catch(() => {});
  }

  async #visit(url: string): Promise<PagePicture> {
    const browser = await this.#findBrowser();
    // The page starts out blank so that the phone's measures are set before the real address is
    // laid out.
    const page = await browser.openPage("about:blank", createId("picture", 8));
    try {
      page.begin();
      await page.begun;
      const { session } = page;
      await session.send("Emulation.setDeviceMetricsOverride", { width: screen.width, height: screen.height, deviceScaleFactor: 2, mobile: true });
      const stop = new AbortController();
      const loaded = new Promise<boolean>((resolve) => {
        // Listens before navigating, since a quick page could fire its load event before the
        // answer to the navigation arrives. The abort calls what session.on returned.
        stop.signal.addEventListener("abort", session.on("Page.loadEventFired", () => resolve(true)));
      });
      const { errorText } = await session.send("Page.navigate", { url });
      // A navigation error ends this at once, without waiting for a load. Otherwise the load event
      // races against a pause that yields false.
      const isLoaded = !errorText && (await Promise.race([loaded, pause(longestLoadMs, false)]));
      stop.abort();
      if (!isLoaded) throw new Error(errorText ? explainFailure(url, errorText) : "The page has not loaded in time.");
      await pause(settleMs);
      const { cssContentSize, cssLayoutViewport: { clientWidth: width } } = await session.send("Page.getLayoutMetrics");
      // A page that isn't made for phones is laid out for a wider screen, and shown smaller.
      const scale = screen.width / width;
      // A page laid out 780 wide has a scale of 0.5. At 1000 high it would shrink to 500 and is
      // raised to 844; at 10000 high it would be 5000 and is cut to 3400. The clip is measured in
      // the page's own pixels, so the height is divided by the scale again: 1688 and 6800.
      const height = Math.min(screen.tallest, Math.max(screen.height, Math.ceil(cssContentSize.height * scale)));
      const { data } = await page.withoutSecrets(() => session.send("Page.captureScreenshot", {
        format: "jpeg", quality: 75, captureBeyondViewport: true, clip: { x: 0, y: 0, width, height: height / scale, scale },
      }));
      return { dataUrl: `data:image/jpeg;base64,${data}`, width: screen.width, height };
    } finally {
      page.close();
    }
  }

  async #findBrowser(): Promise<ProfileBrowser> {
    // A start that failed counts as no browser, so the next picture tries anew instead of meeting
    // the old error.
    const known = await this.#browser?.catch(() => null);
    if (known?.browser.isRunning) return known.browser;
    // Removes the profile folder of a browser that has stopped, before the field is overwritten
    // and the folder's path is lost.
    await this.close();
    this.#browser = this.#start();
    return (await this.#browser).browser;
  }

  async #start(): Promise<{ browser: ProfileBrowser; folder: string }> {
    const executable = findChromium();
    if (!executable) throw new Error("There is no Chromium on this computer to open the page in.");
    const folder = await mkdtemp(join(tmpdir(), "daravor-picture-"));
    const { chromiumFlags: extraFlags, hideSecrets } = this.#options;
    // The fresh folder serves as profile and for downloads, so removing it clears both. Popups are
    // closed as they open.
    const browser = await ProfileBrowser.start({ executable, profileFolder: folder, downloadsFolder: folder, extraFlags: [...extraFlags], hideSecrets, onPopup: ({ page }) => page.close() });
    return { browser, folder };
  }
}
