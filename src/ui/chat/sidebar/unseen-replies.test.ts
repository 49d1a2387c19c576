// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { chatStore } from "#conversation/session/chat-store.ts";
import { followUnseenReplies, unseenReplies } from "./unseen-replies.ts";

it("marks a chat that was answered in the background until it is opened", () => {
  chatStore.setActiveSession("a");
  const stop = followUnseenReplies();
  const turn = (sessionId: string, act = () => {}) => {
    chatStore.setBusy(sessionId);
    act();
    chatStore.setBusy(null);
    return [...unseenReplies.getState()];
  };
  expect(turn("a")).toEqual([]);
  expect(turn("a", () => chatStore.setActiveSession("b"))).toEqual(["a"]);
  expect(turn("c")).toEqual(["a", "c"]);
  chatStore.setActiveSession("a");
  expect([...unseenReplies.getState()]).toEqual(["c"]);
  stop();
});
