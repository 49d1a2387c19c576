/*
 * Serves a bot's app to the phone: the address tells the bot and its workspace, and the request
 * either stores a change in the bot database or fetches the page's HTML.
 */
import { botIdInAddress, workspaceInAddress } from "#bots/apps/app-address.ts";
import { workspaceOf } from "#bots/apps/workspace-of.ts";
import { openBotDatabase } from "#bots/database/open-bot-database.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { AppRequest } from "#workbench/mission/phone/phone-mission.ts";

/** Keeps what the owner has changed in a bot's app on his phone. Gives its page where nothing was changed. */
export async function showApp({ url, change, hasReadOutside }: AppRequest): Promise<string> {
  const botId = botIdInAddress(url);
  if (change) {
    const database = await openBotDatabase();
    const isKept = database.handleIncomingBridgeMessage(change, { workspaceId: workspaceOf(botId, workspaceInAddress(url)), botId, hasReadOutside });
    if (!isKept) throw new Error("This app wants to keep more in one piece than fits, so your last change there isn't saved.");
    // Empty text stands for a change that was kept; the page isn't sent again.
    return "";
  }
  // An address without a bot skips the lookup and meets the same error as a bot that is gone.
  const html = botId && (await botManager.getWorkspaceHtmlForUrl(url, true));
  if (!html) throw new Error("The bot of this app isn't on your computer any more.");
  return html;
}
