// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { ChatSession } from "#conversation/session/chat-types.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { createProjectHub } from "./project-hub.ts";

/**
 * A date with a time but no offset is read as local time, so "21T23:59" lies in the last minute of
 * that day wherever the tests run.
 */
const at = (time: string) => new Date(`2026-12-${time}`).getTime();
const said = (id: string, content: string, time: string) => ({ id, role: "user" as const, content, timestamp: at(time) });
const session = (id: string, title: string, messages: ChatSession["messages"], projectId?: string): ChatSession =>
  ({ id, title, projectId, messages, botId: "", createdAt: 0, updatedAt: 0, provider: "", model: "" });
/**
 * The first chat belongs to p1 and has a tag and a line break inside its text. The second has no
 * project, and its message "d" can be found for "tea" by the chat's title alone.
 */
const sessions = [
  session("1", "Shop", [said("a", "<vyra_speak mode=\"x\">Buy</vyra_speak>  green\ntea", "20T08:00"), said("b", "Thanks", "21T23:59")], "p1"),
  session("2", "Tea party", [said("c", `${"x".repeat(100)} TEA ${"y".repeat(200)}`, "22T00:00"), said("d", "When?", "23T10:00")]),
];

// A project that nobody knows, "p2", shuts out the chat of p1 but not the one without a project,
// while "none" shuts out nothing. "whenever" is no date and sets no limit. "téas" stands nowhere
// as written, so the ranking finds "c" and "a"; it doesn't look at titles, which is why "d" is
// missing.
it.each([
  [{ query: " Tea " }, ["d", "c", "a"]],
  [{ query: "tea", projectId: "p2" }, ["d", "c"]],
  [{ query: "tea", projectId: "none" }, ["d", "c", "a"]],
  [{ dateFrom: "2026-12-21", dateTo: "2026-12-21" }, ["b"]],
  [{ dateFrom: "1.12.2026", dateTo: "20.12.2026" }, ["a"]],
  [{ query: "tea", dateTo: "whenever" }, ["d", "c", "a"]],
  [{ query: "téas" }, ["c", "a"]],
])("%o finds %j", async (request, ids) => {
  const { chatMatches } = await createProjectHub().searchHistory({ sessions, ...request });
  expect(chatMatches.map(({ messageId }) => messageId)).toEqual(ids);
});

it("knows days by their everyday names", async () => {
  const daysAgo = (days: number) => ({ ...said(`${days}`, "Tea", "01T00:00"), timestamp: new Date().setDate(new Date().getDate() - days) });
  const request = { sessions: [session("7", "Days", [2, 1, 0].map(daysAgo))], dateFrom: "yesterday", dateTo: "yesterday" };
  expect((await createProjectHub().searchHistory(request)).chatMatches.map(({ messageId }) => messageId)).toEqual(["1"]);
});

it("shows what stands around a hit", async () => {
  const { chatMatches } = await createProjectHub().searchHistory({ sessions, query: "tea" });
  // "TEA" stands at 101 to 104. The cut from 65 before it to 115 after it covers 36 to 219: 64 x
  // and a space in front, a space and 114 y behind.
  expect(chatMatches.map(({ snippet }) => snippet)).toEqual(["When?", `...${"x".repeat(64)} TEA ${"y".repeat(114)}...`, "Buy green tea"]);
});

it("finds by its words what nobody remembers to the letter, in chats and plans", async () => {
  const note = "Our tax adviser Frau Seidel is away until 11 January, her stand-in is Herr Okoro, 0431 555 333";
  const chat = session("3", "Notes", [said("e", note, "24T08:00"), said("f", "What does the tax office want?", "24T09:00"), said("g", "Buy milk", "24T10:00")]);
  const hub = createProjectHub();
  // The 600 characters of filler push the sentence far from the plan's beginning, so the excerpt
  // has to be cut around the place that was found.
  await hub.createNewProject({ name: "Office", masterPlanContent: `# Office\n\n${"x ".repeat(300)}\n\nSend the papers to Herr Okoro, as Frau Seidel is away.` });
  const { chatMatches, projectMatches } = await hub.searchHistory({ sessions: [chat], query: "Seidel stand-in adviser" });
  expect(chatMatches.map(({ messageId }) => messageId)).toEqual(["e"]);
  expect(chatMatches[0]?.snippet).toContain("Herr Okoro");
  expect(projectMatches).toMatchObject([{ file: "MASTER_PLAN.md", excerpt: expect.stringContaining("Herr Okoro") }]);
});

it("finds what was said for a project in chats that don't name it", async () => {
  const hub = createProjectHub();
  const made = await hub.createNewProject({ name: "tea-shop" });
  const projectId = made.ok ? made.project.id : "";
  const chats = [session("5", "New prices", [said("h", "Oolong is $10.40 now", "24T08:00")], projectId), session("6", "Oak", [said("i", "The table is sold", "24T09:00")])];
  const found = async (query: string, named?: string) => (await hub.searchHistory({ sessions: chats, query, projectId: named })).chatMatches.map(({ messageId }) => messageId);
  // The whole name stands for the project and brings its chat, although no message there says it.
  // A part of the name, "tea", doesn't.
  expect([await found("Tea Shop"), await found("tea"), await found("$10.40", "Tea Shop")]).toEqual([["h"], [], ["h"]]);
});

it("finds what an open chat has given to its archive, and each message once", async () => {
  // The archive answers with both messages whatever it is asked, and the open chat holds "new" as
  // well, so a copy that isn't dropped would show up twice.
  const found = [said("old", "The roofer is Okoro", "10T08:00"), said("new", "Call the roofer", "11T08:00")].map((message) => ({ chatId: "4", message }));
  setShellBridge({ chatArchiveFindMessages: async () => found } as Partial<ShellBridge> as ShellBridge);
  const { chatMatches } = await createProjectHub().searchHistory({ sessions: [session("4", "Roof", [said("new", "Call the roofer", "11T08:00")])], query: "roofer" });
  setShellBridge(null);
  expect(chatMatches.map(({ messageId }) => messageId)).toEqual(["new", "old"]);
});
