import { z } from "zod";
import { readOpenApp } from "#bots/apps/open-apps.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { parseJson } from "#common/text/parse-json.ts";
import { escapeOutsideText, getUntrustedInputTaint } from "#conversation/limits/untrusted-data.ts";
import { botMeantBy, textIn } from "./changed-bot.ts";
import type { ExtendedTool } from "./extended-tools.ts";

const stateSchema = z.preprocess(
  (given) => (typeof given === "string" ? parseJson(given) : given),
  z.record(z.string(), z.unknown()).optional().catch(undefined),
);

export const openBotWorkspaceUi: ExtendedTool = async (action, { logActivity, signal, task }) => {
  // Its "target" is the page.
  const bot = botMeantBy({ ...action, target: "" }, task);
  if (typeof bot === "string") return bot;
  signal.throwIfAborted();
  const customHtmlBody = typeof action.customHtmlBody === "string" ? action.customHtmlBody : undefined;
  const opened = await botManager.openBotWorkspaceUi(bot.id, {
    isAgentsStep: true,
    workspaceId: task.project?.id ?? "default",
    customTitle: textIn(action, "customTitle"),
    customHtmlBody,
    stateJson: stateSchema.parse(action.stateJson),
    hasReadOutside: getUntrustedInputTaint(task.sessionId).hasReadOutside,
  });
  if (!opened) return "⚠️ There is no such bot.";
  logActivity(action.tool, `Opened the app of "${bot.name}"`);
  const { summary, otherPages } = opened;
  const notes = otherPages.length > 0 ? [`It shows one page at a time. "customTitle" alone, or the owner in the menu at the end of its address line, brings back: ${otherPages.map((title) => `"${escapeOutsideText(title)}"`).join(", ")}.`] : [];
  if (/\blocalStorage\b/.test(customHtmlBody ?? "")) {
    notes.push("⚠️ What it keeps in localStorage, you can't change later. Let it use daraVorDb.listRecords and .upsertRecord, and open it again.");
  }
  // The model can't see the page, and its first draft often has a slip.
  const errors = customHtmlBody ? (await readOpenApp(opened.url))?.errors : [];
  if (errors?.length) notes.push(`⚠️ Its scripts fail, so mend them and open it again:\n${escapeOutsideText(errors.join("\n"))}`);
  return notes.length > 0 ? { outcome: "done", text: [summary, ...notes].join("\n") } : summary;
};
