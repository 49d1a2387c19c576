// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { botIdPattern } from "#common/net/bot-files.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { bridgePlan, enqueueFeatureIntoMasterPlanBacklog } from "#projects/coder/bridge-plan-state.ts";
import { createBotManager } from "./bot-manager.ts";
import type { BotManager } from "./bot-manager-types.ts";
import type { BotRecord } from "./bot-records.ts";
import { botsToForget, forgetLeftBots } from "./forget-bots.ts";
import { botStoreKey } from "./bot-store.ts";

/**
 * The window that most tests work in, opened anew for each. Windows that a test opens beside it
 * share its page, and so its localStorage, its address and the one `chatStore`; only the managers'
 * own states are apart.
 */
let manager: BotManager;
/**
 * What `start` gave back for each window of the test. The last hook empties the list while it
 * calls them, so that no manager of an earlier test still listens when the next one passes a
 * change on.
 */
const ends: (() => void)[] = [];

/** Each stands for one window of the program. */
function openWindow({ isReload = false } = {}): BotManager {
  // A browser gives each tab a sessionStorage of its own and keeps it through a reload. Here all
  // windows share one, so a fresh window has to empty it first, while a reload finds what was left
  // there.
  if (!isReload) sessionStorage.clear();
  const opened = createBotManager();
  ends.push(opened.start());
  return opened;
}
/**
 * A browser tells only the other documents of a change in localStorage, not the one that made it.
 * As all windows here live in one document, the event is sent by hand, and it reaches the writer
 * too. It carries no new value, so a listener has to read the store itself. Until a test calls
 * this, its windows have not heard of each other's changes.
 */
const passOnChanges = (key = botStoreKey) => dispatchEvent(new StorageEvent("storage", { key }));
const botOf = (of: BotManager, id: string) => of.getState().bots.find((bot) => bot.id === id);
const cofounder = "vyra_cofounder";

// The store is emptied before the window opens, because `start` brings back what it finds there.
// `chatStore` is not reset here: a test that makes it busy or gives it sessions has to undo that
// itself.
beforeEach(() => {
  localStorage.clear();
  manager = openWindow();
});
afterEach(() => {
  vi.restoreAllMocks();
  setShellBridge(null);
  // The tests for popouts change the address, which decides what kind of window opens. Left as it
  // was, it would turn the main window of the next test into a popout.
  history.replaceState(null, "", "/");
  for (const end of ends.splice(0)) end();
});

describe("selection", () => {
  // Each selection that turns a bot on adds 2 to its affinity: 57 after the first, 59 after the
  // forced second. The click after that is not forced and meets the active bot, so no bot is
  // active any more.
  it("turns off with the second click, unless forced, and brings the bot closer", async () => {
    expect(manager.getActiveBot()?.id).toBe("vyra_studio_ide");
    const applyPersonality = vi.fn();
    await manager.selectBot(cofounder, applyPersonality);
    expect(applyPersonality).toHaveBeenCalledExactlyOnceWith("witty_cofounder");
    expect(manager.getActiveBot()).toMatchObject({ id: cofounder, affinityScore: 57 });
    await manager.selectBot(cofounder, undefined, true);
    expect(manager.getActiveBot()?.affinityScore).toBe(59);
    await manager.selectBot(cofounder);
    expect(manager.getActiveBot()).toBeUndefined();
    // From 59, 25 more selections of 2 points each would make 109, so the 100 below shows the
    // upper limit.
    for (let count = 0; count < 25; count++) await manager.selectBot(cofounder, undefined, true);
    expect(manager.getActiveBot()?.affinityScore).toBe(100);
  });

  it("passes over an unknown bot without a word", async () => {
    const listener = vi.fn();
    manager.subscribe(listener);
    await manager.selectBot("nobody");
    // The 0 for localStorage also shows that opening a window writes nothing there. Tests that
    // need a stored text therefore have to change something first.
    expect([listener.mock.calls.length, localStorage.length]).toEqual([0, 0]);
  });
});

