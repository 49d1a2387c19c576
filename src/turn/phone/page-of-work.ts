import { dockedBrowserAgent as agent } from "#agent/browser/core/docked-browser-agent.ts";
import { webContentsIdOf } from "#agent/browser/page/script-methods.ts";
import { isBotWorkspaceAppUrl } from "#bots/apps/app-address.ts";
import { siteNamed } from "#common/net/address.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { isChatOfDevice } from "#devices/fleet/remote/chat-names.ts";

interface PageOfWork {
  chatId: string;
  /** 0 in the owner's Chrome. */
  webContentsId: number;
  url: string;
}

/** The chats in which something was begun from the phone, beside its own. */
const begunFromPhone = new Set<string>();
/** Where the last of its tasks is at work, or has left off. */
let last: PageOfWork | null = null;

export function noteBegunFromPhone(chatId: string): void {
  begunFromPhone.add(chatId);
}

/** Remembers in which page the phone's tasks work. Gives back what ends that. */
export function followPageOfWork(): () => void {
  return agent.subscribe(() => {
    const { busySessionId: chatId } = chatStore.getState();
    const { currentUrl: url } = agent;
    const webContentsId = agent.viewMode === "chrome" ? 0 : webContentsIdOf(agent.getActiveWebview());
    // A bot's app has come in front of what stood there before.
    if (isBotWorkspaceAppUrl(url) && last?.chatId === chatId) last = null;
    if (chatId === null || webContentsId === null) return;
    if (isBegunFromPhone(chatId)) last = { chatId, webContentsId, url };
    // Another task has gone on from there.
    else if (last?.webContentsId === webContentsId && last.url !== url) last = null;
  });
}

/**
 * Brings it to the front: a code or a password that the owner types on his phone goes there. False while another task has the browser. Without
 * such a page, he means the one that the task on his computer has before it.
 */
export async function turnToPageOfWork(): Promise<boolean> {
  const page = findPageOfWork();
  const { busySessionId } = chatStore.getState();
  if (!page) return true;
  if (busySessionId !== null && !isBegunFromPhone(busySessionId)) return false;
  if (page.tabId !== agent.activeTabId) await agent.switchTab(page.tabId);
  return true;
}

function isBegunFromPhone(chatId: string): boolean {
  return isChatOfDevice(chatId) || begunFromPhone.has(chatId);
}

/** Null where none is open, or something else stands there by now, which may be another company's. */
export function findPageOfWork(): (PageOfWork & { tabId: string }) | null {
  if (!last?.url) return null;
  const { chatId, webContentsId, url } = last;
  const isAtWork = chatStore.getState().busySessionId === chatId;
  // In his Chrome, the owner goes on to something else by himself.
  if (webContentsId === 0) return isAtWork ? { ...last, tabId: agent.activeTabId } : null;
  const [tabId = ""] = [...agent.tabWebviews].find(([, page]) => webContentsIdOf(page) === webContentsId) ?? [];
  const tab = agent.tabs.find(({ id }) => id === tabId);
  return tab && (isAtWork || siteNamed(tab.url) === siteNamed(url)) ? { ...last, tabId, url: tab.url } : null;
}
