import { rm } from "node:fs/promises";
import { join } from "node:path";
import {
  persistentPartitionPattern, type DockedViewState, type OpenDockedView,
} from "#common/operations/docked-view-operations.ts";
import { isLocalServerUrl } from "#common/net/local-server.ts";
import type { Outcome } from "#common/operations/operation-types.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { BlockedHosts } from "../browser/blocked-hosts.ts";
import { BrowserProfile } from "../browser/browser-profile.ts";
import type { Popup } from "../browser/browser-pages.ts";
import type { BrowserPage } from "../browser/browser-page.ts";
import type { HideSecrets } from "../browser/cover-secrets.ts";
import { findChromium } from "../browser/find-chromium.ts";
import type { PageWindow } from "../operations/operation-family.ts";
import { isHeldFromStart } from "../page-driver/sending/sending-hold.ts";
import { DockedView, type ViewOrigin } from "./docked-view.ts";
import { missingBrowserHint } from "./missing-browser-hint.ts";
import { readPageAddress } from "./page-address.ts";

const temporaryPartitionPattern = /^[a-z0-9_-]{0,100}$/i;
/** No partition can have this name. */
const temporaryProfile = ".temporary";
const adoptionTimeMs = 30_000;
/** Of the partitions in which the owner looks at his app, each as somebody else: he turns from one to the next. */
const previewRolePrefix = "acct_role_";
const previewIdleTimeMs = 5000;

export interface DockedViewsOptions {
  profilesFolder: string;
  downloadsFolder: string;
  /** More switches for the browser, such as host rules of a test. */
  extraFlags: readonly string[];
  /** Gives a text with the secrets in it replaced: what it replaces can't be read in pictures either. */
  hideSecrets?: HideSecrets;
  /** Another browser than the one that is found on this machine. */
  executable?: string;
}

/** All docked views of this host. Each lasting partition has a browser profile of its own. */
export class DockedViews {
  readonly blockedHosts = new BlockedHosts();
  readonly #options: DockedViewsOptions;
  readonly #profiles = new Map<string, BrowserProfile>();
  readonly #views = new Map<number, DockedView>();
  /** Pop-ups that no window shows yet. */
  readonly #orphans = new Set<DockedView>();
  /** A window may still name a view from before the host was restarted, so numbers go on where the clock is. */
  #lastId = Math.floor(Date.now() / 1000);

  constructor(options: DockedViewsOptions) {
    this.#options = options;
  }

  /** Looks again each time: the browser may have been installed a moment ago. */
  get isAvailable(): boolean {
    return this.#findExecutable() !== null;
  }

  find(webContentsId: number): DockedView | undefined {
    return this.#views.get(webContentsId);
  }

  /** The pages of a server on this computer, however its address is written: the live page, the board's and the browser's tabs are all views. */
  at(address: string): DockedView[] {
    const { port } = new URL(address);
    return [...this.#views.values()].filter(({ url }) => isLocalServerUrl(url) && new URL(url).port === port);
  }

  lastShown(): DockedView | undefined {
    return [...this.#views.values()].filter((view) => view.shownAt > 0).sort((a, b) => b.shownAt - a.shownAt)[0];
  }

  /** What the owner sees of the agent's work from elsewhere: here, he may never have opened the browser's tab. */
  lastInUse(): DockedView | undefined {
    return this.lastShown() ?? [...this.#views.values()].filter(({ origin }) => persistentPartitionPattern.test(origin.partition)).at(-1);
  }

  async open(window: PageWindow, request: OpenDockedView): Promise<Outcome<{ webContentsId: number }>> {
    const { partition, allowPopups: allowsPopups, opensAnew = false, width, height } = request;
    const address = readPageAddress(request.url);
    if (!address.ok) return address;
    const isPersistent = persistentPartitionPattern.test(partition);
    if (!isPersistent && !temporaryPartitionPattern.test(partition)) {
      return { ok: false, error: `"${partition}" can't be the name of a partition.` };
    }
    try {
      const isHeld = opensAnew || isHeldFromStart(address.url);
      const firstUrl = isHeld ? "about:blank" : address.url;
      const page = isPersistent
        ? await this.#findProfile(partition.slice("persist:".length)).openPage(firstUrl)
        : await this.#findProfile(temporaryProfile).openPage(firstUrl, partition);
      const view = this.#add(page, { partition, url: address.url, firstUrl, allowsPopups, opensAnew, window });
      await view.show({ visible: false, width, height, density: 1 });
      if (isHeld) void view.load(address.url, opensAnew);
      return { ok: true, webContentsId: view.id };
    } catch (error) {
      return { ok: false, error: reasonOf(error) };
    }
  }

  /** Makes an existing view this window's own. */
  adopt(window: PageWindow, webContentsId: number): Outcome<{ state: DockedViewState }> {
    const view = this.#views.get(webContentsId);
    if (!view) return { ok: false, error: "This page is no longer open." };
    this.#orphans.delete(view);
    view.moveTo(window);
    return { ok: true, state: view.navigation.state };
  }

  async close(): Promise<void> {
    await Promise.all([...this.#profiles.values()].map((profile) => profile.close()));
  }

  /** Closes its pages. Nobody is signed in there any more. */
  async forgetPartition(partition: string): Promise<void> {
    const name = partition.slice("persist:".length);
    await this.#profiles.get(name)?.close();
    this.#profiles.delete(name);
    await rm(join(this.#options.profilesFolder, name), { recursive: true, force: true, maxRetries: 5 });
  }

  #findExecutable(): string | null {
    return this.#options.executable ?? findChromium();
  }

  #findProfile(name: string): BrowserProfile {
    const known = this.#profiles.get(name);
    if (known) return known;
    const { profilesFolder, downloadsFolder, extraFlags, hideSecrets } = this.#options;
    const executable = this.#findExecutable();
    if (!executable) throw new Error(missingBrowserHint());
    const profile = new BrowserProfile({
      executable, downloadsFolder, extraFlags, hideSecrets,
      profileFolder: join(profilesFolder, name),
      onPopup: (popup) => this.#receivePopup(popup),
      blockedHosts: this.blockedHosts,
    }, name.startsWith(previewRolePrefix) ? previewIdleTimeMs : undefined);
    this.#profiles.set(name, profile);
    return profile;
  }

  #add(page: BrowserPage, origin: ViewOrigin): DockedView {
    const view = new DockedView(++this.#lastId, page, origin);
    this.#views.set(view.id, view);
    void page.ended.then(() => this.#views.delete(view.id));
    return view;
  }

  #receivePopup({ page, openerTargetId, url }: Popup): void {
    const opener = [...this.#views.values()].find((view) => view.targetId === openerTargetId);
    if (!opener?.origin.allowsPopups) {
      // Its opener stands still until it has begun, even if only to end.
      page.begin();
      return page.close();
    }
    const { partition, allowsPopups } = opener.origin;
    const popup = this.#add(page, { partition, url: url || "about:blank", allowsPopups, window: opener.window, opener });
    this.#orphans.add(popup);
    setTimeout(() => {
      if (this.#orphans.delete(popup)) popup.close();
    }, adoptionTimeMs).unref();
    opener.tell({ type: "popup", popupId: popup.id, url: popup.origin.url, partition });
  }
}