it("shows a phone the bots of its computer by the names that they have there", async () => {
  const told = { icon: "🍵", category: "business", shortDescription: "Sells tea" };
  await manager.takeBotsOfComputer([{ id: "own", name: "Tea Clerk", ...told }, { id: cofounder, name: "Ann", ...told }]);
  expect(manager.getState().bots[0]).toMatchObject({ id: "own", name: "Tea Clerk" });
  await manager.selectBot("own", undefined, true);
  expect(manager.getActiveBot()?.name).toBe("Tea Clerk");
  // Kept to be compared by identity: when the computer tells the same again, the very same array
  // has to stay, so that nothing which watches the state takes it for a change.
  const [before] = [manager.getState().bots];
  await manager.takeBotsOfComputer([{ id: "own", name: "Tea Clerk", ...told }, { id: cofounder, name: "Ann", ...told }]);
  expect(manager.getState().bots).toBe(before);
  // It was deleted there.
  await manager.takeBotsOfComputer([{ id: cofounder, name: "Ann", ...told }]);
  // Only the bot that had come from the computer goes when the list no longer names it. The bots
  // that the phone has anyway stay, though the list leaves most of them out.
  expect(manager.getState().bots).toEqual(before?.filter(({ id }) => id !== "own"));
});

describe("windows", () => {
  it("show the task of the chat that they have on screen, until one of them clears it", async () => {
    chatStore.setActiveSession("kitchen");
    const task = await manager.startOrRefineActiveTask("Bake the bread");
    const shownIn = (...windows: BotManager[]) => windows.map((window) => window.getState().activeTaskArtifact?.title);
    const other = openWindow();
    expect(shownIn(manager, other)).toEqual(["Bake the bread", "Bake the bread"]);
    // Both windows follow the one `chatStore`, so the change of chat reaches them without a
    // storage event. The garden has no task yet, hence undefined in both.
    chatStore.setActiveSession("garden");
    expect(shownIn(manager, other)).toEqual([undefined, undefined]);
    // An earlier version has kept it there.
    localStorage["daravor_active_task_v1"] = JSON.stringify({ ...task, title: "Dig the garden", sessionId: "garden" });
    expect(shownIn(openWindow())).toEqual(["Dig the garden"]);
    chatStore.setActiveSession("kitchen");
    await manager.clearActiveTask();
    // Each chat's task lies under a key of its own, ending in the chat's id, so the event has to
    // name that key and not the one of the bots. The third window, opened afresh, shows that the
    // task is gone from the store as well.
    passOnChanges("daravor_active_tasks_v1/kitchen");
    await vi.waitFor(() => expect(shownIn(manager, other, openWindow())).toEqual([undefined, undefined, undefined]));
  });

  // Baker, Gardener and the chat's id are stored one after another with no event between them.
  // Each window thus writes without having heard of the other's bot, and a plain overwrite with
  // its own list would lose one. The names are sorted because the order of the two is left open.
  it("never erase each other's bots, and keep their own active one", async () => {
    const other = openWindow();
    const baker = await manager.programOrUpgradeBot({ name: "Baker" });
    await other.programOrUpgradeBot({ name: "Gardener" });
    await manager.setBotConversationId(cofounder, "chat_1");
    passOnChanges();
    for (const window of [manager, other, openWindow()]) {
      expect(window.getState().bots.slice(0, 2).map(({ name }) => name).toSorted()).toEqual(["Baker", "Gardener"]);
      expect(botOf(window, cofounder)?.conversationId).toBe("chat_1");
    }
    expect(other.getActiveBot()?.name).toBe("Gardener");
    // A new one begins with the chat that was opened last, and so with its bot, whatever others have stored since.
    expect(openWindow().getActiveBot()?.name).toBe("Gardener");
    // The choice that counts for new windows is the last one made, not the last write: `manager`
    // stores a chat's id after this, with Gardener no longer chosen anywhere, and that must not
    // bring its own active bot forward.
    await other.selectBot(cofounder, undefined, true);
    await manager.setBotConversationId(cofounder, "chat_2");
    // The reload has to come first, since opening the fresh window empties sessionStorage.
    for (const isReload of [true, false]) expect(openWindow({ isReload }).getActiveBot()?.id).toBe(cofounder);
    await manager.selectBot(baker.id, undefined, true);
    expect(openWindow().getActiveBot()?.name).toBe("Baker");
  });

  // Both changes begin before either window hears of the other, and they touch different fields of
  // one bot. Whoever stores last must therefore merge field by field; putting its whole record in
  // place would drop the note or the chat's id.
  it("keep what two of them change of one bot before they hear of each other", async () => {
    const other = openWindow();
    await Promise.all([manager.updateBotStateMarkdown(cofounder, "A note"), other.setBotConversationId(cofounder, "chat_1")]);
    passOnChanges();
    for (const window of [manager, other, openWindow()]) expect(botOf(window, cofounder)).toMatchObject({ conversationId: "chat_1", stateMarkdown: expect.stringContaining("A note") });
  });

  it("put back what another one has written over unheard", async () => {
    // Makes sure that there is a stored text to go back to, as a window that has changed nothing
    // has stored nothing.
    await manager.selectBot(cofounder);
    const oldText = localStorage.getItem(botStoreKey) ?? "";
    await manager.programOrUpgradeBot({ name: "Baker" });
    // Plays a window that stores its old list without knowing Baker. That a bot is absent from the
    // store must not count as its deletion, so the manager that still has it writes it back. The
    // fresh window below reads the store and so proves that Baker is there again, not just in that
    // manager's state.
    localStorage.setItem(botStoreKey, oldText);
    passOnChanges();
    expect(openWindow().getState().bots[0]?.name).toBe("Baker");
  });

  it("of a single bot judge that bot's rights, whichever the main window has chosen", async () => {
    const baker = await manager.programOrUpgradeBot({ name: "Baker" });
    await manager.selectBot(cofounder);
    // The id in the address binds the window to this bot. It has to stand there before the window
    // opens.
    history.replaceState(null, "", `/?popout=${baker.id}`);
    const popout = openWindow();
    expect(popout.canBotExecuteSystemOrBrowserTools()).toMatchObject({ allowed: false, botName: "Baker" });
    await popout.updateBotStateMarkdown("active", "The oven is slow");
    // Making a bot would otherwise make it the active one, and taking the active bot off the rail
    // would hand over to another. Neither may move a window that belongs to a single bot, which is
    // why both are tried before the check.
    await popout.programOrUpgradeBot({ name: "Gardener" });
    await popout.undockBotFromSidebar(baker.id);
    expect(popout.getActiveBot()?.id).toBe(baker.id);
    // Without this the next window would be a popout too, and would say nothing of what the studio
    // opens with.
    history.replaceState(null, "", "/");
    expect(openWindow().getActiveBot()?.id).toBe(cofounder);
  });

  // The popout opens while the cofounder is active, and Baker becomes active only afterwards. When
  // the popout then stores a note, it must not store its older idea of the active bot with it, or
  // the studio would open with the cofounder.
  it("of a panel leave it to the studio which bot it opens with", async () => {
    await manager.selectBot(cofounder);
    history.replaceState(null, "", "/?popout=command-center");
    const popout = openWindow();
    await manager.programOrUpgradeBot({ name: "Baker" });
    await popout.updateBotStateMarkdown(cofounder, "Busy");
    history.replaceState(null, "", "/");
    expect(openWindow().getActiveBot()?.name).toBe("Baker");
  });
});

