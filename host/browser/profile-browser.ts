import { mkdir } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { guardAddresses } from "./address-guard.ts";
import type { BlockedHosts } from "./blocked-hosts.ts";
import type { BrowserPage } from "./browser-page.ts";
import { BrowserPages, type Popup } from "./browser-pages.ts";
import type { BrowserOptions, BrowserProcess } from "./browser-process.ts";
import type { HideSecrets } from "./cover-secrets.ts";
import { Downloads } from "./downloads.ts";
import { setPreferences } from "./profile-preferences.ts";
import { SessionCookies } from "./session-cookies.ts";
import { startBrowser } from "./start-browser.ts";

/** The browser writes its lasting cookies about as often. */
const cookieSavingMs = 30_000;

export interface ProfileBrowserOptions extends BrowserOptions {
  downloadsFolder: string;
  /** For pictures of its pages. */
  hideSecrets?: HideSecrets;
  blockedHosts?: BlockedHosts;
  /** Called before anything else happens: the page that opened the window stands still until that begins. */
  onPopup(popup: Popup): void;
}

/** The running browser of one profile, ready for pages. */
export class ProfileBrowser {
  readonly #process: BrowserProcess;
  readonly #downloads: Downloads;
  readonly #pages: BrowserPages;
  readonly #cookies: SessionCookies;
  readonly #saving: NodeJS.Timeout;
  readonly #contexts = new Map<string, Promise<string>>();
  #isRunning = true;

  /** Rejects with a reason for the owner. */
  static async start(options: ProfileBrowserOptions): Promise<ProfileBrowser> {
    await mkdir(options.profileFolder, { recursive: true, mode: 0o700 });
    await setPreferences(options.profileFolder, options);
    const browser = new ProfileBrowser(await startBrowser(options), options);
    await browser.#prepare(options);
    return browser;
  }

  private constructor(process: BrowserProcess, options: ProfileBrowserOptions) {
    const { profileFolder, downloadsFolder, onPopup, isHeaded = false, hideSecrets = (text) => text } = options;
    this.#process = process;
    this.#downloads = new Downloads(process.browser, downloadsFolder, profileNameOf(profileFolder));
    this.#pages = new BrowserPages({ pipe: process.pipe, downloads: this.#downloads, hideSecrets }, onPopup, isHeaded);
    this.#cookies = new SessionCookies(process.browser, profileFolder);
    this.#saving = setInterval(() => void this.#cookies.save(), cookieSavingMs).unref();
    void process.ended.then(() => {
      this.#isRunning = false;
      clearInterval(this.#saving);
      this.#pages.forgetAll();
    });
  }

  get isRunning(): boolean {
    return this.#isRunning;
  }

  get isBusy(): boolean {
    return this.#pages.areOpen || this.#downloads.areRunning;
  }

  /** With the name of a temporary partition, the page shares nothing with others and leaves nothing behind. */
  async openPage(url: string, temporaryPartition?: string): Promise<BrowserPage> {
    if (temporaryPartition === undefined) return this.#pages.open(url);
    return this.#pages.open(url, await this.#findContext(temporaryPartition));
  }

  async close(): Promise<void> {
    clearInterval(this.#saving);
    if (this.#isRunning) await this.#cookies.save();
    await this.#process.close();
  }

  async #prepare({ blockedHosts }: ProfileBrowserOptions): Promise<void> {
    try {
      const guarding = guardAddresses(this.#process.browser, blockedHosts);
      void guarding.then((stop) => this.#process.ended.then(stop), () => {});
      const steps = [guarding, this.#downloads.prepare(), this.#cookies.restore()];
      await this.#process.expectAnswer(Promise.all(steps));
      await this.#process.expectAnswer(this.#pages.watch());
    } catch (error) {
      await this.#process.close();
      throw error;
    }
  }

  #findContext(temporaryPartition: string): Promise<string> {
    const known = this.#contexts.get(temporaryPartition);
    if (known) return known;
    const context = this.#makeContext();
    this.#contexts.set(temporaryPartition, context);
    return context;
  }

  async #makeContext(): Promise<string> {
    const { browserContextId } = await this.#process.browser.send("Target.createBrowserContext", { disposeOnDetach: true });
    await this.#downloads.accept(browserContextId);
    // Such a page gets its no only once its window can be seen, and would wait for that while it is watched by pictures.
    await this.#process.browser.send("Browser.setPermission", { permission: { name: "notifications" }, setting: "denied", browserContextId });
    return browserContextId;
  }
}

/** Profiles of different kinds may have folders of one name. */
function profileNameOf(profileFolder: string): string {
  return join(basename(dirname(profileFolder)), basename(profileFolder));
}
