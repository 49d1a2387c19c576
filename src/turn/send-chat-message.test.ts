/*
 * Checks with a faked clock which of seven prompts, sent one after the other, get through to a
 * mocked `runChatTurn`.
 */
import { expect, it, vi } from "vitest";
import { runChatTurn } from "./run-chat-turn.ts";
import { sendChatMessage } from "./send-chat-message.ts";

vi.mock("./run-chat-turn.ts", () => ({ runChatTurn: vi.fn() }));

it("sends once for a double click on a button, and all that the owner types", async () => {
  vi.useFakeTimers();
  const composed = { text: "no", pills: [] };
  const send = async (text: string, options = {}, afterMs = 200) => {
    vi.mocked(runChatTurn).mockClear();
    vi.advanceTimersByTime(afterMs);
    await sendChatMessage(text, undefined, options);
    return vi.mocked(runChatTurn).mock.calls.length;
  };
  // Only the second "continue" is held back. Another chat, another text or a full 1000 ms makes a
  // prompt new, and `composed` lets a quick repeat through.
  const sent = [
    await send("continue"), await send("continue"), await send("continue", { sessionId: "other" }), await send("Run the tests"),
    await send("Run the tests", {}, 1000), await send("no", { composed }), await send("no", { composed }),
  ];
  expect(sent).toEqual([1, 0, 1, 1, 1, 1, 1]);
  vi.useRealTimers();
});
