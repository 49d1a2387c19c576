/*
 * Keeps the owner's Chrome as one list of tabs over several profiles, and carries out what the
 * windows of the studio ask of it. A request finds or makes the profile of its account, gets a
 * page from that profile's browser and wraps it in a tab, which leaves the list by itself once its
 * page has ended. Which tab is in front is not stored here: it follows from the times at which
 * each tab was shown to each window. Nearly every request answers with the whole state, so the
 * caller sees the tabs also after a failure.
 */
import { join } from "node:path";
import type { Outcome } from "#common/operations/operation-types.ts";
import type { RealChromeStateReply } from "#common/operations/real-chrome-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { Popup } from "../browser/browser-pages.ts";
import { BrowserProfile } from "../browser/browser-profile.ts";
import type { HideSecrets } from "../browser/cover-secrets.ts";
import { findRealChrome } from "../browser/find-chromium.ts";
import { hasScreen } from "../has-screen.ts";
import { isHeldFromStart } from "../page-driver/sending/sending-hold.ts";
import { missingBrowserHint } from "../views/missing-browser-hint.ts";
import { readPageAddress } from "../views/page-address.ts";
import { ChromeTab } from "./chrome-tab.ts";
import { claimProfileFolder } from "./profile-folder.ts";

interface RealChromeOptions {
  profilesFolder: string;
  downloadsFolder: string;
  /** More switches for the browser, such as host rules of a test. */
  extraFlags: readonly string[];
  /** As for docked views. */
  hideSecrets?: HideSecrets;
}

interface ChromeProfile {
  profileKey: string;
  accountEmail: string;
  browser: BrowserProfile;
}

interface OpenRequest {
  url: string;
  accountEmail?: string;
}

/**
 * The owner's own Chrome: a profile for each account, its pages in windows wherever there is a screen. Each window of the studio has a tab of its own
 * in front, for its agent may work there for another company.
 */
export class RealChrome {
  readonly #options: RealChromeOptions;
  /**
   * By the account as trimmed and in lower case, not by `profileKey`. An entry stays when its
   * browser is closed, so the account keeps its folder and its `BrowserProfile`.
   */
  readonly #profiles = new Map<string, ChromeProfile>();
  /**
   * Replaced and never changed in place, so a list that somebody is going through stays whole
   * while tabs come and go.
   */
  #tabs: readonly ChromeTab[] = [];

  constructor(options: RealChromeOptions) {
    this.#options = options;
  }

  get isAvailable(): boolean {
    return findRealChrome() !== null;
  }

  /** The one that was brought to the front last. */
  get activeTab(): ChromeTab | undefined {
    // A tab that was never shown counts as 0 and comes after those that were.
    return this.#tabs.toSorted((one, other) => other.shownAt - one.shownAt)[0];
  }

