// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { runAction } from "#agent/browser/actions/run-action.ts";
import type { WritableAgent } from "#agent/browser/core/contract.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { takePlace } from "#agent/task/take-task-facts.ts";
import { updateMissionLedgerForPrompt } from "#conversation/ledger/mission-lifecycle.ts";
import { setTaskAtWork } from "#conversation/limits/task-facts.ts";
import { readMessage } from "#conversation/reading/read-message.ts";
import type { ChatSession } from "#conversation/session/chat-types.ts";
import { setPinnedPrompt } from "#conversation/session/session-prompts.ts";
import { TurnRun } from "../turn-run.ts";
import { followReading } from "./follow-reading.ts";

const agent: WritableAgent = dockedBrowserAgent;
const jobber = "https://secure.getjobber.com/invoices";

it("opens no address before the owner is read, and then none of a site that he leaves out, until he lets it", async () => {
  const text = "we've left Jobber, who owes us money?";
  const session = { id: "left" } as Partial<ChatSession> as ChatSession;
  const run = new TurnRun({ session, text, ownersWords: text, attachments: [], options: {}, place: takePlace(), maySpeak: () => true, page: "" });
  const opened: string[] = [];
  Object.assign(agent, { viewMode: "compact", readPageSnapshot: async () => "", navigateToUrl: async (url: string) => ({ ok: opened.push(url) > 0 }) });
  setTaskAtWork(run.task);
  setPinnedPrompt("left", text);
  updateMissionLedgerForPrompt({ sessionId: "left", userPrompt: text });

  let answer: (reply: string) => void = () => {};
  const reading = readMessage({ chatId: "left", ownersWords: text, atWork: "", asks: "" }, () => new Promise((resolve) => { answer = resolve; }));
  void reading.then((says) => followReading(run, says));
  const open = (url: string) => runAction({ agent, task: run.task, signal: new AbortController().signal, action: { tool: "navigate", url } });
  const answerCard = async (isAllowed: boolean) => {
    await vi.waitFor(() => expect(agent.pendingApproval?.reason).toContain("You wanted secure.getjobber.com left alone."));
    agent.pendingApproval?.resolve(isAllowed);
  };

  const first = open(jobber);
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect([agent.pendingApproval, opened]).toEqual([null, []]);
  answer('{"leavesOut":["Jobber"]}');
  await answerCard(false);
  expect(await first).toMatchObject({ outcome: "denied" });
  expect(await open("https://tea.test/")).toMatchObject({ outcome: "done" });
  expect(opened).toEqual(["https://tea.test/"]);

  const second = open(jobber);
  await answerCard(true);
  expect(await second).toMatchObject({ outcome: "done" });
  // One yes is enough.
  expect(await open("https://secure.getjobber.com/clients")).toMatchObject({ outcome: "done" });
});
