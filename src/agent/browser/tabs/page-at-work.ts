/*
 * Tells whether unloading a tab's page would cost something, asking the cheapest sources first:
 * open dialogs, loading and downloads, then the network, then the page's own documents.
 * followDownloads has to be fed the download events for its part of the answer. The search in the
 * documents goes from the page down into its frames.
 */
import type { DockedWebviewElement, DockedWebviewEvents } from "#platform/docked-webview/docked-webview-element.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { callInTab } from "../page/call-in-tab.ts";
import { webContentsIdOf } from "../page/script-methods.ts";
import type { FrameWay } from "../snapshot/snapshot-contract.ts";
import { lookForWork } from "./look-for-work.ts";

const lookMs = 3000;
const deepestFrame = 3;
const downloads = new WeakMap<DockedWebviewElement, Set<string>>();

export function followDownloads(page: DockedWebviewElement, { downloadId, state }: DockedWebviewEvents["download"]): void {
  // States other than the two final ones count as running; a set keeps repeated progress events
  // from counting twice.
  const running = downloads.get(page) ?? new Set();
  downloads.set(page, running);
  if (state === "completed" || state === "canceled") running.delete(downloadId);
  else running.add(downloadId);
}

/** Whether a tab's page holds something typed, plays, loads or asks something. One that doesn't tell counts as such. */
export async function isPageAtWork(agent: DockedBrowserAgent, tabId: string): Promise<boolean> {
  const page = agent.tabWebviews.get(tabId);
  if (!page) return false;
  if (agent.pageDialogs.has(tabId) || page.isLoading() || downloads.get(page)?.size) return true;
  const request = { webContentsId: webContentsIdOf(page) ?? 0, timeoutMs: 1500, quietWindowMs: 300 };
  const network = await getShellBridge()?.browserWaitNetworkIdle?.(request).catch(() => null);
  // A missing bridge or a failed call says nothing about the network, so the documents decide.
  return network?.idle === false || hasWork(page, []);
}

async function hasWork(page: DockedWebviewElement, way: FrameWay): Promise<boolean> {
  const answer = await callInTab(page, lookForWork, [], lookMs, way);
  // A frame may have gone meanwhile; the page itself has not.
  if (!answer.ok || !answer.value) return way.length === 0;
  if (answer.value.isAtWork) return true;
  // Frames three levels down are still searched, but not those inside them.
  if (way.length === deepestFrame) return false;
  // The parent has to answer first, since lookForWork stores the frame list that these places
  // point into: [1, 0] is the first frame in the page's second.
  const frames = Array.from({ length: answer.value.frames }, (_, place) => hasWork(page, [...way, place]));
  return (await Promise.all(frames)).includes(true);
}