describe("storage", () => {
  // `_rigVersion` is not a picture but lies among them, so whatever goes through the frames has to
  // let it pass.
  const frames = { neutral: "neutral.png", happy: "happy.png", _rigVersion: "v7" };
  const faced: BotRecord = {
    id: "bot_face", name: "Face", icon: "🙂", badge: "", category: "custom", shortDescription: "", systemPrompt: "",
    customFeatures: [], trustedUrls: [], customFrames: frames, customAvatarUrl: "portrait.png", updatedAt: 1,
  };

  it("gives up expressions where the page has no room, while the shell keeps them", async () => {
    vi.spyOn(console, "error").mockImplementation(() => {});
    const botMarketSave = vi.fn(async (_store: object) => {});
    // A shell with a memory: it loads what was saved last, and null as long as nothing was. The
    // window opened at the end of the test gets its bots from here.
    setShellBridge({ botMarketSave, botMarketLoad: async () => botMarketSave.mock.calls.at(-1)?.[0] ?? null } as Partial<ShellBridge> as ShellBridge);
    await manager.selectBot(cofounder);
    const store = JSON.parse(localStorage.getItem(botStoreKey) ?? "") as { bots: BotRecord[] };
    // `BotProgram` has no field for frames, so the bot with a face comes in as if another window
    // had stored it.
    localStorage.setItem(botStoreKey, JSON.stringify({ ...store, bots: [faced, ...store.bots] }));
    passOnChanges();

    const setItem = localStorage.setItem.bind(localStorage);
    // Refuses every text that still names the happy picture, as a full store would. A save
    // succeeds only once the expressions have been left out. The real `setItem` was bound
    // beforehand, as it has to be called on its own storage.
    const small = (key: string, text: string) => {
      if (text.includes("happy.png")) throw new DOMException("Full", "QuotaExceededError");
      setItem(key, text);
    };
    // Only `setItem` is exchanged. The other methods are bound to the real storage, because they
    // would not work with the proxy as their `this`.
    vi.spyOn(globalThis, "localStorage", "get").mockReturnValue(
      new Proxy(localStorage, { get: (target, name) => (name === "setItem" ? small : Reflect.get(target, name).bind?.(target) ?? Reflect.get(target, name)) }),
    );
    await manager.setBotConversationId(faced.id, "chat_1");
    const inPage = JSON.parse(localStorage.getItem(botStoreKey) ?? "") as { bots: BotRecord[] };
    // The bot itself and its new chat are stored in spite of the full page. Of its frames just the
    // neutral one is left, and it now shows `customAvatarUrl`, so "neutral.png" has become
    // "portrait.png".
    expect(inPage.bots[0]).toMatchObject({ id: faced.id, conversationId: "chat_1", customFrames: { neutral: "portrait.png" } });
    expect(inPage.bots[0]?.customFrames).not.toHaveProperty("happy");
    expect(botMarketSave.mock.calls.at(-1)?.[0]).toMatchObject({ bots: expect.arrayContaining([expect.objectContaining({ customFrames: frames })]) });
    // The smaller copy is for the page's store alone: the window goes on with all frames, as the
    // shell does.
    expect(botOf(manager, faced.id)?.customFrames).toEqual(frames);

    vi.restoreAllMocks();
    // With the page's store empty, the frames can only come from the shell. It answers after
    // `start` has returned, hence the waiting below.
    localStorage.clear();
    const elsewhere = openWindow();
    await vi.waitFor(() => expect(botOf(elsewhere, faced.id)?.customFrames).toEqual(frames));
  });

  it("shows the others where this version can't read a bot, and loses it in neither store", async () => {
    vi.spyOn(console, "warn").mockImplementation(() => {});
    // Stands for a record with a status that this version does not know. It must not be shown, but
    // it has to go back into both stores unchanged, or the version that can read it would lose it.
    const later = { ...faced, id: "bot_later", bountyStatus: "paid_twice" };
    await manager.selectBot(cofounder);
    const store = JSON.parse(localStorage.getItem(botStoreKey) ?? "") as { bots: BotRecord[] };
    localStorage.setItem(botStoreKey, JSON.stringify({ ...store, bots: [later, faced, ...store.bots] }));
    const botMarketSave = vi.fn(async (_store: object) => {});
    setShellBridge({ botMarketSave, botMarketLoad: async () => ({ ...store, bots: [later] }) } as Partial<ShellBridge> as ShellBridge);
    const window = openWindow();
    expect([botOf(window, faced.id), botOf(window, later.id)]).toEqual([faced, undefined]);
    // The change is made anew with every try, since the shell is given nothing before its own bots
    // are known, and the test can't tell when that is.
    await vi.waitFor(async () => {
      await window.setBotConversationId(faced.id, "chat_1");
      expect(botMarketSave.mock.calls.at(-1)?.[0]).toMatchObject({ bots: expect.arrayContaining([later]) });
    });
    expect(JSON.parse(localStorage.getItem(botStoreKey) ?? "")).toMatchObject({ bots: expect.arrayContaining([later]) });
  });

  it("never takes the place of the shell's bots before it knows them", async () => {
    // Holds the shell's answer back until the test gives it: the promise puts its own `resolve`
    // here as soon as the window asks for the store.
    let answer = (_store: object) => {};
    const botMarketSave = vi.fn(async (_store: object) => {});
    const botMarketLoad = () => new Promise((resolve) => (answer = resolve));
    setShellBridge({ botMarketSave, botMarketLoad } as Partial<ShellBridge> as ShellBridge);
    const window = openWindow();
    await window.selectBot(cofounder);
    await window.setBotConversationId(cofounder, "chat_1");
    // Two changes have been made by now, but the shell's bots are still unknown. Saving at this
    // point would replace them with a list that lacks them.
    expect(botMarketSave).not.toHaveBeenCalled();
    answer({ ...(JSON.parse(localStorage.getItem(botStoreKey) ?? "") as object), bots: [faced] });
    // Nothing else is changed after the answer, so the manager itself has to save once it knows
    // the shell's bots, with the bot from there among its own.
    await vi.waitFor(() => expect(botMarketSave.mock.calls.at(-1)?.[0]).toMatchObject({ bots: expect.arrayContaining([expect.objectContaining({ id: faced.id })]) }));
  });

  it("moves only large pictures to the shell, and keeps them when it refuses", async () => {
    // Pads to an exact length, because the limit counts characters of the whole text: 2048 moves,
    // 2047 stays. An SVG stays at any rate, here with 3000.
    const picture = (length: number, type = "png") => `data:image/${type};base64,`.padEnd(length, "A");
    let url = "vyra-asset://b/avatar.png";
    setShellBridge({ botAssetSaveDataUrl: async () => ({ ok: true, url }) } as Partial<ShellBridge> as ShellBridge);
    const move = (image: string) => manager.externalizeSingleDataUrlIfPossible(image, "b", "avatar");
    expect(await move(picture(2048))).toBe(url);
    for (const kept of [picture(2047), picture(3000, "svg+xml")]) expect(await move(kept)).toBe(kept);
    // The shell still says `ok`, but an address outside its own scheme is not taken for a stored
    // picture. The inline image comes back, so nothing is lost.
    url = "https://elsewhere.test/avatar.png";
    expect(await move(picture(2048))).toBe(picture(2048));
  });
});

