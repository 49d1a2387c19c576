// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { ShellBridge } from "#platform/shell/shell-bridge.ts";
import { chatArchiveFamily } from "../../../host/data/chat-archive.ts";
import { coldArchiveFamily } from "../../../host/data/cold-archive.ts";
import { openDatabase } from "../../../host/data/database.ts";
import type { PageWindow } from "../../../host/operations/operation-family.ts";
import { OwnersWindows } from "../../../host/windows/owners-windows.ts";
import type { ChatMessage, ChatSession } from "../session/chat-types.ts";

/**
 * The content is the id unless `more` says otherwise, so the lines of `show` read as lists of
 * message ids.
 */
const message = (id: string, more: Partial<ChatMessage> = {}): ChatMessage => ({ id, role: "user", content: id, timestamp: 1, ...more });
const chat = (id: string, ...messages: ChatMessage[]): ChatSession => ({
  id, title: id, botId: "b", createdAt: 1, updatedAt: 1, messages, provider: "gemini", model: "m",
});

/** Under load a second isn't enough. */
const eventually = vi.waitFor;

/**
 * `openWindow` hands over the object that is here at that moment. Putting another one here
 * concerns the windows opened later; assigning into the same object changes what the earlier ones
 * were given.
 */
let bridge: ShellBridge | null;
/**
 * `afterEach` runs all of these, also for windows that a test has closed itself, so closing twice
 * must do no harm to the queue below.
 */
let closeWindows: (() => void)[];

/** The host's own archive, over what JSON makes of the arguments. */
function hostBridge(): ShellBridge {
  // Each call has a new, empty database in memory. Assigning another `hostBridge()` into the
  // bridge therefore stands for an archive that was replaced.
  const { database } = openDatabase(":memory:");
  const operations = Object.entries({ ...chatArchiveFamily(database)(), ...coldArchiveFamily(database)() });
  // Arguments and answers both go through JSON, so no window shares an object with the archive,
  // and undefined fields vanish on the way. An operation that gives nothing answers null, because
  // `JSON.parse` would throw on what `JSON.stringify` makes of undefined.
  const overJson = operations.map(([name, run]) => [
    name,
    async (...args: unknown[]) => JSON.parse(JSON.stringify((await (run as (...args: unknown[]) => unknown)(...JSON.parse(JSON.stringify(args)))) ?? null)),
  ]);
  return { isDesktopShell: true, ...Object.fromEntries(overJson) };
}

/** The open windows that ask to be the main one: the first of them is. */
let mainWindowQueue: (() => void)[];

/** The chats in which windows are at work, each until its promise settles. */
const chatLocks = new Map<string, Promise<unknown>>();
/**
 * Works under one name run one after another: each is chained to the promise that the map holds
 * for that name, and then takes its place there.
 */
async function lockChat(name: string, work: () => unknown): Promise<void> {
  const turn = Promise.resolve(chatLocks.get(name)).then(work);
  chatLocks.set(name, turn);
  await turn;
  // If a second work has queued up meanwhile, the map holds that one's turn, and the name must
  // stay for `query` to tell. The last in the chain takes it out.
  if (chatLocks.get(name) === turn) chatLocks.delete(name);
}

/** Every window has modules of its own. */
async function openWindow({ hasOpenedAll = true, isReload = false } = {}) {
  // The imports below make new modules with state of their own, while the page's stores stay
  // common to all windows. It also means that a module which a test imports later is that of the
  // window opened last.
  vi.resetModules();
  // A browser keeps this store for each tab and over a reload. Here all windows share a single
  // one, so a new window has to start by emptying it.
  if (!isReload) sessionStorage.clear();
  let becomeMain = () => {};
  vi.stubGlobal("navigator", {
    locks: {
      // Tells of a chat for as long as its name is in the map, whichever window is at work there.
      query: async () => ({ held: [...chatLocks.keys()].map((name) => ({ name })) }),
      request: async (name: string, start: () => void) => {
        if (name !== "daravor_main_window") return lockChat(name, start);
        becomeMain = start;
        // `push` gives the new length: 1 means that nobody was waiting, and this window becomes
        // the main one at once. The others start when `close` calls the first in the queue.
        if (mainWindowQueue.push(start) === 1) start();
      },
    },
  });
  (await import("#platform/shell/shell-bridge.ts")).setShellBridge(bridge);
  (await import("#platform/windows/other-browsers.ts")).startOtherBrowsers();
  const { chatStore, messagesHere } = await import("../session/chat-store.ts");
  const { loadChats, loadMissedChats } = await import("./load-chats.ts");
  chatStore.beginLoading();
  await loadChats();
  const end = (await import("./chat-saving.ts")).startChatSaving();
  const { openChatOnScreen, openChats } = await import("./open-chats.ts");
  // Without an id, all chats that this window lists are opened.
  const open = (id?: string) => openChats(chatStore.getState().sessions.filter((chat) => !id || chat.id === id));
  // Left out, the chats stay as the list gave them. That is how tests get a window that knows of a
  // chat but doesn't have its messages.
  if (hasOpenedAll) await open();
  const endOpening = hasOpenedAll ? openChatOnScreen() : () => {};
  const close = () => {
    end();
    endOpening();
    // Has to be read before the queue is filtered, since another window stands first afterwards.
    // That one may be started only if this one had the role; otherwise the main window would be
    // started a second time.
    const isMain = mainWindowQueue[0] === becomeMain;
    mainWindowQueue = mainWindowQueue.filter((start) => start !== becomeMain);
    if (isMain) mainWindowQueue[0]?.();
  };
  closeWindows.push(close);
  // Sorted, so that tests don't depend on the order of the list. A chat of which the window has no
  // messages shows as `a: `.
  const show = () =>
    chatStore.getState().sessions.map((chat) => `${chat.title}: ${messagesHere(chat).map(({ content }) => content).join(" ")}`).sort();
  // Imported before another window resets the modules, so that a test can go on using this
  // window's own copies.
  const { chatsToForget } = await import("./deleted-chats.ts");
  const { chatFact } = await import("../session/chat-fact.ts");
  return { ...chatStore, close, show, open, openChats, loadMissedChats, chatsToForget, chatFact, ...(await import("./saved-chats.ts")) };
}

