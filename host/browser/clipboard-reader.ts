import type { DevToolsPipe } from "./devtools-pipe.ts";
import type { DevToolsSession } from "./page-session.ts";

/** No site can have this address. */
const ownOrigin = "https://clipboard.invalid";

/**
 * Reads what was copied in a browser, whose pages all share one clipboard. Sites never get the permission for
 * that, not even for a moment: a hidden page of our own has it.
 */
export class ClipboardReader {
  readonly #pipe: DevToolsPipe;
  #page: Promise<DevToolsSession> | undefined;

  constructor(pipe: DevToolsPipe) {
    this.#pipe = pipe;
  }

  /** Answers "" when no text was copied. */
  async read(): Promise<string> {
    try {
      this.#page ??= this.#openPage();
      const { result } = await (await this.#page).send("Runtime.evaluate", {
        expression: "navigator.clipboard.readText()", awaitPromise: true, returnByValue: true,
      });
      return typeof result.value === "string" ? result.value : "";
    } catch {
      this.#page = undefined;
      return "";
    }
  }

  async #openPage(): Promise<DevToolsSession> {
    // With a browser session of its own, nobody who follows the browser's pages takes this one for a site's.
    const { sessionId: browserSession } = await this.#pipe.session().send("Target.attachToBrowserTarget");
    const browser = this.#pipe.session(browserSession);
    const { targetId } = await browser.send("Target.createTarget", { url: "about:blank", hidden: true });
    const { sessionId } = await browser.send("Target.attachToTarget", { targetId, flatten: true });
    const page = this.#pipe.session(sessionId);

    page.on("Fetch.requestPaused", ({ requestId }) => {
      page.send("Fetch.fulfillRequest", { requestId, responseCode: 200, body: "" }).catch(() => {});
    });
    const isLoaded = new Promise((resolve) => page.on("Page.domContentEventFired", resolve));
    // All of it before the page sets out: it may arrive sooner than the browser begins to tell of it.
    await Promise.all([
      page.send("Fetch.enable", {}),
      page.send("Page.enable"),
      page.send("Emulation.setFocusEmulationEnabled", { enabled: true }),
      browser.send("Browser.setPermission", {
        permission: { name: "clipboard-read" }, setting: "granted", origin: ownOrigin,
      }),
    ]);
    await page.send("Page.navigate", { url: ownOrigin });
    await isLoaded;
    return page;
  }
}
