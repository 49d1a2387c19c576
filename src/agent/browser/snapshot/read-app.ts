import { isBotWorkspaceAppUrl } from "#bots/apps/app-address.ts";
import { readOpenApp } from "#bots/apps/open-apps.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { wrapPageText } from "./wrap-page-text.ts";

const longestPart = { head: 20_000, tail: 10_000 };

/** Whether a bot's app is in front: it is no web page, and nothing in it can be pressed by the agent. */
export function isAppInFront({ currentUrl, viewMode }: DockedBrowserAgent): boolean {
  return viewMode !== "chrome" && isBotWorkspaceAppUrl(currentUrl);
}

/** What an app shows, and the page that its bot has written for it. */
export async function readApp(url: string): Promise<string> {
  const { findAppSource } = await import("#bots/apps/own-page.ts");
  const [reading, source] = await Promise.all([readOpenApp(url), findAppSource(url)]);
  const part = (heading: string, text: string) => text && `${heading}:\n${wrapPageText(middleCut(text, longestPart), url)}`;
  return [
    `🧩 This is the app of a bot (${url}). It is no web page: change what it holds with db_upsert_record, and the page itself with open_bot_workspace_ui.`,
    reading ? part("It shows", reading.text) : "It isn't on screen at the moment.",
    part("Its scripts have failed with", reading?.errors.join("\n") ?? ""),
    part("Its page, as it was written (customHtmlBody)", source),
  ].filter(Boolean).join("\n\n");
}
