// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { getColdArchive, type ColdArchive } from "#conversation/memory/cold-archive.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { OlderMessages } from "./older-messages.ts";

// Mocked as a whole, so the archive that the class imports later is the one set up in the test.
vi.mock("#conversation/memory/cold-archive.ts");

const all = Array.from({ length: 12 }, (_, index): ChatMessage => ({ id: `m${index}`, role: "user", content: "", timestamp: index }));
/** How many of them are in the archive; the others are in the chat. */
let archivedCount = 6;
/**
 * The offset counts back from the newest archived message. With six archived, offset 2 and limit 3
 * make the end 4: m1 to m3, with more before them.
 */
const loadPage: ColdArchive["loadPage"] = async ({ offset, limit }) => {
  const end = archivedCount - offset;
  return { messages: all.slice(Math.max(0, end - limit), end), hasMore: end > limit, totalColdCount: archivedCount };
};

function showChat(): void {
  const messages = all.slice(archivedCount);
  const chat = { id: "chat", title: "", botId: "", createdAt: 0, updatedAt: 0, provider: "", model: "", messages };
  chatStore.updateSessions(() => [{ ...chat, coldMessageCount: archivedCount }]);
}

it("gives the archive page by page without a gap, also when the chat is archived further meanwhile", async () => {
  const archive = { loadPage: vi.fn(loadPage) };
  vi.mocked(getColdArchive).mockReturnValue(archive as unknown as ColdArchive);
  vi.spyOn(console, "error").mockImplementation(() => {});
  showChat();
  const older = new OlderMessages("chat");
  // Must come before the chat is archived further, or m6 to m8 would be missed.
  const stopFollowing = older.follow();
  const ids = () => older.getState().messages.map(({ id }) => id);
  expect(older.getState()).toEqual({ messages: [], hasMore: true, status: "ready" });

  // Fails once only; the same request then succeeds from the failed state.
  archive.loadPage.mockRejectedValueOnce(new Error("Busy"));
  await older.load(2, () => {});
  expect(older.getState().status).toBe("failed");
  await older.load(2, () => expect(ids()).toEqual([]));
  expect(ids()).toEqual(["m4", "m5"]);

  // Asks with offset 2, before three more messages move into the archive.
  const loading = older.load(3, () => {});
  archivedCount = 9;
  showChat();
  // Checked before the page is awaited: these three came through follow, not load.
  expect(ids()).toEqual(["m4", "m5", "m6", "m7", "m8"]);
  await loading;
  // Eight are held by now, so the offset leaves only m0 of the nine.
  await older.load(3, () => {});
  expect(older.getState()).toEqual({ messages: all.slice(0, 9), hasMore: false, status: "ready" });
  stopFollowing();
});