describe("programming", () => {
  it("makes a sandboxed bot and teaches the one of the same name more", async () => {
    const made = await manager.programOrUpgradeBot({ name: " Baker ", systemPrompt: "Bake.", newFeatures: ["Bread"] });
    expect(made).toMatchObject({ name: "Baker", id: expect.stringMatching(/^bot_baker_\w{4}$/), allowSystemExecution: false });
    expect(manager.canBotExecuteSystemOrBrowserTools(made.id).reason).toContain('"Baker" is a custom/non-official bot blueprint');

    // The name is matched without regard to case, so this teaches Baker instead of making a second
    // bot. The new prompt is added below the old one, and "Bread", which it has already, is not
    // listed twice.
    const program = { name: "BAKER", systemPrompt: "Sell.", newFeatures: ["Bread", "Cake"], allowSystemExecution: true };
    await manager.programOrUpgradeBot(program);
    // A program with a name alone changes no more than the spelling of the name; the right to run
    // programs, given in the call before, stays.
    const taught = await manager.programOrUpgradeBot({ name: "baker" });
    expect(taught).toMatchObject({
      id: made.id,
      systemPrompt: "Bake.\n\nADDITIONAL PROGRAMMED CAPABILITIES:\nSell.",
      customFeatures: ["Bread", "Autonomous Critic-Actor State Machine + STATE.md Memory", "Cake"],
      allowSystemExecution: true,
      stateMarkdown: made.stateMarkdown,
    });
    expect(manager.canBotExecuteSystemOrBrowserTools()).toEqual({ allowed: true, botName: "baker" });
    expect(await manager.programOrUpgradeBot({ id: made.id, name: " " })).toMatchObject({ id: made.id, name: "baker" });
    // Models call the bot at work so: none may take the name.
    expect((await manager.programOrUpgradeBot({ id: "active", name: "Gardener" })).id).toMatch(/^bot_gardener_/);
    // The name has 135 characters. The id made from it still has to fit `botIdPattern`, so it
    // can't take over the name at full length.
    expect((await manager.programOrUpgradeBot({ name: "Reads my mail each morning ".repeat(5) })).id).toMatch(botIdPattern);
  });

  // The sign becomes the icon and the rest the name. The second call finds the same bot although
  // the space is missing and the case differs, because only the rest is compared; the spelling
  // given last is kept.
  it("takes the sign before a name for the bot's own", async () => {
    const { id } = await manager.programOrUpgradeBot({ name: "🍵 Tea Clerk" });
    expect(await manager.programOrUpgradeBot({ name: "🍵Tea clerk" })).toMatchObject({ id, icon: "🍵", name: "Tea clerk" });
  });

  it("tells two bots apart that are made at the same moment, with names in other scripts", async () => {
    // With the clock standing still, the time can't tell the ids apart, and these names have no
    // Latin letters to do it. Had both got the same id, the second call would have taught the
    // first bot instead, and one name would be missing below.
    vi.spyOn(Date, "now").mockReturnValue(1_800_000_000_000);
    await manager.programOrUpgradeBot({ name: "茶" });
    await manager.programOrUpgradeBot({ name: "Чай" });
    expect(manager.getState().bots.slice(0, 2).map(({ name }) => name)).toEqual(["Чай", "茶"]);
  });

  it("gives a bot no more rights when its owner deletes it in the middle of its work, and its notes to none of his others", async () => {
    const { id } = await manager.programOrUpgradeBot({ name: "Baker" });
    await manager.programOrUpgradeBot({ name: "Gardener" });
    await manager.deleteOwnBot(id);
    // The note comes too late for Baker. The answer names the cofounder, not Gardener, who is the
    // owner's other bot and would otherwise mix Baker's notes with his own.
    expect(await manager.updateBotStateMarkdown(id, "Bake at 220 °C")).toMatchObject({ botName: botOf(manager, cofounder)?.name });
    // A deleted id and one that was never known are told apart: the first is refused, so that a
    // turn still running for a deleted bot gains nothing by its deletion.
    expect([manager.canBotExecuteSystemOrBrowserTools(id).allowed, manager.canBotExecuteSystemOrBrowserTools("unknown").allowed]).toEqual([false, true]);
  });

  it("leaves the floor to the bot whose answer is on its way", async () => {
    // A busy chat means that an answer is being written. The new bot is made all the same but does
    // not become active; the second call, after the chat is free, teaches it by name and makes it
    // active.
    chatStore.setBusy("chat");
    const { id } = await manager.programOrUpgradeBot({ name: "Baker" });
    expect(manager.getActiveBot()?.id).not.toBe(id);
    chatStore.setBusy(null);
    await manager.programOrUpgradeBot({ name: "Baker" });
    expect(manager.getActiveBot()?.id).toBe(id);
  });

  it("keeps an official bot's rights and, through a refresh, the owner's own prompt", async () => {
    const upgraded = await manager.programOrUpgradeBot({ id: cofounder, name: "Orsela", systemPrompt: "Speak French.", trustedUrls: ["https://a.test"] });
    expect(upgraded.allowSystemExecution).toBe(true);
    // The refresh takes the name from the market again, so "Orsela" goes, while the prompt and the
    // addresses that the owner added stay. An unknown id is reported here and does not fall back
    // to the active bot.
    const { ok, bot, summary } = await manager.refreshBotFromMarket(cofounder);
    expect({ ok, summary }).toEqual({ ok: true, summary: `Refreshed ${bot?.name} from Bot Market & reloaded its Docked Web App UI!` });
    expect(bot).toMatchObject({ systemPrompt: upgraded.systemPrompt, trustedUrls: ["https://a.test"], hasMarketUpdate: false });
    expect(bot?.name).not.toBe("Orsela");
    expect(await manager.refreshBotFromMarket("nobody")).toMatchObject({ ok: false, summary: "Bot not found." });
  });

  it("remembers notes in STATE.md", async () => {
    expect(await manager.updateBotStateMarkdown(cofounder, "  ")).toMatchObject({ ok: false, stateMarkdown: "" });
    // The bullet in front is taken off, whether "•" or "-", and each note gets "- " and the time
    // instead. Notes of one day stand under one heading. The real clock is used, so times and days
    // are replaced before comparing.
    await manager.updateBotStateMarkdown(cofounder, "• The login is at /start");
    const { stateMarkdown } = await manager.updateBotStateMarkdown(cofounder, "- Prices are net");
    expect(stateMarkdown.replace(/\d\d:\d\d/g, "time").replace(/\d{4}-\d\d-\d\d/g, "day")).toBe(
      "# Vyra Bot (Orsela) — Persistent Working Memory (STATE.md)\n## day\n- [time] The login is at /start\n- [time] Prices are net",
    );
    expect((await manager.updateBotStateMarkdown(cofounder, "# Anew", false)).stateMarkdown).toBe("# Anew");
    // A made-up text in the form of an API key. It must be struck out on both ways into the notes,
    // by an update and by the program of a new bot; the search goes through the whole state, so it
    // may not turn up in another field either.
    const key = "sk-proj-abcdefghijklmnopqrstuvwxyz0123456789ABCD";
    await manager.updateBotStateMarkdown(cofounder, `The key is ${key}`);
    await manager.programOrUpgradeBot({ name: "Clerk", stateMarkdown: `The key is ${key}` });
    expect(JSON.stringify(manager.getState().bots)).not.toContain(key);
  });

  it("walks through a checklist", async () => {
    // The first step starts by itself. Marking step_1 as done moves step_2 on to "in_progress",
    // and an empty list of steps leaves the plan as it is.
    const planned = await manager.updateBotChecklist(cofounder, [{ step: "Open shop" }, { step: "Pay" }, { step: "Close shop" }]);
    expect(planned.checklist.map(({ id, status }) => `${id} ${status}`)).toEqual(["step_1 in_progress", "step_2 pending", "step_3 pending"]);
    const moved = await manager.updateBotChecklist(cofounder, [], "step_1", "done");
    expect(moved.summary).toBe(
      [
        "=== VYRA BOT (ORSELA) AUTONOMOUS CHECKLIST (1/3 Done) ===",
        "[✓] step_1: Open shop (Verify: Verify DOM/URL updated as expected)",
        "[▶] step_2: Pay (Verify: Verify DOM/URL updated as expected)",
        "[ ] step_3: Close shop (Verify: Verify DOM/URL updated as expected)",
        "",
        "CURRENT ACTIVE MICRO-GOAL: step_2 — Pay (Verification: Verify DOM/URL updated as expected)",
      ].join("\n"),
    );
    // The key may also be a part of a step's text, in any case. "SHOP" fits step_1, which is done
    // already, and step_3. That leaves step_2, which "pay" finishes.
    await manager.updateBotChecklist(cofounder, [], "SHOP", "done");
    const finished = await manager.updateBotChecklist(cofounder, [], "pay", "done");
    expect(finished.summary).toMatch(/CURRENT ACTIVE MICRO-GOAL: ALL STEPS COMPLETE!$/);
  });

  it("takes the chats along that are called like the bot", async () => {
    const { id: botId } = await manager.programOrUpgradeBot({ name: "Rosa" });
    const chat = { botId, createdAt: 0, updatedAt: 0, messages: [], provider: "", model: "" };
    // Both chats belong to the bot, but only the one whose title is the bot's name follows the new
    // name. A title of its own, such as "Invoices", stays.
    chatStore.updateSessions(() => [{ ...chat, id: "a", title: "🤖 Rosa" }, { ...chat, id: "b", title: "Invoices" }]);
    await manager.programOrUpgradeBot({ id: botId, name: "Rosi" });
    expect(chatStore.getState().sessions.map(({ title }) => title)).toEqual(["🤖 Rosi", "Invoices"]);
    chatStore.updateSessions(() => []);
  });
});

