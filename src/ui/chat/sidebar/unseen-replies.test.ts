// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { chatStore } from "#conversation/session/chat-store.ts";
import { waitForDevice } from "#turn/relay/remote-work.ts";
import { newSession } from "#turn/sessions/new-session.ts";
import { followUnseenReplies, unseenReplies } from "./unseen-replies.ts";

it("marks a chat that was answered in the background until it is opened, or deleted", () => {
  chatStore.updateSessions(() => ["a", "b", "c"].map((id) => newSession({ id, title: id, botId: "" })));
  chatStore.setActiveSession("a");
  const stop = followUnseenReplies();
  // Plays one whole turn: busy, whatever happens in the middle of it, then idle. Going back to
  // null is what lets the chat count as ended; the result is a copy of the marks at that moment.
  const turn = (sessionId: string, act = () => {}) => {
    chatStore.setBusy(sessionId);
    act();
    chatStore.setBusy(null);
    return [...unseenReplies.getState()];
  };
  const remove = (sessionId: string) => chatStore.updateSessions((sessions) => sessions.filter(({ id }) => id !== sessionId));
  expect(turn("a")).toEqual([]);
  // The owner moves to b while a is still at work, so a ends out of sight. One line earlier a was
  // on screen and got no mark.
  expect(turn("a", () => chatStore.setActiveSession("b"))).toEqual(["a"]);
  expect(turn("c")).toEqual(["a", "c"]);
  chatStore.setActiveSession("a");
  expect([...unseenReplies.getState()]).toEqual(["c"]);
  remove("c");
  expect([...unseenReplies.getState()]).toEqual([]);
  // The chat is gone before its turn ends, so there is nothing left to mark.
  expect(turn("b", () => remove("b"))).toEqual([]);

  // On a phone, the next message in another chat doesn't end what its computer is still at.
  chatStore.updateSessions((sessions) => [...sessions, newSession({ id: "d", title: "d", botId: "" })]);
  const { end: endWait } = waitForDevice("d");
  chatStore.setBusy("d");
  expect(turn("a")).toEqual([]);
  // Marks are only made when chatStore notifies, so the turn in a that follows is what lets the
  // end of d be noticed.
  endWait();
  expect(turn("a")).toEqual(["d"]);
  stop();
});
