// @vitest-environment happy-dom
import { beforeEach, expect, it } from "vitest";
import { chatsToForget } from "#conversation/saving/deleted-chats.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ChatSession } from "#conversation/session/chat-types.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { newSession } from "#turn/sessions/new-session.ts";
import { removeToast, toasts } from "../../kit/overlays/show-toast.ts";
import { deleteConversation, undoDeletion } from "./delete-conversation.ts";

/**
 * Sorted, as the tests ask which chats are there and not in what order.
 */
const shownIds = () => chatStore.getState().sessions.map(({ id }) => id).sort();
const shownTexts = () => toasts.getState().map(({ text }) => text);

/** As its button does it. */
function pressUndo(): void {
  // The toast goes before its undo runs. The chats survive that only because they are let go in a
  // microtask, by which time undo has taken them.
  const [toast] = toasts.getState();
  if (toast) removeToast(toast.id);
  toast?.undo?.();
}

// Only the chats are set anew. Toasts and the list of deleted chats outlast a test, so one that
// others follow has to bring back or let go what it deleted.
beforeEach(() => chatStore.updateSessions(() => ["a", "b", "c"].map((id) => newSession({ id, title: id, botId: "" }))));

it.each([["the toast's button", pressUndo], ["the key", undoDeletion]])("brings back all that was deleted in a row, by %s", async (_by, undo) => {
  deleteConversation("a");
  deleteConversation("b");
  // One toast stands for both: the second is shown before the first is removed, so "a" isn't let
  // go in between.
  expect([shownIds(), shownTexts()]).toEqual([["c"], ["Deleted 2 conversations"]]);
  undo();
  // Gives the queued microtask its turn; it must find nothing left to let go.
  await Promise.resolve();
  expect([shownIds(), shownTexts(), chatsToForget.getState()]).toEqual([["a", "b", "c"], [], []]);
});

it("lets go for good of what nobody brought back, and begins anew", async () => {
  deleteConversation("a");
  expect(chatsToForget.getState()).toEqual(["a"]);
  // Removed without undo, which means that nobody wants the chats back.
  for (const { id } of toasts.getState()) removeToast(id);
  await Promise.resolve();
  expect(chatsToForget.getState()).toEqual([]);
  deleteConversation("b");
  // The title and not "2 conversations": the count began again when the first toast went.
  expect(shownTexts()).toEqual(["Deleted “b”"]);
  undoDeletion();
  expect(shownIds()).toEqual(["b", "c"]);
});

it("stays with the company of the chat that goes", async () => {
  const [tea, oak] = [await projectHub.upsertProjectFromIdentityLock({ projectName: "Tea" }), await projectHub.upsertProjectFromIdentityLock({ projectName: "Oak" })];
  // The last number is `updatedAt`. "newest" has the latest time but belongs to Oak, so opening
  // "old" shows that the company comes before the age.
  chatStore.updateSessions(() => [["old", tea, 1], ["open", tea, 2], ["newest", oak, 3]].map(([id, project, updatedAt]) =>
    newSession({ id, title: "", botId: "", updatedAt } as ChatSession, project as ProjectRecord)));
  chatStore.setActiveSession("open");
  deleteConversation("open");
  expect(chatStore.getState().activeSessionId).toBe("old");
});
