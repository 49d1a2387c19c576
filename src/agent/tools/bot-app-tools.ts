import { z } from "zod";
import { readOpenApp } from "#bots/apps/open-apps.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { escapeOutsideText, getUntrustedInputTaint } from "#conversation/limits/untrusted-data.ts";
import { refuseHigherBot, textIn } from "./changed-bot.ts";
import type { ExtendedTool } from "./extended-tools.ts";

const stateSchema = z.preprocess(
  (given) => (typeof given === "string" ? readJson(given) : given),
  z.record(z.string(), z.unknown()).optional().catch(undefined),
);

export const openBotWorkspaceUi: ExtendedTool = async (action, { logActivity, signal, task }) => {
  const named = textIn(action, "botId");
  const bot = botManager.resolveTargetBot(named && named !== "active" ? named : task.botId || "active");
  const refusal = refuseHigherBot(task, ({ id }) => id === bot.id);
  if (refusal) return refusal;
  signal.throwIfAborted();
  const customHtmlBody = typeof action.customHtmlBody === "string" ? action.customHtmlBody : undefined;
  const opened = await botManager.openBotWorkspaceUi(bot.id, {
    workspaceId: task.project?.id ?? "default",
    customTitle: textIn(action, "customTitle"),
    customHtmlBody,
    stateJson: stateSchema.parse(action.stateJson),
    hasReadOutside: getUntrustedInputTaint(task.sessionId).hasReadOutside,
  });
  if (!opened) return "⚠️ There is no such bot.";
  logActivity(action.tool, `Opened the app of "${bot.name}"`);
  // The model can't see the page, and its first draft often has a slip.
  const errors = customHtmlBody ? (await readOpenApp(opened.url))?.errors : [];
  if (!errors?.length) return opened.summary;
  return { outcome: "done", text: `${opened.summary}\n⚠️ Its scripts fail, so mend them and open it again:\n${escapeOutsideText(errors.join("\n"))}` };
};

function readJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
