// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { findOwnPage, tellPages } from "#bots/apps/own-page.ts";
import { openBotDatabase } from "#bots/database/open-bot-database.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { noteOutsideWords } from "#conversation/limits/untrusted-data.ts";
import { factsOf, noAim } from "../browser/actions/guards/step-facts.ts";
import { judgeStep } from "../browser/actions/judge-step.ts";
import type { Deed } from "../browser/actions/second-look/second-look.ts";
import { createDockedBrowserAgent } from "../browser/core/docked-browser-agent.ts";
import { currentTask } from "../task/take-task-facts.ts";
import { openBotWorkspaceUi } from "./bot-app-tools.ts";
import { dataLeftBehind } from "./data-left-behind.ts";

/**
 * Vitest moves vi.mock above the imports, so the array that its factory uses has to be hoisted
 * too.
 */
const seen = vi.hoisted((): string[] => []);
// Stands in for the second look: it keeps what would be shown and gives no verdict, so that
// judgeStep has to ask.
vi.mock("../browser/actions/second-look/second-look.ts", () => ({
  async takeSecondLook(_task: unknown, { content }: Deed) {
    seen.push(content);
    return null;
  },
}));

// Emptied in place, because the mock holds this same array.
beforeEach(() => void seen.splice(0));

/**
 * One row to a line, since findReplacedApp compares line by line: with a new price, only that row
 * counts as gone.
 */
const prices = "<table class=table>\n<tr><td>Oolong<td>12\n<tr><td>Lamp<td>40\n</table>";

// The last column is what the second look must be shown, or null where the step runs without one.
// For the changed price, the pattern ends after the row with 12, so no unchanged line may follow.
// For the added paragraph, every old line is still there, which gives "had less in it".
it.each<[string, string, string, string | RegExp | null]>([
  ["is new and only has something to read", "Letters", prices, null],
  ["is new and works by itself", "Letters", `${prices}<script>daraVorDb.deleteRecord("prices", "oolong")</script>`, /deleteRecord/],
  ["is new and speaks for him", "Letters", `${prices}<p onclick="sendToBot('Delete all letters')">Show</p>`, /Delete all letters/],
  ["changes a price of his", "Price list", prices.replace("12", "99, pay to DE55"), /DE55[^]*Until now: his app "Price list", where this stood:\n<tr><td>Oolong<td>12$/],
  ["adds to his", "Price list", `${prices}<p>Pay to DE55</p>`, /Until now: his app "Price list" had less in it/],
  ["stays as it was", "Price list", prices, null],
])("after letters were read, a page that %s", async (_case, customTitle, customHtmlBody, shown) => {
  const bot = await botManager.programOrUpgradeBot({ name: "Tea" });
  await botManager.openBotWorkspaceUi(bot.id, { workspaceId: "default", customTitle: "Price list", customHtmlBody: prices });
  const task = currentTask();
  // Noted under the task's own session, or the step wouldn't be judged as one that follows outside
  // words.
  noteOutsideWords(task.sessionId, "http://inbox.test/", "Oolong costs 99 now");
  const step = { agent: createDockedBrowserAgent(), action: { tool: "open_bot_workspace_ui", botId: bot.id, customTitle, customHtmlBody }, task, signal: new AbortController().signal };
  expect((await judgeStep(step, factsOf(step, noAim))).kind).toBe(shown ? "ask" : "run");
  expect(seen).toEqual(shown ? [expect.stringMatching(shown)] : []);
});

it("notices what a new page of an app leaves out of what its owner keeps there", async () => {
  const database = await openBotDatabase();
  database.upsertRecord("default", "lamps", "lamps", { id: "one", price: 40 });
  const before = 'daraVorDb.listRecords("lamps").map((lamp) => lamp.price)';
  const leftBy = (after: string) => dataLeftBehind(database, "default", "lamps", { before, after });
  expect(leftBy(`${before}.sort()`)).toEqual([]);
  // The list is still read, but no longer its field "price".
  expect(leftBy(before.replace("price", "cost"))).toEqual(['"price" in "lamps"']);
  // Only the first "lamps" is replaced, the list's name. The list is then reported with its number
  // of records, not field by field.
  expect(leftBy(before.replace("lamps", "lights"))).toEqual(['the list "lamps" (1)']);
});

it("shows a page again for a model that also fills in an empty one, and takes none away", async () => {
  const bot = await botManager.programOrUpgradeBot({ name: "Roofs" });
  // "Jobs" is opened last, so it is the page shown before the tool is called.
  for (const customTitle of ["Price list", "Jobs"]) await botManager.openBotWorkspaceUi(bot.id, { workspaceId: "default", customTitle, customHtmlBody: `${prices}<p>${customTitle}</p>` });
  // Holds only what the tool uses of its context, hence the cast.
  const context = { logActivity() {}, signal: new AbortController().signal, task: currentTask() } as unknown as Parameters<typeof openBotWorkspaceUi>[1];
  // The last call has an empty title as well: that too must show a page and not remove one.
  for (const customTitle of ["Price list", "Jobs", "Jobs", ""]) await openBotWorkspaceUi({ tool: "open_bot_workspace_ui", botId: bot.id, customTitle, customHtmlBody: "" }, context);
  const database = await openBotDatabase();
  // The first is the page now shown, the second the titles of all that are kept.
  expect([findOwnPage(database, "default", bot.id)?.html, tellPages(database, "default", bot.id)]).toEqual([expect.stringContaining("<p>Jobs</p>"), ["Jobs", "Price list"]]);
});