  /** The one that a window of the studio has brought to the front. Until it has, it sees what the others do. */
  frontTabIn(windowId: string): ChromeTab | undefined {
    return lastShownIn(windowId, this.#tabs) ?? this.activeTab;
  }

  describe(outcome: Outcome = { ok: true }, windowId = ""): RealChromeStateReply {
    const activeTab = this.frontTabIn(windowId);
    const tabs = this.#tabs.map((tab) => tab.describe(tab === activeTab));
    const active = tabs.find(({ isActive }) => isActive);
    return {
      ...outcome,
      tabs,
      instanceCount: new Set(tabs.map(({ profileKey }) => profileKey)).size,
      activeTargetId: active?.targetId ?? "",
      activeAccountEmail: active?.accountEmail ?? "",
      dialog: activeTab?.dialog,
    };
  }

  async open({ url, accountEmail }: OpenRequest, windowId = ""): Promise<RealChromeStateReply> {
    const address = readPageAddress(url);
    // Checked before the profile is looked up, so a refused address makes no folder and opens no
    // page.
    if (!address.ok) return this.describe(address, windowId);
    try {
      const profile = this.#findProfile(accountEmail);
      const isHeld = isHeldFromStart(address.url);
      // An address that must be held from its start can't be the first page. The tab begins blank,
      // and the address is loaded once the tab is there to hold it.
      const firstUrl = isHeld ? "about:blank" : address.url;
      const tab = this.#add(new ChromeTab(await profile.browser.openPage(firstUrl), firstUrl, profile));
      await tab.show(windowId);
      const loaded = await tab.awaitFirstLoad(isHeld ? tab.load(address.url) : undefined);
      // A page that is merely slow counts as loaded after the longest wait and keeps its tab; one
      // that fails is closed again.
      if (!loaded.ok) await tab.close();
      return this.describe(loaded, windowId);
    } catch (error) {
      return this.describe({ ok: false, error: reasonOf(error) }, windowId);
    }
  }

  async navigate({ url, accountEmail }: OpenRequest, windowId = ""): Promise<RealChromeStateReply> {
    const profileKey = accountEmail && this.#findProfile(accountEmail).profileKey;
    const front = this.frontTabIn(windowId);
    const isFrontMeant = !profileKey || front?.profileKey === profileKey;
    // With an account that isn't the front tab's, the tab of that account which this window saw
    // last is taken. If this window has seen none, a new one is opened, even if another window has
    // one.
    const tab = isFrontMeant ? front : lastShownIn(windowId, this.#tabs.filter((other) => other.profileKey === profileKey));
    if (!tab) return this.open({ url, accountEmail }, windowId);
    if (tab !== front) await tab.show(windowId);
    return this.describe(await tab.load(url), windowId);
  }

  async activate(wanted: { targetId: string; profileKey: string }, windowId = ""): Promise<RealChromeStateReply> {
    const tab = this.#find(wanted);
    await tab?.show(windowId);
    return this.describe(tab ? { ok: true } : closedTab, windowId);
  }

  async closeTab(wanted: { targetId: string; profileKey: string }, windowId = ""): Promise<RealChromeStateReply> {
    const tab = this.#find(wanted);
    await tab?.close();
    return this.describe(tab ? { ok: true } : closedTab, windowId);
  }

  /** Without a profile, all of them. Their sign-ins are kept. */
  async close(profileKey?: string): Promise<RealChromeStateReply> {
    const isMeant = (other: { profileKey: string }) => profileKey === undefined || other.profileKey === profileKey;
    // Taken before the browsers close, since tabs leave `#tabs` as they end.
    const closing = this.#tabs.filter(isMeant);
    await Promise.all([...this.#profiles.values()].filter(isMeant).map(({ browser }) => browser.close()));
    // `#add` began to listen to `ended` earlier than this, so the tabs are off the list by the
    // time it is described.
    await Promise.all(closing.map(({ ended }) => ended));
    return this.describe();
  }

  find(id: number): ChromeTab | undefined {
    return this.#tabs.find((tab) => tab.id === id);
  }

  /** Wherever it is: an input may have brought another tab to the front. What another window's agent types goes on. */
  cancelInput(windowId = ""): boolean {
    const front = this.frontTabIn(windowId);
    // `map` goes through all the chosen tabs before the answer is looked for; `some` would stop at
    // the first that had something to cancel.
    return this.#tabs.filter((tab) => tab === front || tab.usedBy === windowId).map((tab) => tab.hands.cancelInput()).includes(true);
  }

  #find({ targetId, profileKey }: { targetId: string; profileKey: string }): ChromeTab | undefined {
    // Each profile is a browser of its own, so the target counts only together with its profile.
    return this.#tabs.find((tab) => tab.targetId === targetId && tab.profileKey === profileKey);
  }

  #findProfile(account = ""): ChromeProfile {
    const accountEmail = account.trim().toLowerCase();
    const known = this.#profiles.get(accountEmail);
    if (known) return known;
    const { profilesFolder, downloadsFolder, extraFlags, hideSecrets } = this.#options;
    const executable = findRealChrome();
    if (!executable) throw new Error(missingBrowserHint());
    const profileKey = claimProfileFolder(profilesFolder, accountEmail);
    const browser = new BrowserProfile({
      executable, downloadsFolder, extraFlags, hideSecrets,
      profileFolder: join(profilesFolder, profileKey),
      isHeaded: hasScreen(),
      // `profile` is set just below; the callback reads it when a popup comes.
      onPopup: (popup) => this.#receive(popup, profile),
    });
    const profile = { profileKey, accountEmail, browser };
    this.#profiles.set(accountEmail, profile);
    return profile;
  }

  #add(tab: ChromeTab): ChromeTab {
    this.#tabs = [...this.#tabs, tab];
    void tab.ended.then(() => (this.#tabs = this.#tabs.filter((other) => other !== tab)));
    return tab;
  }

  /** The agent follows what it has opened itself; the tabs that the owner opens are his. */
  #receive({ page, openerTargetId, url }: Popup, profile: ChromeProfile): void {
    const opener = this.#tabs.find(({ targetId, profileKey }) => targetId === openerTargetId && profileKey === profile.profileKey);
    const tab = this.#add(new ChromeTab(page, url || "about:blank", profile, opener));
    // Followed if the agent's input in the opener is still going on or ended less than 3 seconds
    // ago, and the opener is still in front for the window that used it. Otherwise the popup is
    // listed but not brought forward.
    if (opener?.isInUse && this.frontTabIn(opener.usedBy) === opener) void tab.show(opener.usedBy);
  }
}

const closedTab = { ok: false, error: "This tab is no longer open." } as const;

function lastShownIn(windowId: string, tabs: readonly ChromeTab[]): ChromeTab | undefined {
  // Without this, a window that has shown nothing would get the first tab of the list, and its
  // callers could not fall back.
  const shown = tabs.filter((tab) => tab.shownAtIn(windowId) > 0);
  return shown.toSorted((one, other) => other.shownAtIn(windowId) - one.shownAtIn(windowId))[0];
}
