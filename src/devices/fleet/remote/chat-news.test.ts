import { expect, it } from "vitest";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { tellChatNews } from "./chat-news.ts";
import { chatOfDevice } from "./chat-names.ts";

it("tells a phone what is new in its chats since it has asked last, as its owner sees it", async () => {
  const id = chatOfDevice("phone", "tea");
  const said = (messageId: string, more: Partial<ChatMessage> = {}): ChatMessage => ({ id: messageId, role: "assistant", content: messageId, timestamp: 1, ...more });
  const prompt = said("a", { role: "user", content: "Which tea?\n[A page that he had open]", ownersWords: "Which tea?" });
  chatStore.updateSessions(() => [{ id, title: "", botId: "", createdAt: 1, updatedAt: 1, provider: "", model: "", messages: [prompt, said("hidden_system_u"), said("b", { isStreaming: true })] }]);
  const ask = async (stamp: string) => (await tellChatNews("phone", { chats: [{ id: "tea", stamp }, { id: "gone", stamp: "" }] }))[0];

  const first = await ask("");
  expect(first).toMatchObject({ id: "tea", order: ["a", "b"], messages: [{ content: "Which tea?" }, { id: "b", isStreaming: true }] });
  expect(await ask(first?.stamp ?? "")).toBeUndefined();
  chatStore.patchMessage(id, "b", { isStreaming: undefined, asksToSignIn: "password" });
  const next = await ask(first?.stamp ?? "");
  expect(next?.messages).toEqual([expect.objectContaining({ id: "b", asksToSignIn: "password" })]);
  chatStore.updateMessages(id, (messages) => messages.slice(0, 1));
  expect(await ask(next?.stamp ?? "")).toMatchObject({ order: ["a"], messages: [] });
  expect(await tellChatNews("other", { chats: [{ id: "tea", stamp: "" }] })).toEqual([]);
});
