/*
 * Opens a bot's app for the owner, with a new page or one kept before, and tells the model what
 * came of it. The page that would be replaced is read before the manager opens the new one, and
 * compared with it afterwards. Script errors, data no longer shown and titles not found become
 * notes below the summary, so the model can mend them in its next step. Two further functions
 * serve whoever judges the step beforehand: one tells what an existing page would lose, the other
 * whether a new page is only for reading.
 */
import { z } from "zod";
import { appAddressOf, workspaceInAddress } from "#bots/apps/app-address.ts";
import { readOpenApp } from "#bots/apps/open-apps.ts";
import { findPlaceOfPage, findReplacedPage, isSameTitle, tellPages, type OwnPage } from "#bots/apps/own-page.ts";
import { unwrapPage } from "#bots/apps/unwrap-page.ts";
import { workspaceOf } from "#bots/apps/workspace-of.ts";
import { openBotDatabase } from "#bots/database/open-bot-database.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { parseJson } from "#common/text/parse-json.ts";
import { noteOpenedApp } from "#conversation/limits/opened-apps.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { escapeOutsideText, getUntrustedInputTaint } from "#conversation/limits/untrusted-data.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { botMeantBy, textIn } from "./changed-bot.ts";
import { dataLeftBehind } from "./data-left-behind.ts";
import type { ExtendedTool } from "./extended-tools.ts";

/**
 * Models give the state as an object or as JSON text. Anything that isn't a record in the end,
 * such as a list, counts as no state instead of failing the step.
 */
const stateSchema = z.preprocess(
  (given) => (typeof given === "string" ? parseJson(given) : given),
  z.record(z.string(), z.unknown()).optional().catch(undefined),
);

export const openBotWorkspaceUi: ExtendedTool = async (action, { logActivity, signal, task }) => {
  // Its "target" is the page.
  const bot = botMeantBy({ ...action, target: "" }, task);
  // A string is the answer for the model when no bot could be settled on.
  if (typeof bot === "string") return bot;
  // The last point at which a stopped task leaves the app as it was.
  signal.throwIfAborted();
  const customHtmlBody = bodyIn(action);
  // Has to come before the opening, which puts the new page in the place of this one.
  const replaced = customHtmlBody ? await findReplaced(bot, action, task, customHtmlBody) : null;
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
  // The app may have opened in another workspace than the task's project. The checks below have to
  // look where it really is, so the address comes first.
  const place = workspaceInAddress(opened.url) || workspaceOf(bot.id);
  noteOpenedApp(task.sessionId, { url: appAddressOf(bot.id, place), title: textIn(action, "customTitle") ?? bot.name });
  const { summary, otherPages } = opened;
  // Titles may hold words from outside, so they are escaped before the model reads them.
  const notes = otherPages.length > 0 ? [`It shows one page at a time. "customTitle" alone, or the owner in the menu at the end of its address line, brings back: ${otherPages.map((title) => `"${escapeOutsideText(title)}"`).join(", ")}.`] : [];
  const title = textIn(action, "customTitle");
  // Only a call that names a page without writing one can miss it. A page just written isn't
  // looked for.
  const isMissing = title && customHtmlBody === undefined && !tellPages(await openBotDatabase(), place, bot.id).some((name) => isSameTitle(name, title));
  // Put first, because the notes after it are about a page that the model didn't mean.
  if (isMissing) notes.unshift(`⚠️ There is no page "${title}" here, so the owner sees another one. It may belong to another of his projects: turn there with "open_project", and open it again.`);
  if (task.isForOtherDevice) notes.push("On his phone, the owner opens it by a button below your answer, and what he enters there is kept here.");
  if (/\blocalStorage\b/.test(customHtmlBody ?? "")) {
    notes.push("⚠️ What it keeps in localStorage, you can't change later. Let it use daraVorDb.listRecords and .upsertRecord, and open it again.");
  }
  // The model can't see the page, and its first draft often has a slip.
  const errors = customHtmlBody ? (await readOpenApp(opened.url))?.errors : [];
  if (errors?.length) notes.push(`⚠️ Its scripts fail, so mend them and open it again:\n${escapeOutsideText(errors.join("\n"))}`);
  // Compares the two pages by the data they read: if the old one used "price" of a list and the
  // new one "cost", "price" is reported.
  const left = replaced && customHtmlBody ? dataLeftBehind(await openBotDatabase(), place, bot.id, { before: replaced.html, after: customHtmlBody }) : [];
  if (left.length > 0) notes.push(`⚠️ The page before showed ${escapeOutsideText(left.join(", "))}, and this one doesn't. What is only called otherwise now keeps its name in the script, or the owner misses his data.`);
  // The page is open in spite of any warning, so the outcome is given as done.
  return notes.length > 0 ? { outcome: "done", text: [summary, ...notes].join("\n") } : summary;
};

/** An empty one takes the page away. Beside a title, even an empty one, it only comes from a model that fills in every field: a page is to be shown. */
function bodyIn(action: AgentAction): string | undefined {
  const { customHtmlBody: html, customTitle } = action;
  return typeof html !== "string" || (html.trim() === "" && typeof customTitle === "string") ? undefined : unwrapPage(html);
}

/** The page that this one would take the place of. */
async function findReplaced(bot: BotRecord, action: AgentAction, task: TaskFacts, html: string): Promise<OwnPage | null> {
  // Looks in the place where a page of this title is kept, which needn't be the workspace of the
  // task's project, and lets findReplacedPage decide by title and content.
  const database = await openBotDatabase();
  const title = textIn(action, "customTitle") ?? "";
  const workspaceId = findPlaceOfPage(database, workspaceOf(bot.id, task.project?.id ?? "default"), bot.id, title, true);
  return findReplacedPage(database, workspaceId, bot.id, { html, title });
}

/** The page of his that a step would write anew, with what would be gone from it. Empty where there is none. */
export async function findReplacedApp(action: AgentAction, task: TaskFacts): Promise<string[]> {
  const bot = botMeantBy({ ...action, target: "" }, task);
  const html = bodyIn(action);
  if (typeof bot === "string" || html === undefined) return [];
  const before = await findReplaced(bot, action, task, html);
  // The same page written again loses nothing, so there is nothing to tell.
  if (!before || before.html === html) return [];
  // Each old line is looked for anywhere in the new page and without its indentation, so moved or
  // re-indented lines don't count as gone. If "<td>12" becomes "<td>99", just that line is listed.
  const gone = before.html.split("\n").filter((line) => line.trim() && !html.includes(line.trim()));
  return [`his app "${before.title}"${gone.length > 0 ? `, where this stood:\n${gone.join("\n")}` : " had less in it"}`];
}

/** Nothing else can run a script there. */
const runsScripts = /<(?:script|a|area|base|button|embed|form|frame|iframe|link|math|meta|object|svg)\b|on[a-z]+\s*=/i;

/** Whether a page only has something to read: it can neither change what the owner keeps nor ask for anything. */
export function onlyShows({ customHtmlBody: html, stateJson }: AgentAction): boolean {
  // A given state counts as a change even if the page itself has no script.
  return typeof html === "string" && !stateJson && !runsScripts.test(unwrapPage(html));
}
