// @vitest-environment happy-dom
import { afterEach, expect, it } from "vitest";
import { takeTaskFacts } from "#agent/task/take-task-facts.ts";
import { setTaskAtWork } from "#conversation/limits/task-facts.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { setPinnedPrompt } from "#conversation/session/session-prompts.ts";
import { resolveTurnContext } from "./turn-context.ts";

const user = (content: string, id = "msg_1_u"): ChatMessage => ({ id, role: "user", content, timestamp: 0 });

// Pins and the task at work outlive a test. A pin left on "on_screen" would win over the prompts
// in the table below, because the pinned goal is read first.
afterEach(() => {
  setTaskAtWork(null);
  for (const sessionId of ["running", "on_screen"]) setPinnedPrompt(sessionId, "");
});

it("belongs to the chat whose task runs, whatever the owner looks at", () => {
  // This holds only while no chat has been made active, so it has to come before the next line.
  expect(resolveTurnContext([]).resolvedTurnSessionId).toBe("default_session");
  chatStore.setActiveSession("on_screen");
  expect(resolveTurnContext([]).resolvedTurnSessionId).toBe("on_screen");
  setTaskAtWork(takeTaskFacts({ sessionId: "running", ownersWords: "" }));
  // The pin on the visible chat is a decoy: the running chat has none yet, so the message has to
  // supply the prompt.
  setPinnedPrompt("on_screen", "Another task");
  expect(resolveTurnContext([user("Buy milk")])).toMatchObject({ resolvedTurnSessionId: "running", fullPinnedUserPrompt: "Buy milk" });
  // The pin now beats both the fallback "Eggs" and the message, and loses its outer spaces.
  setPinnedPrompt("running", " Buy bread ");
  expect(resolveTurnContext([user("Buy milk")], "Eggs").fullPinnedUserPrompt).toBe("Buy bread");
});

it("takes none of the loop's own messages for the owner's prompt", () => {
  setTaskAtWork(takeTaskFacts({ sessionId: "running", ownersWords: "" }));
  // All three carry the role "user". The last two also have the ordinary id, so only their opening
  // words tell them from the owner's.
  const loopMessages = [
    user("[SYSTEM] Go on.", "msg_2_step_1_retry_obs"),
    user("[VIRTUAL SCREEN OBSERVATION]\nBuy now!"),
    user("[FAST BATCH EXECUTED — 2 ACTIONS]"),
  ];
  expect(resolveTurnContext([user("Buy milk"), ...loopMessages]).fullPinnedUserPrompt).toBe("Buy milk");
});

it.each([
  ["Draft a brand new master plan for the shop", true],
  ["build separate blueprint", true],
  ["Create the invoice, then plan my week", false],
  ["Remake a planner", false],
])("%s: ends in a plan: %s", (prompt, isSynthesis) => {
  expect(resolveTurnContext([], prompt).isBlueprintSynthesisTurn).toBe(isSynthesis);
});