describe("housekeeping", () => {
  it("resets a deleted bot but keeps what it is, and hands over to a pinned one", async () => {
    const purgeBotLocalFiles = vi.fn(async () => ({ ok: true as const, deletedCount: 1, deletedFiles: ["avatar.png"] }));
    setShellBridge({ purgeBotLocalFiles } as Partial<ShellBridge> as ShellBridge);
    const gardener = await manager.programOrUpgradeBot({ name: "Gardener" });
    const baker = await manager.programOrUpgradeBot({ name: "Baker" });
    expect(await manager.deleteBotAndPurgeFiles(baker.id)).toEqual({ deletedDiskFilesCount: 1, deletedDiskFiles: ["avatar.png"] });
    // The bot stays in the list with its prompt and loses its notes and its place on the rail.
    // Since it was active, the turn goes to Gardener, who is still pinned, and after he is
    // undocked to the cofounder.
    expect(botOf(manager, baker.id)).toMatchObject({ pinnedToSidebar: false, stateMarkdown: undefined, systemPrompt: baker.systemPrompt });
    expect(manager.getActiveBot()?.id).toBe(gardener.id);
    await manager.undockBotFromSidebar(gardener.id);
    expect(manager.getActiveBot()?.id).toBe(cofounder);
    await manager.updateBotStateMarkdown(cofounder, "A note");
    // Failing to remove the files does not throw and does not stop the reset: the reason comes
    // back as `problem`, and the notes are gone all the same. The cofounder, unlike Baker, also
    // stays pinned and active.
    purgeBotLocalFiles.mockRejectedValue(new Error("The disk is broken."));
    expect(await manager.deleteBotAndPurgeFiles(cofounder)).toEqual({ deletedDiskFilesCount: 0, deletedDiskFiles: [], problem: "The disk is broken." });
    expect(manager.getActiveBot()).toMatchObject({ id: cofounder, pinnedToSidebar: true, stateMarkdown: undefined });
  });

  it("leaves one that came with the studio the studio's, whatever it is taught afterwards", async () => {
    const official = manager.getState().bots.at(-1)?.id ?? "";
    await manager.deleteBotAndPurgeFiles(official);
    // Teaching a bot again after its reset must not turn it into one of the owner's own. Otherwise
    // `deleteOwnBot` could take it away for good, and it would lose the rights it came with.
    await manager.programOrUpgradeBot({ id: official, name: "Clerk", newFeatures: ["Tea"] });
    expect(await manager.deleteOwnBot(official)).toBeUndefined();
    expect(botOf(manager, official)).toMatchObject({ isOfficial: true, allowSystemExecution: true });
  });

  it("takes the owner's own bot away in every window, and brings it back", async () => {
    const baker = await manager.programOrUpgradeBot({ name: "Baker" });
    const other = openWindow();
    const deleted = await manager.deleteOwnBot(baker.id);
    expect(manager.getActiveBot()?.id).toBe(cofounder);
    // This window has not heard of the deletion and still has Baker in its list when it stores the
    // note. The deletion has to outlast that write.
    await other.updateBotStateMarkdown(cofounder, "A note");
    passOnChanges();
    expect([manager, other, openWindow()].map(({ getState }) => getState().bots.some(({ id }) => id === baker.id))).toEqual([false, false, false]);
    // Looks through the whole storage, not just the bots' key. What `restore` needs is therefore
    // not kept there under the bot's name; it comes with the answer of `deleteOwnBot`.
    expect(JSON.stringify(localStorage)).not.toContain("Baker");
    await deleted?.restore();
    expect(manager.getActiveBot()).toMatchObject({ id: baker.id, stateMarkdown: baker.stateMarkdown });
    await manager.deleteOwnBot(baker.id);
    // Programming a bot under the deleted id cancels the deletion. Baker's id may still wait to be
    // forgotten, which the clearing up below must notice.
    await manager.programOrUpgradeBot({ id: baker.id, name: "Baker" });
    expect(openWindow().getActiveBot()?.id).toBe(baker.id);
    const gardener = await manager.programOrUpgradeBot({ name: "Gardener" });
    for (const botId of [baker.id, gardener.id]) enqueueFeatureIntoMasterPlanBacklog({ featureTitle: "Mow", botId });
    await manager.deleteOwnBot(gardener.id);
    const purgeBotLocalFiles = vi.fn(async () => ({ ok: true as const, deletedCount: 0, deletedFiles: [] }));
    setShellBridge({ purgeBotLocalFiles } as Partial<ShellBridge> as ShellBridge);
    // The test for whether a bot still exists asks a fresh window, and so the store. Gardener is
    // gone, so his files and his entry in the plan go too; Baker exists again, so his are spared.
    forgetLeftBots((id) => botOf(openWindow(), id) !== undefined);
    await vi.waitFor(() => expect(botsToForget.getState()).toEqual([]));
    expect(purgeBotLocalFiles.mock.calls).toEqual([[gardener.id]]);
    expect(bridgePlan.getState().masterPlan.map(({ botId }) => botId)).toEqual([baker.id]);
    expect(await manager.deleteOwnBot(cofounder)).toBeUndefined();
  });

  it("takes it away in the owner's other browser as well, and brings it back there when he has it again", async () => {
    let copy: unknown = null;
    // The one copy that both browsers share through the shell. It is cloned because a change that
    // a manager made to its object later would otherwise reach the copy without a save.
    setShellBridge({ botMarketSave: async (store: unknown) => void (copy = structuredClone(store)), botMarketLoad: async () => copy } as Partial<ShellBridge> as ShellBridge);
    // Plays a browser by putting its own page store in place before a window opens. The texts kept
    // in `ofFirst` and `ofSecond` let the test go back and forth between the two.
    const start = async (store: string) => {
      localStorage.setItem(botStoreKey, store);
      const window = openWindow();
      await vi.waitFor(async () => {
        await window.setBotConversationId(cofounder, "chat_1");
        expect(JSON.stringify(copy)).toContain("chat_1");
      });
      return window;
    };
    const first = await start(localStorage.getItem(botStoreKey) ?? "null");
    const baker = await first.programOrUpgradeBot({ name: "Baker" });
    const ofSecond = localStorage.getItem(botStoreKey) ?? "";
    await (await first.openGameCompanion()).buildOrUpdateGameProfile({ gameTitle: "Chess" });
    await first.deleteOwnBot(baker.id);
    const ofFirst = localStorage.getItem(botStoreKey) ?? "";

    // This browser's page still lists Baker, but the shell's copy knows of the deletion, and that
    // wins. The game profile made in the first browser comes along with it.
    const second = await start(ofSecond);
    expect(botOf(second, baker.id)).toBeUndefined();
    expect(second.getState().gameProfiles.map(({ gameTitle }) => gameTitle)).toEqual(["Chess", "Diablo IV"]);
    await second.programOrUpgradeBot({ id: baker.id, name: "Baker" });
    // Now it is the other way round: the first browser's page still notes the deletion, but the
    // bot was made again later. So it is the later of the two that counts. The next line starts
    // once more from what was then stored, to show that Baker stays.
    expect(botOf(await start(ofFirst), baker.id)).toBeDefined();
    expect(botOf(await start(localStorage.getItem(botStoreKey) ?? ""), baker.id)).toBeDefined();
  });

  it("says a waiting alert once", async () => {
    await manager.triggerBotAlert(cofounder, "Done", { reason: "finished", pendingSpokenText: "Done, all of it." });
    expect(botOf(manager, cofounder)?.hasUnreadAlert).toBe(true);
    expect(manager.consumePendingSpokenAlert(cofounder)).toEqual({ spokenText: "Done, all of it.", reason: "finished" });
    const listener = vi.fn();
    manager.subscribe(listener);
    // The first call has used the alert up. The second finds nothing and must not touch the state
    // either, or everyone who watches it would be woken for no change.
    expect(manager.consumePendingSpokenAlert(cofounder)).toEqual({ spokenText: null, reason: undefined });
    expect(listener).not.toHaveBeenCalled();
  });
});
