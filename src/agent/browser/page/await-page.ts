import { pause } from "#common/pause.ts";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { webContentsIdOf } from "./script-methods.ts";

/** A browser that isn't running yet has to start first. */
const longestOpeningMs = 8000;

/** The tab's page, as soon as the dock has made it. */
export function awaitPage(agent: DockedBrowserAgent, tabId: string): Promise<DockedWebviewElement | undefined> {
  const find = () => agent.tabWebviews.get(tabId);
  if (find()) return Promise.resolve(find());
  return new Promise((resolve) => {
    const settle = () => {
      stopWatching();
      clearTimeout(timer);
      resolve(find());
    };
    const timer = setTimeout(settle, longestOpeningMs);
    const stopWatching = agent.subscribe(() => {
      if (find()) settle();
    });
  });
}

/** 0 when the page does not open. One that has crashed or was closed won't. */
export async function awaitWebContentsId(page: DockedWebviewElement): Promise<number> {
  const deadline = performance.now() + longestOpeningMs;
  while (webContentsIdOf(page) === null && !page.endReason && performance.now() < deadline) await pause(30);
  return webContentsIdOf(page) ?? 0;
}
