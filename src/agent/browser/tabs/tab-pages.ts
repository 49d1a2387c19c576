/*
 * Ties the docked pages to their tabs. When a page is registered, listeners are put on it that
 * carry its dialogs, navigations, errors and downloads into the agent's state, and a tab that has
 * slept is led back to where it was scrolled. The same methods bring the active page to the
 * agent's address and run the video tab, which is parked at about:blank between videos and known
 * by that address when the next one comes. The address noted at each navigation is the one that a
 * sleeping tab loads later.
 */
import { firstCharacters } from "#common/text/first-characters.ts";
import { getTaskAtWork } from "#conversation/limits/task-facts.ts";
import { noteDownloadOfPage } from "#conversation/limits/task-downloads.ts";
import type { DockedWebviewElement, DockedWebviewEvents } from "#platform/docked-webview/docked-webview-element.ts";
import { noteUnseenChange } from "../actions/unseen-changes/unseen-changes.ts";
import type { WritableAgent } from "../core/contract.ts";
import { callInTab } from "../page/call-in-tab.ts";
import { followCopies } from "../page/copied-text.ts";
import { followDemonstrations } from "../session-memory/learning/follow-demonstrations.ts";
import { noteForAgent } from "./agent-news.ts";
import { isAgentsPage } from "./front-tab.ts";
import { guardLinksInPage } from "./guard-links.ts";
import { followOwnersTyping, lastWorkOfOwner } from "./owners-typing.ts";
import { followDownloads } from "./page-at-work.ts";
import { returnToPlace } from "./rest-old-pages.ts";
import type { TabFields, TabMethods } from "./tabs-contract.ts";

/** The page has drawn by then who is signed in. */
const scanDelayMs = 400;
/** So long after his click, a page has turned to what he wants to see. */
const ownersRouteMs = 5000;
const mostErrors = 20;
const longestError = 500;

export function makeTabPageMethods(
  agent: WritableAgent<TabFields>,
): Pick<
  TabMethods,
  | "registerTabWebview" | "getActiveWebview" | "syncDockedWebviewToCurrentUrl" | "openCompanionVideoTab" | "parkCompanionVideoTab"
  | "clearConsoleErrors"
