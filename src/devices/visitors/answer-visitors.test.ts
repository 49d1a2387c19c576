// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from "vitest";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { WebsiteQuestion } from "#common/operations/website-chat-operations.ts";
import { askReviewer } from "#models/clients/ask-reviewer.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { answerVisitors } from "./answer-visitors.ts";
import { websiteChat } from "./website-chat.ts";

// Replaces the model's client by an automatic mock, so each test has to say what it answers.
vi.mock("#models/clients/ask-reviewer.ts");
afterEach(() => setShellBridge(null));

/** What the visitors of these websites get to read, by their questions' ids. */
function askFor(questions: readonly WebsiteQuestion[]) {
  // Does nothing until `answerVisitors` hands its listener to the bridge below.
  let ask: (question: WebsiteQuestion) => void = () => {};
  const replies = new Map<string, string | null>();
  setShellBridge({
    websiteChatServe: async () => {}, websiteChatAnswer: async ({ id, reply }) => void replies.set(id, reply), onWebsiteQuestion: (listener) => ((ask = listener), () => {}),
  } as Partial<ShellBridge> as ShellBridge);
  // Comes after the bridge is set, because `answerVisitors` reads it once, at its start.
  const stop = answerVisitors();
  for (const question of questions) ask(question);
  return { replies, stop };
}

it("tells the visitors of each website only of the company that it belongs to", async () => {
  // Gives back the line of facts from the prompt, so each reply shows which website's facts the
  // model was given.
  vi.mocked(askReviewer).mockImplementation(async ({ system }) => ({ ok: true, text: /Open .*/.exec(system)?.[0] ?? "" }) as Awaited<ReturnType<typeof askReviewer>>);
  const botId = botManager.getState().bots[0]?.id ?? "";
  websiteChat.update(() => ({ isOn: true, botId, facts: "Open at 9", others: [{ id: "website_2", botId, facts: "Open at 11" }] }));
  // In turn: the first website by its bot, a further one by its id, an unknown name and an empty
  // one, which both fall to the first, and a removed website, known by its prefix, which gets
  // null.
  const sites = [botId, "website_2", "gone", "", "website_3"];
  const { replies, stop } = askFor(sites.map((named) => ({ id: `to ${named}`, botId: named, message: "When?" })));
  // A null reply is stored too, so all five questions count.
  await vi.waitFor(() => expect(replies.size).toBe(5));
  expect(sites.map((named) => replies.get(`to ${named}`))).toEqual(["Open at 9", "Open at 11", "Open at 9", "Open at 9", null]);
  expect(vi.mocked(askReviewer).mock.calls[0]?.[0].system, "who asks whether it is open today").toMatch(/There it is \w+day, \d{4}-\d\d-\d\d \d\d:\d\d\./);
  stop();
});

it("gives visitors plain text, with the addresses that links have", async () => {
  const text = "**Book** [here](https://tea.test/book), or write to [tea@tea.test](mailto:tea@tea.test) or [call](tel:+43123).\n* Open at 9";
  vi.mocked(askReviewer).mockImplementation(async () => ({ ok: true, text }) as Awaited<ReturnType<typeof askReviewer>>);
  // The empty name leads to the first website, which is on since the test before.
  const { replies, stop } = askFor([{ id: "links", botId: "", message: "How?" }]);
  await vi.waitFor(() => expect(replies.get("links")).toBe("Book here: https://tea.test/book, or write to tea@tea.test or call: +43123.\n- Open at 9"));
  stop();
});