/** Gives the page's store room for so many characters. */
function limitStore(mostCharacters: number): void {
  // Taken before the spy below replaces the getter, as the proxy has to reach the real store.
  const store = localStorage;
  const setItem = (key: string, text: string) => {
    // The text under the same key is about to be replaced and takes no room. The lengths of the
    // keys themselves aren't counted.
    const others = Object.keys(store).filter((other) => other !== key);
    const used = others.reduce((sum, other) => sum + (store.getItem(other)?.length ?? 0), 0);
    // With 2,000 characters allowed and 1,500 under other keys, a text of 500 still fits and one
    // of 501 throws, with the error name that browsers use for a full store.
    if (used + text.length > mostCharacters) throw new DOMException("The quota has been exceeded.", "QuotaExceededError");
    store.setItem(key, text);
  };
  const smallStore = new Proxy(store, { get: (_store, name) => (name === "setItem" ? setItem : Reflect.get(store, name)) });
  vi.spyOn(globalThis, "localStorage", "get").mockReturnValue(smallStore);
}

beforeEach(() => {
  localStorage.clear();
  closeWindows = [];
  mainWindowQueue = [];
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => {
  // Comes before the clock and the mocks are put back, so that whatever a window still does on
  // closing meets the store of its own test.
  for (const close of closeWindows) close();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

// The same tests run twice: with an archive behind the bridge, and with null for it, where the
// page has to keep the chats by itself.
describe.each([["the host's archive", hostBridge], ["the page alone", () => null]])("with %s", (_, makeBridge) => {
  beforeEach(() => void (bridge = makeBridge()));

  it("goes on with its own chat after a reload, and a new window with the one that was opened last", async () => {
    const window = await openWindow();
    window.updateSessions(() => [chat("a", message("m1")), chat("b", message("m2"))]);
    // Each attempt opens one more window, which has nothing of the first one's memory. The test
    // goes on once both chats have been saved.
    await eventually(async () => expect((await openWindow()).show()).toHaveLength(2));
    window.setActiveSession("a");
    // By another window.
    localStorage["vyra_bot_active_session_id"] = "b";
    // The reload leaves the tab's own store as it was, so the choice of a counts there, although b
    // stands in the store that all windows share.
    expect((await openWindow({ isReload: true })).getState().activeSessionId).toBe("a");
    // Set once more, so that the new window finds b whatever the reloaded one has written there.
    localStorage["vyra_bot_active_session_id"] = "b";
    expect((await openWindow()).getState().activeSessionId).toBe("b");
  });

  it("stores nothing of the chats again with a reload that has changed none", async () => {
    const window = await openWindow();
    window.updateSessions(() => [chat("a", message("m1")), chat("b", message("m2"))]);
    await eventually(async () => expect((await openWindow()).show()).toHaveLength(2));
    window.close();
    // What an opening still writes after the last window has closed isn't counted: the listening
    // begins behind it.
    await openWindow();
    const store = localStorage;
    const written: string[] = [];
    const setItem = (key: string, text: string) => {
      written.push(key);
      store.setItem(key, text);
    };
    const heard = new Proxy(store, { get: (_store, name) => (name === "setItem" ? setItem : Reflect.get(store, name)) });
    vi.spyOn(globalThis, "localStorage", "get").mockReturnValue(heard);
    await openWindow({ isReload: true });
    // Other keys may well be written on a reload. What counts is the prefix under which the page's
    // store has the chats.
    expect(written.filter((key) => key.startsWith("daravor_chat_sessions_v1"))).toEqual([]);
  });

  it("finds after a reload what was there, and not what was removed", async () => {
    const before = await openWindow();
    before.updateSessions(() => [chat("a", message("m1")), chat("b", message("m2")), chat("c", message("m3"))]);
    await eventually(async () => expect((await openWindow()).show()).toHaveLength(3));
    const { getColdArchive } = await import("../memory/cold-archive.ts");
    // Gives c an older message outside the chat itself, so that the end of the test can tell
    // whether it goes along when c is removed.
    await getColdArchive().append({ sessionId: "c", messages: [message("m0")], capsules: [] });
    before.appendMessages("a", message("m4"), message("m5", { isStreaming: true, liveStepStatus: "Reading" }));
    before.updateSession("b", (session) => ({ ...session, title: "B" }));
    before.updateSessions((sessions) => sessions.filter(({ id }) => id !== "c"));
    before.setActiveSession("b");
    // Closed right behind the changes, without waiting for a save. The next window must find them
    // nonetheless.
    before.close();
    const after = await openWindow();
    expect(after.show()).toEqual(["B: m2", "a: m1 m4 m5"]);
    expect(after.getState()).toMatchObject({ activeSessionId: "b", sessions: [{ messages: [{}, {}, { id: "m5" }] }, {}] });
    // The window that was writing m5 is gone, so nobody will ever end that reply. The text stays,
    // the mark goes.
    expect(after.getState().sessions[0]?.messages?.[2]).not.toHaveProperty("isStreaming");
    await eventually(async () =>
      expect(await getColdArchive().loadPage({ sessionId: "c", offset: 0, limit: 1 })).toMatchObject({ totalColdCount: 0 }));
  });

  it("brings what one window changes to the others, over their own unsaved work", async () => {
    const one = await openWindow();
    one.updateSessions(() => [chat("a", message("m1")), chat("b", message("m2"))]);
    await eventually(async () => expect((await openWindow()).show()).toHaveLength(2));
    const other = await openWindow();
    // None of these four changes waits for anything, so each window has work of its own under way
    // when the other's arrives.
    one.appendMessages("a", message("from one"));
    other.updateSession("a", (session) => ({ ...session, title: "Renamed" }));
    other.appendMessages("a", message("from other"));
    one.updateSessions((sessions) => sessions.filter(({ id }) => id !== "b"));
    // The ids are sorted because it isn't settled here which of the two appended messages comes
    // first. The test below looks at the order.
    const texts = (window: typeof one) => window.getState().sessions.map(({ title, messages = [] }) => [title, ...messages.map(({ id }) => id).sort()]);
    for (const window of [one, other]) {
      await eventually(() => expect(texts(window)).toEqual([["Renamed", "from one", "from other", "m1"]]));
    }
    expect(texts(await openWindow())).toEqual([["Renamed", "from one", "from other", "m1"]]);
  });
});

it("shows what two windows write at the same moment in the same order", async () => {
  bridge = hostBridge();
  const one = await openWindow();
  one.updateSessions(() => [chat("a", message("m1"))]);
  await eventually(async () => expect((await openWindow()).show()).toHaveLength(1));
  const other = await openWindow();
  for (const round of [1, 2, 3]) {
    one.appendMessages("a", message(`one ${round}`));
    other.appendMessages("a", message(`other ${round}`));
    await eventually(async () => {
      // The archive decides on the order. Which of the two messages comes first may differ from
      // round to round, but both windows have to follow it.
      const [archived] = (await bridge?.chatArchiveLoadSessions?.()) ?? [];
      const order = archived?.messages.map(({ id }) => id);
      // One message from the start and two for each round: 3, then 5, then 7.
      expect(order).toHaveLength(1 + 2 * round);
      for (const window of [one, other]) expect(window.getState().sessions[0]?.messages?.map(({ id }) => id)).toEqual(order);
    });
  }
});

describe("a chat that no window has opened", () => {
  // Asks the archive itself, past all windows. It names messages by id, where `show` names them by
  // content.
  const archived = async () =>
    (await bridge?.chatArchiveLoadSessions?.())?.map(({ title, messages }) => `${String(title)}: ${messages.map(({ id }) => id).join(" ")}`).sort();
  const openList = () => openWindow({ hasOpenedAll: false });

  beforeEach(async () => {
    bridge = hostBridge();
    // Saved without a window, so that those opened below know the chats from the list alone.
    await bridge.chatArchiveSaveSessions?.(JSON.parse(JSON.stringify([chat("a", message("m1"), message("m2")), chat("b", message("m3"))])));
  });

  it("keeps its messages whatever is done with it", async () => {
    const window = await openList();
    // Undefined isn't the same as an empty array: it marks a chat whose messages this window
    // hasn't loaded, and which must not be saved as if it had none.
    expect(window.getState().sessions.map(({ messages }) => messages)).toEqual([undefined, undefined]);
    window.updateSession("a", (session) => ({ ...session, title: "A" }));
    window.appendMessages("a", message("m4"));
    window.patchMessage("a", "m4", { content: "changed" });
    await eventually(async () => expect(await archived()).toEqual(["A: m1 m2 m4", "b: m3"]));
    // Killed here, the window tells nothing more.
    const other = await openList();
    other.appendMessages("a", message("m5"));
    // Of a the window has what it wrote itself and what it has heard from the other one. It can't
    // show m1 and m2 before it opens the chat.
    await eventually(() => expect(window.show()).toEqual(["A: changed m5", "b: "]));
    // The first window opens a alone, which is why b stays empty there and has m3 in the other
    // one.
    await Promise.all([window.open("a"), other.open()]);
    expect(window.show()).toEqual(["A: m1 m2 changed m5", "b: "]);
    expect(other.show()).toEqual(["A: m1 m2 changed m5", "b: m3"]);
    // Leaves time for a save that must not come. Had a window sent its short list of messages as
    // the whole chat, m1 and m2 would be gone from the archive by now.
    await new Promise((resolve) => setTimeout(resolve, 200));
    expect(await archived()).toEqual(["A: m1 m2 m4 m5", "b: m3"]);
  });

  it("comes back from the list's undo with all of them, in each window", async () => {
    const [window, other] = [await openList(), await openList()];
    const { chatsToForget, rememberChat } = other;
    // `rememberChat` gives a function for each chat that brings it back later. The default after
    // `recall` is there for the type, as the list isn't empty.
    const [recall = () => chat("none")] = other.getState().sessions.map(rememberChat);
    chatsToForget.update([recall().id]);
    other.updateSessions((sessions) => sessions.slice(1));
    await eventually(async () => expect((await openList()).getState().sessions).toHaveLength(1));
    other.updateSessions((sessions) => [...sessions, recall()]);
    // The window that brought the chat back had not opened it before, and yet m1 and m2 must be
    // there again.
    await eventually(async () => expect((await openWindow()).show()).toEqual(["a: m1 m2", "b: m3"]));
    await window.open();
    expect(window.show()).toEqual(["a: m1 m2", "b: m3"]);
  });

  it("is neither emptied nor made anew where the archive is replaced by another one", async () => {
    const window = await openList();
    // From here on the window has all of b, but of a no more than what the list tells.
    await window.open("b");
    Object.assign(bridge ?? {}, hostBridge());
    await bridge?.chatArchiveSaveSessions?.(JSON.parse(JSON.stringify([chat("older", message("m0"))])));
    window.updateSession("a", (session) => ({ ...session, title: "A" }));
    window.appendMessages("b", message("m6"));
    // The window can give b whole, with m3 from before. Of a it could send a title without the
    // messages, which would make an empty chat, so a is dropped here and in the window.
    await eventually(async () => expect(await archived()).toEqual(["b: m3 m6", "older: m0"]));
    await eventually(() => expect(window.show()).toEqual(["b: m3 m6", "older: "]));
  });

  it("gives an older copy of the archive back what the window still has", async () => {
    const window = await openList();
    await window.open("b");
    window.appendMessages("b", message("m6"));
    window.updateSessions((sessions) => [...sessions, chat("c", message("m7"))]);
    await eventually(async () => expect(await archived()).toEqual(["a: m1 m2", "b: m3 m6", "c: m7"]));
    Object.assign(bridge ?? {}, hostBridge());
    // The older copy lacks m2 in a, m6 in b and the whole of c.
    await bridge?.chatArchiveSaveSessions?.(JSON.parse(JSON.stringify([chat("a", message("m1")), chat("b", message("m3"))])));
    await window.loadMissedChats();
    // The window had b and c with their messages and gives them back. It never opened a, so
    // nothing can restore m2 there, and m1 must not be lost on top.
    await eventually(async () => expect(await archived()).toEqual(["a: m1", "b: m3 m6", "c: m7"]));
    expect(window.show()).toEqual(["a: ", "b: m3 m6", "c: m7"]);
  });

  it("shows the end of a reply that it has missed while the host was gone", async () => {
    const [window, other] = [await openList(), await openWindow()];
    other.appendMessages("a", message("reply", { content: "Half" }));
    await eventually(() => expect(window.show()).toEqual(["a: Half", "b: "]));
    // Goes to the archive without a word to any window, as if the news had been sent while this
    // one couldn't hear. The message has the id of the half one and replaces it.
    await bridge?.chatArchiveSaveSessions?.([{ id: "a", messages: [{ ...message("reply", { content: "Half, and the rest" }) }] }]);
    await window.loadMissedChats();
    await window.open("a");
    // The archive's longer text has to win over the half that the window had already, and it may
    // not show up as a second message.
    expect(window.show()).toEqual(["a: m1 m2 Half, and the rest", "b: "]);
  });

  it("takes its ledger along where the page's store has those of many others, and gives it back", async () => {
    const ids = Array.from({ length: 152 }, (_, index) => `n${index}`);
    const window = await openList();
    const ledgers = await import("../ledger/mission-ledger.ts");
    // Each constraint gets a time of its own, from 1 for n0 to 152 for n151, so that their ages
    // differ. `spyOn` gives back the spy, which is truthy, so `&&` goes on to the constraint.
    ids.forEach((id, index) => vi.spyOn(Date, "now").mockReturnValueOnce(index + 1) && ledgers.addSessionConstraint(id, `No calls ${index}`));
    const inStore = () => ids.filter((id) => localStorage.getItem(`daravor_mission_ledgers_v1/${id}`));
    window.updateSessions((sessions) => [...sessions, ...ids.map((id) => chat(id, message(`${id}m`)))]);
    // Of 152 ledgers 150 stay in the page's store. The two oldest, n0 and n1, have moved to the
    // archive with their chats.
    await eventually(() => expect(inStore()).toEqual(ids.slice(2)));
    // The list is loaded for all chats at once and leaves the ledgers out. They come when a chat
    // is opened.
    expect(JSON.stringify(await bridge?.chatArchiveListSessions?.())).not.toContain("No calls");
    const later = await openList();
    // Somebody asks for it too early.
    const laterLedgers = await import("../ledger/mission-ledger.ts");
    // The answer is empty before the chat is opened. That must not count as a ledger of its own,
    // or the archived one couldn't come back below.
    expect(laterLedgers.getMissionLedger("n0").hardConstraints).toEqual([]);
    await later.open("n0");
    // The window that has archived it has had its messages all the time.
    for (const { getMissionLedger } of [laterLedgers, ledgers]) {
      expect(getMissionLedger("n0").hardConstraints).toEqual(["No calls 0"]);
    }
    // The archive still got the constraint from earlier. Opening the chat in yet another window
    // must not bring back what was lifted here.
    laterLedgers.liftSessionConstraints("n0", "No calls");
    await (await openList()).open("n0");
    expect((await import("../ledger/mission-ledger.ts")).getMissionLedger("n0").hardConstraints).toEqual([]);
  });

  it("tells the owner's other browser what he has ruled out in it", async () => {
    await openList();
    const { addSessionConstraint, keepLedgerWithChat } = await import("../ledger/mission-ledger.ts");
    addSessionConstraint("a", "No calls");
    keepLedgerWithChat("a");
    await eventually(async () => expect((await bridge?.chatArchiveLoadSessions?.(["a"]))?.[0]).toHaveProperty("missionLedger"));
    // Another browser has nothing of this page's store, so what the next window knows has to come
    // from the archive.
    localStorage.clear();
    await (await openList()).open("a");
    expect((await import("../ledger/mission-ledger.ts")).getMissionLedger("a").hardConstraints).toEqual(["No calls"]);
  });

  it("is there and stays there when what is known of it can't be read", async () => {
    // Both entries lack most fields, and a has no time either.
    Object.assign(bridge ?? {}, { chatArchiveListSessions: async () => [{ id: "a" }, { id: "b", updatedAt: 5 }] });
    const window = await openList();
    // A chat without a time counts as changed at 0 and is listed last, rather than being left out.
    expect(window.getState().sessions.map(({ id, updatedAt }) => [id, updatedAt])).toEqual([["b", 5], ["a", 0]]);
    window.close();
    // Time for a save that must not come: what was filled in for the unreadable facts may not
    // replace what the archive has.
    await new Promise((resolve) => setTimeout(resolve, 200));
    expect(await archived()).toEqual(["a: m1 m2", "b: m3"]);
  });

  // Deletes a chat in such a way that it can still come back: the recall is taken while the chat
  // is listed, the id goes into `chatsToForget`, and then the chat leaves the list. Ends once the
  // archive has marked it with `deletedAt`, and leaves it to the test whether to restore it or to
  // give it up.
  const deleteFrom = async (window: Awaited<ReturnType<typeof openList>>, id: string) => {
    const chats = window.getState().sessions.filter((session) => session.id === id);
    const recalls = chats.map(window.rememberChat);
    window.chatsToForget.update((ids) => [...ids, id]);
    window.updateSessions((sessions) => sessions.filter((session) => session.id !== id));
    // The window may know the chat from the list alone. Opening it now, though it is off the list,
    // lets the recall have the messages too. Nobody waits for that here.
    void window.openChats(chats);
    await eventually(async () => expect((await bridge?.chatArchiveListSessions?.())?.find((listed) => listed.id === id)).toHaveProperty("deletedAt"));
    return {
      restore: () => window.updateSessions((sessions) => [...sessions, ...recalls.map((recall) => recall())]),
      // Taking the id out again ends the time in which the chat can return, and then it is removed
      // for good unless it is back already.
      forget: () => window.chatsToForget.update((ids) => ids.filter((other) => other !== id)),
    };
  };

  it("comes back also after another window has opened and closed, or removed it for good", async () => {
    const [window, other] = [await openList(), await openList()];
    const deletion = await deleteFrom(window, "a");
    (await openList()).close();
    await new Promise((resolve) => setTimeout(resolve, 200));
    // The archive still has a with all its messages, merely marked as deleted. A window that comes
    // and goes in between must not clear it away.
    expect(await archived()).toEqual(["a: m1 m2", "b: m3"]);
    (await deleteFrom(other, "a")).forget();
    await eventually(async () => expect(await archived()).toEqual(["b: m3"]));
    // Lets the news of the final removal reach the first window, whose recall must still work
    // after that.
    await new Promise((resolve) => setTimeout(resolve, 100));
    deletion.restore();
    await eventually(async () => expect(await archived()).toEqual(["a: m1 m2", "b: m3"]));
  });

  it("takes along what belongs to it once nobody can bring it back, in each window", async () => {
    const [window, other] = [await openList(), await openList()];
    const { addSessionConstraint } = await import("../ledger/mission-ledger.ts");
    const facts = [window.chatFact(""), other.chatFact("")];
    for (const id of ["a", "b"]) {
      addSessionConstraint(id, "No calls");
      for (const fact of facts) fact.set(id, "known");
    }
    // Three texts: the facts known in the first window, those in the second, and the ledgers in
    // the page's store. "ab" says that both chats still have theirs.
    const kept = () => [
      ...facts.map((fact) => [...fact.getState().keys()].join("")),
      ["a", "b"].filter((id) => localStorage.getItem(`daravor_mission_ledgers_v1/${id}`)).join(""),
    ];
    const undone = await deleteFrom(window, "a");
    expect(kept()).toEqual(["ab", "ab", "ab"]);
    undone.restore();
    // The chat is back on the list by now, so giving up its deletion must not take its facts away.
    undone.forget();
    await new Promise((resolve) => setTimeout(resolve, 100));
    expect(kept()).toEqual(["ab", "ab", "ab"]);
    (await deleteFrom(window, "a")).forget();
    // The other window took no part in the deletion and still has to drop what it knew of a.
    await eventually(() => expect(kept()).toEqual(["b", "b", "b"]));

    // An archive that has lost the other one may get it back.
    Object.assign(bridge ?? {}, hostBridge());
    await other.loadMissedChats();
    // The new archive is empty, so b leaves the list as well. Nobody has deleted it, though, and
    // that is why its facts stay.
    expect(other.show()).toEqual([]);
    expect(kept()).toEqual(["b", "b", "b"]);
  });

  it("stays when it is written in where it was still on the list", async () => {
    const [window, other] = [await openList(), await openList()];
    const deletion = await deleteFrom(window, "a");
    const later = await openList();
    other.appendMessages("a", message("m8"));
    // Writing in it brings the chat back in the window that deleted it and in the one that opened
    // after the deletion.
    for (const { getState } of [window, later]) await eventually(() => expect(getState().sessions.map(({ id }) => id).sort()).toEqual(["a", "b"]));
    // Comes too late: the chat has been written in since, and neither this nor the closing of the
    // window may remove it.
    deletion.forget();
    window.close();
    await new Promise((resolve) => setTimeout(resolve, 200));
    expect(await archived()).toEqual(["a: m1 m2 m8", "b: m3"]);
  });

  it("takes what a window could not save before it crashed", async () => {
    const save = bridge?.chatArchiveSaveSessions;
    // The promise never settles, so the window doesn't learn whether m7 was saved, and the archive
    // indeed never gets it.
    Object.assign(bridge ?? {}, { chatArchiveSaveSessions: () => new Promise(() => {}) });
    const crashed = await openList();
    crashed.appendMessages("a", message("m7"));
    crashed.close();
    Object.assign(bridge ?? {}, { chatArchiveSaveSessions: save });
    // The next window finds m7 among what the crashed one left behind in the page, and sends it to
    // the archive.
    await openList();
    await eventually(async () => expect(await archived()).toEqual(["a: m1 m2 m7", "b: m3"]));
  });
});

it("shows the chat on screen before the list of all, and keeps what is done in it until that comes", async () => {
  const host = hostBridge();
  await host.chatArchiveSaveSessions?.([chat("a", message("m1"), message("m2")), chat("b", message("m3"))] as never);
  localStorage["vyra_bot_active_session_id"] = "a";
  let answer = () => {};
  const asked = new Promise<void>((resolve) => (answer = resolve));
  // Holds back just the list until `answer` is called. A single chat can be loaded meanwhile.
  bridge = { ...host, chatArchiveListSessions: async () => asked.then(() => host.chatArchiveListSessions?.() ?? []) };
  // Not awaited, since the opening can't end before the list has come.
  const opening = openWindow();
  // `openWindow` resets the modules before it first waits for anything, so this import gets the
  // store of the window that is just opening.
  const { chatStore, messagesIn } = await import("../session/chat-store.ts");
  await eventually(() => expect(messagesIn("a")).toHaveLength(2));
  // Takes m1 away and adds m4 while the list is still under way. When it comes, it must neither
  // bring m1 back nor drop m4.
  chatStore.updateMessages("a", (messages) => [...messages.slice(1), message("m4")]);
  answer();
  expect((await opening).show()).toEqual(["a: m2 m4", "b: m3"]);
  expect(chatStore.getState()).toMatchObject({ activeSessionId: "a", isLoading: false });
  await eventually(async () => expect((await openWindow()).show()).toEqual(["a: m2 m4", "b: m3"]));
});

it("shows a reply as being written for as long as another window is at it", async () => {
  bridge = hostBridge();
  const one = await openWindow();
  // Imported before a second window opens, so it is the first one that holds the chat until
  // `leaveChat` is called.
  const leaveChat = (await import("../session/chats-at-work.ts")).holdChat("a");
  const replies = (window: typeof one) => window.getState().sessions.flatMap(({ messages = [] }) => messages);
  one.updateSessions(() => [chat("a", message("crashed before", { isStreaming: true }), message("reply", { isStreaming: true }))]);
  // Both messages are marked as streaming in a chat that is held. Just the last one is taken for
  // being written; the one before it counts as broken off.
  await eventually(async () => expect(replies(await openWindow())).toMatchObject([{ isStopped: true }, { isStreaming: true }]));
  const other = await openWindow();
  // It has put a card there meanwhile, and not saved that yet.
  bridge.chatArchiveSaveSessions = () => new Promise(() => {});
  other.patchMessage("a", "reply", { architectReviews: [] });
  leaveChat();
  // The other window has an unsaved change in this very message. It still has to notice that
  // nobody is at work there any more.
  await eventually(() => expect(replies(other)).toMatchObject([{ isStopped: true }, { isStopped: true }]));
});

describe("beside another browser", () => {
  let windows: OwnersWindows;
  let other: ReturnType<OwnersWindows["family"]>;
  let closeOther: () => void;
  const tellOther = vi.fn<PageWindow["sendEvent"]>();
  const listeners: { event: string; listener: (detail: unknown) => void }[] = [];
  const pageWindow = { id: "", sendPicture: () => true, onClosed: () => () => {} };

  /** Events come before the answer to what caused them. */
  const tellHere = (event: string, detail: unknown) =>
    queueMicrotask(() => listeners.filter((entry) => entry.event === event).forEach(({ listener }) => listener(detail)));
  // Until this runs again after a `startHost`, the page goes on calling the operations of the old
  // host. Tests use that gap for a browser that isn't back yet.
  const connectHere = () => Object.assign(bridge ?? {}, windows.family({ ...pageWindow, sendEvent: tellHere }));
  /** It knows none of the windows that were there before. */
  const startHost = () => {
    windows = new OwnersWindows();
    // Keeps what the host wants to have called when the other browser goes, so that a test can
    // close it with `closeOther()`.
    other = windows.family({ ...pageWindow, sendEvent: tellOther, onClosed: (listener) => ((closeOther = listener), () => {}) });
  };
  const workElsewhere = (...chatsAtWork: string[]) => other.windowDescribe({ browserId: "other", chatsAtWork });
  /** Gives back what tells of it. */
  const saveElsewhere = async (...messages: ChatMessage[]) => {
    // Saves at once but leaves the telling to the caller, so that a test can let something happen
    // between the two.
    const changes = JSON.parse(JSON.stringify([chat("a", ...messages)]));
    await bridge?.chatArchiveSaveSessions?.(changes);
    return () => other.windowBroadcast({ browserId: "other", channel: "daravor_chats", message: { from: "other", changes } });
  };
  const reply = message("reply", { role: "assistant", isStreaming: true });

  beforeEach(() => {
    // The array outlives a test, and listeners from the one before would hear this one's events as
    // well.
    listeners.length = 0;
    const listenTo = (event: string) => (listener: (detail: unknown) => void) => (listeners.push({ event, listener }), () => {});
    const events = ["onWindowUnknown", "onBroadcastElsewhere", "onChatsAtWorkElsewhere"];
    // Each of the three becomes a function of the bridge that takes a listener and notes it under
    // its event, where `tellHere` looks for it.
    bridge = { ...hostBridge(), ...Object.fromEntries(events.map((event) => [event, listenTo(event)])) };
    startHost();
    connectHere();
  });

  // The cases put the same events in different orders: this window opens, the other browser says
  // that it is at work, it saves, and it tells of that. What is shown at the end must not depend
  // on the order.
  it.each([
    ["opens before the first save", async () => {
      const here = await openWindow();
      await workElsewhere("a");
      await (await saveElsewhere(reply))();
      return here;
    }],
    ["opens after it", async () => {
      await workElsewhere("a");
      await saveElsewhere(reply);
      return openWindow();
    }],
    ["opens before a restarted host knows who is at work", async () => {
      const tell = await saveElsewhere(reply);
      const here = await openWindow();
      await workElsewhere("a");
      await tell();
      return here;
    }],
    ["comes back to a restarted host only after the save", async () => {
      const here = await openWindow();
      // The page isn't connected to the new host yet, so it hears neither of the work nor of the
      // save. After `connectHere` it has to catch up by itself.
      startHost();
      await workElsewhere("a");
      await (await saveElsewhere(reply))();
      connectHere();
      return here;
    }],
  ])("shows a reply of that as being written until it ends, when this one %s", async (_, open) => {
    const here = await open();
    const shown = () => here.getState().sessions[0]?.messages?.[0];
    await eventually(() => expect(shown()).toMatchObject({ isStreaming: true }));
    expect(here.getState().activeSessionId).toBe("a");
    // More than a second passes without news. Silence alone must not end a reply while the other
    // browser is still there.
    await new Promise((resolve) => setTimeout(resolve, 1_100));
    expect(shown()).toMatchObject({ isStreaming: true });
    await (await saveElsewhere({ ...reply, content: "Half" }))();
    closeOther();
    await eventually(() => expect(shown()).toMatchObject({ content: "Half", isStopped: true }));
  });

  it("tells that again what it writes, once both are back with a restarted host", async () => {
    const here = await openWindow();
    here.updateSessions(() => [chat("a", reply)]);
    (await import("../session/chats-at-work.ts")).holdChat("a");
    await eventually(async () => expect((await bridge?.chatArchiveLoadSessions?.())?.[0]?.messages).toHaveLength(1));
    startHost();
    await workElsewhere();
    // Forgets what was told before the restart, so that the count below covers the reconnection
    // alone.
    tellOther.mockClear();
    connectHere();
    await eventually(() => expect(tellOther).toHaveBeenCalledTimes(2));
    // The chat at work is told first, then the reply that is still being written there, although
    // the archive has that already. The other browser may have missed both while the host was
    // away.
    expect(tellOther.mock.calls).toEqual([
      ["onChatsAtWorkElsewhere", ["a"]],
      ["onBroadcastElsewhere", { channel: "daravor_chats", message: expect.objectContaining({ changes: [{ id: "a", messages: [reply] }] }) }],
    ]);
  });
});

it("gives back a chat that was off the list with what another window wrote into it meanwhile", async () => {
  bridge = hostBridge();
  const one = await openWindow();
  const { chatsToForget, rememberChat } = one;
  one.updateSessions(() => [chat("a", message("m1"))]);
  await eventually(async () => expect((await openWindow()).show()).toHaveLength(1));
  const other = await openWindow();
  one.appendMessages("a", message("m2"));
  const recalls = one.getState().sessions.map(rememberChat);
  chatsToForget.update(["a"]);
  one.updateSessions(() => []);
  // The other window may not have heard of the deletion yet and goes on writing in the chat.
  other.appendMessages("a", message("m3"));
  // A recall isn't a copy from the moment of deletion: called later, it also has m3, which came
  // after the chat had left this window's list.
  await eventually(() => expect(recalls.map((recall) => recall().messages?.map(({ id }) => id))).toEqual([["m1", "m3", "m2"]]));
});

// In the second case 86,400,000 ms put the last change a day after the deletion, so comparing the
// two times would take the chat for one that was written in since.
it.each([["a deleted chat", 1], ["one that was written in before the clock was set back", Date.now() + 86_400_000]])("%s doesn't show after a crash, unless a window brings it back", async (_, updatedAt) => {
  bridge = hostBridge();
  const one = await openWindow();
  const { chatsToForget, rememberChat } = one;
  one.updateSessions(() => [{ ...chat("a", message("m1")), updatedAt }, chat("b", message("m2"))]);
  await eventually(async () => expect((await openWindow()).show()).toHaveLength(2));
  const [recall = () => chat("none")] = one.getState().sessions.map(rememberChat);
  chatsToForget.update([recall().id]);
  one.updateSessions((sessions) => sessions.slice(1));
  await eventually(async () => expect((await openWindow()).show()).toEqual(["b: m2"]));
  const afterCrash = await openWindow();
  one.updateSessions((sessions) => [...sessions, recall()]);
  await eventually(async () => {
    // Part of each attempt, because the chat comes back to this window at some later moment and
    // can't be opened before that.
    await afterCrash.open();
    expect(afterCrash.show()).toEqual(["a: m1", "b: m2"]);
  });
  expect((await openWindow()).show()).toEqual(["a: m1", "b: m2"]);

  one.updateSessions((sessions) => sessions.filter(({ id }) => id !== "a"));
  // A window that had the chat keeps it with the mark, so that writing in it, as in the next step,
  // can bring it back for all.
  await eventually(() => expect(afterCrash.getState().sessions.find(({ id }) => id === "a")).toHaveProperty("deletedAt"));
  afterCrash.appendMessages("a", message("m3"));
  await eventually(async () => expect((await openWindow()).show()).toEqual(["a: m1 m3", "b: m2"]));
});

it("saves text that streams in every few seconds, and all else at once", async () => {
  bridge = hostBridge();
  // Set before the window opens, so that its saves go through the spy from the first one on.
  const save = vi.spyOn(bridge, "chatArchiveSaveSessions");
  vi.useFakeTimers();
  const { updateSessions, appendMessages, patchMessage } = await openWindow();
  updateSessions(() => [chat("a", message("m1"))]);
  appendMessages("a", message("reply", { isStreaming: true }));
  await vi.advanceTimersByTimeAsync(300);
  // The new chat and the message that was appended right behind it go out together.
  expect(save).toHaveBeenCalledTimes(1);
  // 300 patches, one every 20 ms over six seconds.
  for (let time = 0; time < 6000; time += 20) {
    patchMessage("a", "reply", { content: `${time}` });
    await vi.advanceTimersByTimeAsync(20);
  }
  // The first save is counted here too, so the 300 patches have led to one or two more.
  expect(save.mock.calls.length).toBeOneOf([2, 3]);
  // The changed message goes alone: m1 and the fields of the chat are as the archive has them.
  expect(save.mock.lastCall?.[0]).toEqual([{ id: "a", messages: [expect.objectContaining({ id: "reply" })] }]);
  const calls = save.mock.calls.length;
  // With the end of the stream the wait is over, and the whole text is saved within 300 ms.
  patchMessage("a", "reply", { content: "Done", isStreaming: undefined });
  await vi.advanceTimersByTimeAsync(300);
  expect(save).toHaveBeenCalledTimes(calls + 1);
});

it("loses nothing to an archive that fails to load or to save", async () => {
  bridge = hostBridge();
  const first = await openWindow();
  first.updateSessions(() => [chat("a", message("m1")), chat("b", message("m2"))]);
  first.close();

  const { chatArchiveListSessions, chatArchiveSaveSessions } = bridge;
  const broken = () => Promise.reject(new Error("The disk is full."));
  const save = vi.fn(broken);
  bridge = { ...bridge, chatArchiveListSessions: broken, chatArchiveSaveSessions: save };
  const early = await openWindow();
  early.updateSessions(() => [chat("new", message("typed early"))]);
  early.close();
  // As long as the window couldn't learn what the archive has, it doesn't write there. What was
  // typed waits in the page for a later window.
  expect(save).not.toHaveBeenCalled();

  // Loading works again while saving still fails, so the next window has to join the archive's
  // chats with what is waiting.
  bridge = { ...bridge, chatArchiveListSessions };
  const unlucky = await openWindow();
  await eventually(() => expect(unlucky.show()).toEqual(["a: m1", "b: m2", "new: typed early"]));
  unlucky.appendMessages("a", message("m3"));
  // A removal that can't be saved has to wait as well, or b would be back in the next window.
  unlucky.updateSessions((sessions) => sessions.filter(({ id }) => id !== "b"));
  unlucky.close();
  await eventually(() => expect(save).toHaveBeenCalled());

  bridge = { ...bridge, chatArchiveSaveSessions };
  const lucky = await openWindow();
  await eventually(() => expect(lucky.show()).toEqual(["a: m1 m3", "new: typed early"]));
  lucky.close();
  // Takes away all that the page had kept. What the last window shows can then come from the
  // archive alone.
  localStorage.clear();
  await eventually(async () => expect((await openWindow()).show()).toEqual(["a: m1 m3", "new: typed early"]));
});

it("lets the browser ask before a window closes that can't save what was said", async () => {
  bridge = hostBridge();
  const save = vi.spyOn(bridge, "chatArchiveSaveSessions").mockRejectedValue(new Error("The disk is full."));
  const { updateSessions, updateSession } = await openWindow();
  // `dispatchEvent` gives false when a listener has prevented the default, which is how a page has
  // the browser ask before it closes.
  const asks = () => !dispatchEvent(new Event("beforeunload", { cancelable: true }));
  expect(asks()).toBe(false);
  updateSessions(() => [chat("a", message("m1"))]);
  await eventually(() => expect(asks()).toBe(true));
  save.mockRestore();
  // A further change leads to another save, and that one has to take along the message that failed
  // before.
  updateSession("a", (session) => ({ ...session, title: "There is room again" }));
  await eventually(() => expect(asks()).toBe(false));

  bridge = null;
  limitStore(2_000);
  const alone = await openWindow();
  // 5,000 characters for a store that has room for 2,000, and no archive beside it.
  alone.updateSessions(() => [chat("b", message("m1", { content: "word ".repeat(1_000) }))]);
  expect(asks()).toBe(true);
});

it("keeps finished replies when a crash brings the page's old store back", async () => {
  bridge = hostBridge();
  const save = vi.spyOn(bridge, "chatArchiveSaveSessions");
  const window = await openWindow();
  const oldStores: Record<string, string>[] = [];
  // The first save fails after the page's store has been copied: it then holds both chats as
  // unsaved, with the half reply. All later saves go through to the archive.
  save.mockImplementationOnce(async () => {
    oldStores.push({ ...localStorage });
    throw new Error("The host restarts.");
  });
  window.updateSessions(() => [chat("a", message("m1"), message("reply", { content: "Half" })), chat("b", message("m2"))]);
  await eventually(() => expect(oldStores).toHaveLength(1));
  window.patchMessage("a", "reply", { content: "Half, and the rest" });
  window.updateSessions((sessions) => sessions.filter(({ id }) => id !== "b"));
  // Waits until the page has nothing unsaved left, so that the archive has the finished reply and
  // the removal of b.
  await vi.waitFor(() => expect(Object.keys(localStorage).join()).not.toContain("unsaved"));
  window.close();
  // Done twice, since the recovery from the first crash must not leave anything behind that gives
  // way to the old store the next time.
  for (let crash = 1; crash <= 2; crash += 1) {
    localStorage.clear();
    Object.assign(localStorage, oldStores[0]);
    const after = await openWindow();
    await eventually(() => expect(Object.keys(localStorage).join()).not.toContain("unsaved"));
    // What comes back as unsaved is older than what the archive has. It may neither shorten the
    // reply nor bring b back.
    expect(after.show()).toEqual(["a: m1 Half, and the rest"]);
    after.close();
  }
}, 40_000);

it("sends a chat whole that the archive has lost or another browser deleted, unless nothing was said in it since", async () => {
  bridge = hostBridge();
  const window = await openWindow();
  window.updateSessions(() => [chat("a", message("m1")), chat("b", message("m2")), chat("c", message("m3"))]);
  await eventually(async () => expect((await openWindow()).show()).toHaveLength(3));
  // Removed in the archive itself, so the window doesn't know of it when it makes its next
  // changes.
  await bridge.chatArchiveSaveSessions?.([{ id: "a", isRemoved: true }, { id: "b", isRemoved: true }]);
  window.appendMessages("a", message("m4"));
  window.updateSession("b", (session) => ({ ...session, title: "B" }));
  // Something new was said in a, so it is sent whole, with m1 from before. In b just the title
  // changed, and that isn't enough to undo a deletion.
  await eventually(() => expect(window.show()).toEqual(["a: m1 m4", "c: m3"]));
  await eventually(async () => expect((await openWindow()).show()).toEqual(["a: m1 m4", "c: m3"]));

  Object.assign(bridge, hostBridge());
  window.appendMessages("a", message("m5"));
  // The new archive had nothing at all. With the message for a the window also gives it c, which
  // nobody has touched.
  await eventually(async () => expect((await openWindow()).show()).toEqual(["a: m1 m4 m5", "c: m3"]));
});

it("keeps what an archive doesn't answer to, and the files that only the archive has room for", async () => {
  // `others` has all operations but the saving one, so that the bridges below differ in how they
  // save and still work on the same database.
  const { chatArchiveSaveSessions, ...others } = (bridge = hostBridge());
  // The photo below has 300,000 characters and doesn't fit in here. It can outlast its window in
  // the archive alone.
  limitStore(250_000);
  const first = await openWindow();
  first.updateSessions(() => [chat("a", message("m1"))]);
  first.close();
  // The save arrives, but the window never hears of it and has to take m2 for unsaved.
  bridge = { ...others, chatArchiveSaveSessions: (changes) => new Promise(() => void chatArchiveSaveSessions?.(changes)) };
  const photo = { id: "p", name: "p", mimeType: "image/png", kind: "image" as const, sizeBytes: 1, dataUrl: "x".repeat(300_000) };
  const unanswered = await openWindow();
  unanswered.appendMessages("a", message("m2", { attachments: [photo] }));
  unanswered.close();
  // Here the save doesn't arrive either, so m3 is nowhere but in the page.
  bridge = { ...others, chatArchiveSaveSessions: () => new Promise(() => {}) };
  const unheard = await openWindow();
  unheard.appendMessages("a", message("m3", { isStreaming: true }));
  unheard.close();

  bridge = { ...others, chatArchiveSaveSessions };
  const after = await openWindow();
  // m2 must be there once and with its photo, even if the page kept it without. The window that
  // streamed m3 is closed, so that one counts as stopped.
  const all = [message("m1"), message("m2", { attachments: [photo] }), message("m3", { isStopped: true })];
  await eventually(() => expect(after.getState().sessions[0]?.messages).toEqual(all));
});

it("opens the chat that was on screen, also where the archive never got it", async () => {
  const { chatArchiveSaveSessions, ...others } = (bridge = hostBridge());
  const first = await openWindow();
  first.updateSessions(() => [chat("old", message("m1"))]);
  first.close();
  // The new chat doesn't reach the archive. The next window has to find it in the page before it
  // can put it on screen.
  bridge = { ...others, chatArchiveSaveSessions: () => new Promise(() => {}) };
  const unheard = await openWindow();
  unheard.updateSessions((sessions) => [chat("new", message("m2")), ...sessions]);
  unheard.setActiveSession("new");
  unheard.close();

  bridge = { ...others, chatArchiveSaveSessions };
  const after = await openWindow();
  await eventually(() => expect(after.getState().activeSessionId).toBe("new"));
});

it("puts right what windows undo of each other's work in the page's store", async () => {
  bridge = null;
  // Opened first, so it is the main window for the whole test.
  const main = await openWindow();
  main.updateSessions(() => [chat("a", message("m1"))]);
  await eventually(async () => expect((await openWindow()).show()).toHaveLength(1));
  const other = await openWindow();
  const key = "daravor_chat_sessions_v1/a";
  // The state before the next message. Written back below, it undoes what the main window has
  // stored.
  const oldText = localStorage.getItem(key) ?? "";
  main.appendMessages("a", message("from main"));
  await eventually(() => expect(localStorage.getItem(key)).toContain("from main"));
  // Browsers pass stored texts on to other windows with a delay: the other one still has this.
  localStorage.setItem(key, oldText);
  other.appendMessages("a", message("from other"));
  // Both messages have to be in the stored text in the end. Their order is left open.
  await eventually(() => expect(localStorage.getItem(key)).toMatch(/from main.*from other|from other.*from main/));
});

it("gives no id twice, also when two windows write in the same millisecond", async () => {
  // The clock stands still, so all four ids are made at the same time.
  vi.useFakeTimers();
  const ids: string[] = [];
  for (let window = 0; window < 2; window++) {
    // The second window has a module of its own that knows nothing of the ids given by the first.
    vi.resetModules();
    const { newMessageId } = await import("../session/message-id.ts");
    ids.push(newMessageId("u"), newMessageId("u"));
  }
  expect(new Set(ids).size).toBe(4);
});

it("makes room in a full page store by archiving the oldest chats, and keeps the end of a chat until then", async () => {
  bridge = null;
  limitStore(60_000);
  const { updateSessions, getState } = await openWindow();
  // 30 messages of 800 characters make 24,000 for a chat and 72,000 for the three, which is more
  // than the 60,000 that fit.
  const longChat = (id: string, updatedAt: number) => ({
    ...chat(id, ...Array.from({ length: 30 }, (_, index) => message(`${id}${index}`, { content: "word ".repeat(160) }))), updatedAt,
  });
  updateSessions(() => [longChat("new", 3), longChat("old", 1), longChat("middle", 2)]);
  // The chat changed last stays whole, and the two older ones keep 12 messages each: 24,000 and
  // twice 9,600 characters are 43,200, which fits.
  await eventually(() => expect(getState().sessions.map(({ messages }) => messages?.length)).toEqual([30, 12, 12]));
  await eventually(async () => {
    const lengths = (await openWindow()).getState().sessions.map(({ messages }) => messages?.length);
    // A new window finds the same lengths, so the shortening was stored and isn't just what the
    // first window shows.
    expect(lengths).toEqual([30, 12, 12]);
  });
});
