// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { listSwarmMessages } from "#agent/browser/swarm-bus.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { addressToOpen, sendFromBotWindow } from "./popout-turn.ts";

/**
 * Vitest moves vi.mock above the imports, so the function that its factory uses has to be hoisted
 * as well.
 */
const sendChatMessage = vi.hoisted(() => vi.fn());
vi.mock("#turn/send-chat-message.ts", () => ({ sendChatMessage }));

// An address that brings its own scheme keeps it, and a bare domain gets https, with its port left
// on. More words after the address, as in the last case, make it a task for the model, so the
// answer is null.
it.each([
  ["Can you open otto.de please?", "https://otto.de"],
  ["open tea-shop.dev", "https://tea-shop.dev"],
  ["Go to http://tea.com/orders?new=1", "http://tea.com/orders?new=1"],
  ["navigate to tea.com:8080", "https://tea.com:8080"],
  ["open the settings page", null],
  ["open notes.commons.txt", null],
  ["open tea.com and order some", null],
])("%s", (prompt, address) => {
  expect(addressToOpen(prompt)).toBe(address);
});

it("tells the other bots what the owner wants, without a key that he has sent along", async () => {
  const text = "Use sk-proj-abcdefghijklmnopqrstuvwxyz0123456789 for the till";
  await sendFromBotWindow("Baker", text);
  // The bot's own model gets the text unchanged; just the copy for the other bots is masked.
  expect(sendChatMessage).toHaveBeenCalledWith(text, [], {});
  expect(listSwarmMessages()[0]).toMatchObject({ fromAgent: "Baker", content: "Use ••• for the till" });
});

it("opens an address without a model, and says in plain words why it could not", async () => {
  vi.spyOn(dockedBrowserAgent, "runStep").mockResolvedValue({
    outcome: "failed", text: "❌ Read the page.", reason: "https://tea.com could not be opened: There is no such site.",
  });
  const append = vi.spyOn(chatStore, "appendMessages").mockReturnValue();
  // The mock is shared with the test before, whose call would otherwise count here.
  sendChatMessage.mockClear();
  await sendFromBotWindow("Baker", "open tea.com", [], { sessionId: "chat" });
  // The owner's own message is appended first, so the last call is the bot's answer. It carries
  // the reason of the step and not its text.
  expect(append.mock.lastCall).toEqual(["chat", expect.objectContaining({ error: "https://tea.com could not be opened: There is no such site." })]);
  expect(sendChatMessage).not.toHaveBeenCalled();
});
