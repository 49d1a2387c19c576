// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, it } from "vitest";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ChatSession } from "#conversation/session/chat-types.ts";
import { RoutedChat } from "./RoutedChat.tsx";

// Lets act run without a warning from React.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

// Goes through the button's life in one render: shown while the target chat exists, followed by a
// click, then gone with the chat.
it("leads from a receipt to the chat that has the message, for as long as that is there", async () => {
  const chat = (id: string): ChatSession => ({ id, title: "", botId: "", createdAt: 0, updatedAt: 0, messages: [], provider: "", model: "" });
  chatStore.updateSessions(() => [chat("here"), chat("tea")]);
  chatStore.setActiveSession("here");
  const root = createRoot(document.body);
  // The receipt itself is in neither chat; the component needs only the id and name it carries.
  const receipt = { id: "r", role: "assistant" as const, content: "", timestamp: 0, routedToSessionId: "tea", routedToCompanyName: "Tea Shop" };
  await act(async () => root.render(<RoutedChat message={receipt} />));
  // Looked up afresh each time, since the last check expects null.
  const button = () => document.querySelector("button");
  expect(button()?.textContent).toBe("Open Tea Shop's chat");
  await act(async () => button()?.click());
  expect(chatStore.getState().activeSessionId).toBe("tea");
  // Only the store changes here, without a new render call, so this proves that the component
  // listens to it.
  await act(async () => chatStore.updateSessions(() => [chat("here")]));
  expect(button()).toBeNull();
  await act(async () => root.unmount());
});