> {
  /** The chats in which downloads were begun. One may end while the next task works for another company. */
  const begunIn = new Map<string, string | undefined>();

  return {
    registerTabWebview(tabId, element) {
      // A dialog belongs to the page that showed it, so it is forgotten whether a new page comes
      // or the old one goes.
      agent.pageDialogs.delete(tabId);
      if (element) {
        agent.tabWebviews.set(tabId, element);
        follow(tabId, element);
        returnToPlace(agent, tabId, element);
      } else agent.tabWebviews.delete(tabId);
      agent.emit();
    },

    getActiveWebview: () => agent.tabWebviews.get(agent.activeTabId) ?? null,

    syncDockedWebviewToCurrentUrl() {
      if (!agent.currentUrl) return;
      // This has to come before the page is fetched: when the partition changes, it removes the
      // page, and then there is none here to load the address in the old partition.
      agent.syncActiveTabMetadata(agent.currentUrl, agent.currentTitle);
      const page = agent.getActiveWebview();
      if (!page || /^(?:vyra-app:|data:text\/html)/i.test(agent.currentUrl)) return;
      const shown = page.getURL();
      // A page that has no address yet is left alone, and so is one that is there already, which
      // would otherwise load anew.
      if (shown && shown !== agent.currentUrl) page.loadURL(agent.currentUrl).catch(() => {});
    },

    async openCompanionVideoTab(url, signal) {
      const left = agent.activeTabId;
      // The owner may have gone elsewhere in it.
      const isKept = agent.tabs.some((tab) => tab.id === agent.companionVideoTabId && tab.url === "about:blank" && !tab.userProtected);
      if (isKept) await agent.switchTab(agent.companionVideoTabId);
      const opened = await agent.navigateToUrl(url, { forceCurrentTab: isKept, openInNewTab: !isKept, signal });
      // Still in the tab it came from, the agent has no video tab to note, whatever the navigation
      // gave back.
      if (agent.activeTabId === left) return opened;
      agent.companionVideoTabId = agent.activeTabId;
      agent.taskTabs.leftForVideo = left;
      // After a failure the agent returns to its tab, but the video's tab stays noted.
      if (!opened.ok) await agent.switchTab(left);
      return opened;
    },

    async parkCompanionVideoTab(tabId, nextTab) {
      const page = agent.tabWebviews.get(tabId);
      if (page) {
        // The sound is stopped first, with a limit of 1.5 seconds, so that a page that doesn't
        // answer can't hold up the rest.
        await callInTab(page, silence, [], 1500);
        await page.loadURL("about:blank").catch(() => {});
      }
      // This is noted even without a loaded page or after a failed load, since
      // openCompanionVideoTab looks for this address in the tab's record.
      agent.changeTab(tabId, { url: "about:blank", title: "🎬 Video Player (Standby)" });
      await agent.switchTab(nextTab);
    },

    clearConsoleErrors() {
      agent.recentConsoleErrors = [];
      agent.emit();
    },
  };

  function follow(tabId: string, page: DockedWebviewElement): void {
    page.addEventListener("dialog", ({ detail }) => void agent.pageDialogs.set(tabId, detail));
    page.addEventListener("dialog-closed", () => void agent.pageDialogs.delete(tabId));
    followDemonstrations(agent, page);
    followCopies(agent, page);
    followOwnersTyping(page);
    // Kept for each registered page, so the first navigation after registering never counts as
    // loading anew.
    let shownUrl = "";
    page.addEventListener("did-navigate", ({ detail: { url } }) => {
      // Loaded anew, it tells what is still wrong.
      if (url === shownUrl && tabId === agent.activeTabId) agent.recentConsoleErrors = [];
      shownUrl = url;
      // What was found on the last page says nothing about the new one, and the guard on links has
      // to be put into each new page.
      agent.embeddedChallengeByTabId.delete(tabId);
      guardLinksInPage(agent, page);
    });
    page.addEventListener("did-navigate", ({ detail: { url } }) => {
      // An address such as about:blank is not noted, so a sleeping tab doesn't come back to an
      // empty page.
      if (/^https?:/.test(url)) noteOpened(tabId, page, url);
    });
    page.addEventListener("did-navigate-in-page", ({ detail: { url } }) => {
      // Where the owner goes himself, he wants to come back to.
      if (Date.now() - lastWorkOfOwner(page) < ownersRouteMs) agent.changeTab(tabId, { openedUrl: url });
    });
    page.addEventListener("did-stop-loading", () => {
      setTimeout(() => void agent.scanTabAccount(tabId), scanDelayMs);
    });
    page.addEventListener("did-fail-load", ({ detail: { url, error } }) => {
      agent.markChromeErrorDetected({ tabId, title: error, targetUrl: url });
    });
    page.addEventListener("download", ({ detail }) => {
      followDownloads(page, detail);
      noteDownload(tabId, detail);
    });
    page.addEventListener("file-chooser", () => {
      noteForAgent(agent, "📎 The page waits for a file now, which only the owner can choose: above the page he is asked for it. Tell him which one with ask_user, and go on when he has done it.");
    });
    page.addEventListener("console-message", ({ detail: { level, message } }) => {
      if (level !== "error" || tabId !== agent.activeTabId) return;
      // The newest 20 stay: the 21st error pushes out the oldest. Each is cut to 500 characters.
      agent.recentConsoleErrors = [...agent.recentConsoleErrors, firstCharacters(message, longestError)].slice(-mostErrors);
    });
  }

  function noteOpened(tabId: string, page: DockedWebviewElement, url: string): void {
    const before = agent.tabs.find(({ id }) => id === tabId);
    // Where the agent only wakes it, it is still his.
    const isOpenedByOwner = url === before?.openedUrl ? before.isOpenedByOwner : !isAgentsPage(agent, page);
    agent.changeTab(tabId, { openedUrl: url, isOpenedByOwner });
  }

  function noteDownload(tabId: string, { downloadId, name, state, path }: DockedWebviewEvents["download"]): void {
    const atWork = getTaskAtWork()?.sessionId;
    if (state === "started") begunIn.set(downloadId, atWork);
    // A download begun without a task is in the map with undefined, so has() must be asked: get()
    // alone would give it to the task at work now. The entry is read before the next line deletes
    // it.
    const chatId = begunIn.has(downloadId) ? begunIn.get(downloadId) : atWork;
    if (state === "completed" || state === "canceled") begunIn.delete(downloadId);
    // What the owner fetches in a tab of his own is no business of the task.
    if (state === "completed" && chatId && tabId !== agent.ownersTabId) {
      noteDownloadOfPage(chatId, path);
      // The file is noted for the chat that began the download, even when another one is at work
      // by now.
      noteUnseenChange({ files: [path], from: agent.tabs.find(({ id }) => id === tabId)?.url ?? "a page", chatId });
    }
    // Begun in chat A and finished while B works, a download is noted for A above, but B hears
    // nothing of it. One without a chat is still told.
    if (chatId && chatId !== atWork) return;
    if (state === "started") noteForAgent(agent, `📥 "${name}" is being downloaded.`);
    if (state === "completed") noteForAgent(agent, `📥 "${name}" was downloaded and saved as ${path}.`);
    if (state === "canceled") noteForAgent(agent, `❌ The download of "${name}" was broken off.`);
  }
}

/** Runs in the page. */
function silence(): void {
  for (const player of document.querySelectorAll<HTMLMediaElement>("video, audio")) {
    player.pause();
    player.removeAttribute("src");
    player.srcObject = null;
    // Removing the src attribute alone doesn't unload what a player holds; load() makes it start
    // over, now with no source.
    player.load();
  }
}
