// @vitest-environment happy-dom
import { act } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { chatStore, messagesIn } from "#conversation/session/chat-store.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { sendChatMessage } from "#turn/send-chat-message.ts";
import { ReplyError } from "./ReplyError.tsx";

vi.mock("#turn/send-chat-message.ts", () => ({ sendChatMessage: vi.fn() }));
// React expects this flag where act is used, and warns without it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

let root: Root;
// Each test renders into a div of its own; void keeps the hook from returning the root.
beforeEach(() => void (root = createRoot(document.body.appendChild(document.createElement("div")))));
// The empty div stays in the body, but its buttons go, which matters because buttons() searches
// the whole document.
afterEach(() => act(async () => root.unmount()));

const photo = { id: "p", name: "a.png", mimeType: "image/png", kind: "image", sizeBytes: 1 } as const;
const prompt: ChatMessage = { id: "msg_1_u", role: "user", content: "What is this?", timestamp: 0, attachments: [photo], displayLabel: "What is this?", hasTyped: true };
/**
 * Queried anew at each call, so it sees the latest render. The retry button comes last, after a
 * possible "Choose model".
 */
const buttons = () => [...document.querySelectorAll("button")];

/** A chat that ends with this reply, on screen. */
async function show(reply: Partial<ChatMessage>): Promise<void> {
  // The case's fields come last and override these.
  const failed: ChatMessage = { id: "msg_2_a", role: "assistant", content: "", timestamp: 0, error: "Claude: Overloaded", ...reply };
  const chat = { id: "chat", title: "", botId: "", createdAt: 0, updatedAt: 0, messages: [prompt, failed], provider: "", model: "" };
  chatStore.updateSessions(() => [chat]);
  await act(async () => root.render(<ReplyError message={failed} />));
}

it.each<[string, Partial<ChatMessage>, unknown[]]>([
  ["sends the prompt with its files once more", {}, ["What is this?", [photo], { ownersWords: "What is this?", hasTyped: true, hiddenSystemTrigger: false, compactDisplayLabel: "What is this?" }]],
  ["goes on with a reply of which a part came", { content: "A ca" }, ["continue"]],
  ["does nothing twice in the browser", { executedActions: ['click "Pay"'] }, ["continue"]],
])("%s, until the chat has gone on", async (_case, reply, sent) => {
  await show(reply);
  // The third case has no text, yet its browser action alone is enough to make the button continue
  // instead of sending the prompt again.
  await act(async () => buttons().at(-1)?.click());
  expect(sendChatMessage).toHaveBeenLastCalledWith(...sent);
  // What is sent again doesn't stand there twice.
  expect(messagesIn("chat")).toHaveLength(sent[0] === "continue" ? 2 : 0);
  // The failed reply is no longer the last message of a chat, so the retry goes. An overload isn't
  // about the model either, which leaves no button.
  await act(async () => chatStore.appendMessages("chat", { ...prompt, id: "msg_3_u" }));
  expect(buttons()).toEqual([]);
});

// The second round puts both messages back and clicks within the same second. The retry then
// returns before it removes anything, so two remain.
it("keeps a prompt that fails again before the next click, which is taken for the same one", async () => {
  for (let failures = 0; failures < 2; failures += 1) {
    await show({});
    await act(async () => buttons().at(-1)?.click());
  }
  expect(messagesIn("chat")).toHaveLength(2);
});
