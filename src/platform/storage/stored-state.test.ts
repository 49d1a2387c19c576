// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { z } from "zod";
import { entriesByName, entriesOf } from "#common/stored/entries.ts";
import { keysWithoutRoom, keyValueStore } from "./key-value-store.ts";
import { storedList } from "./stored-list.ts";
import { storedRecord } from "./stored-record.ts";

/**
 * An object in place of the `name` string is what makes an entry unreadable in the tests below.
 */
const botSchema = z.object({ id: z.string(), name: z.string(), mood: z.string().optional() });
type Bot = z.infer<typeof botSchema>;

// Each call stands for one window; until `passOnChanges` none has heard of what the others stored.
const botsOfAWindow = () => storedList({ key: "bots", schema: botSchema, idOf: (bot) => bot.id });
/**
 * Each call makes a record with its own loaded state, which reads the store at first use. A new
 * one thus shows what is stored, not what an earlier one holds in memory.
 */
const choiceOfAWindow = () =>
  storedRecord({ key: "choice", schema: z.object({ size: z.number(), tab: z.string() }), initial: { size: 1, tab: "a" } });
/**
 * A browser sends no storage event to the window that wrote, so the tests dispatch them by hand. A
 * null key is what `clear()` reports: any key may have changed. The timeout lets queued work run
 * before the assertions.
 */
async function passOnChanges(...keys: (string | null)[]): Promise<void> {
  for (const key of keys) dispatchEvent(new StorageEvent("storage", { key }));
  await new Promise((resolve) => setTimeout(resolve));
}
/**
 * Like the two below, it gives back a new array and leaves the old one alone, since a change may
 * be called twice.
 */
const add = (...added: Bot[]) => (bots: readonly Bot[]) => [...bots, ...added];
const rename = (id: string, name: string) => (bots: readonly Bot[]) =>
  bots.map((bot) => (bot.id === id ? { ...bot, name } : bot));
const remove = (id: string) => (bots: readonly Bot[]) => bots.filter((bot) => bot.id !== id);

/**
 * Only `setItem` fails here. Everything else reaches the real store, so what was stored before
 * stays readable. `vi.restoreAllMocks()` makes room again.
 */
function fillStore(): void {
  const refuse = () => {
    throw new DOMException("The quota has been exceeded.", "QuotaExceededError");
  };
  const full = new Proxy(localStorage, { get: (store, name) => (name === "setItem" ? refuse : Reflect.get(store, name)) });
  vi.spyOn(globalThis, "localStorage", "get").mockReturnValue(full);
}

// All tests use the same few keys, so each begins with an empty store. The warnings about
// unreadable texts are expected and kept out of the output.
beforeEach(() => {
  localStorage.clear();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(console, "error").mockImplementation(() => {});
});
// Also ends a full or forbidden store, which would otherwise last into the next test.
afterEach(() => vi.restoreAllMocks());

describe("a list", () => {
  it("keeps what two windows change before they hear of each other, and forgets what either removed", async () => {
    const [one, other] = [botsOfAWindow(), botsOfAWindow()];
    one.update(add({ id: "a", name: "Ada" }, { id: "b", name: "Ben" }, { id: "c", name: "Cem" }));
    await passOnChanges(null);
    expect(other.getState()).toHaveLength(3);

    // From here to the next `passOnChanges` no event tells `other` that "a" is gone and "d" has
    // come, nor `one` of "Bea" and "e".
    one.update(remove("a"));
    one.update(add({ id: "d", name: "Dot" }));
    other.update(rename("b", "Bea"));
    other.update(add({ id: "e", name: "Eli" }));
    await passOnChanges(null);

    const names = ["Bea", "Cem", "Dot", "Eli"];
    // The third window is new and reads the store, so this also proves that the result was stored
    // and not just held in memory.
    for (const window of [one, other, botsOfAWindow()]) expect(window.getState().map((bot) => bot.name)).toEqual(names);
  });

  it("applies a change to the item as it is stored now", () => {
    const [one, other] = [botsOfAWindow(), botsOfAWindow()];
    one.update(add({ id: "a", name: "Ada" }));
    // Loads "Ada" into this window first. Without that, its first read would come after the
    // renaming, and the test would prove nothing about an outdated copy.
    other.getState();
    one.update(rename("a", "Ann"));
    other.update((bots) => bots.map((bot) => ({ ...bot, mood: "glad" })));
    expect(botsOfAWindow().getState()).toEqual([{ id: "a", name: "Ann", mood: "glad" }]);
  });

  it("tells subscribers once of another window's changes, and answers the same object until then", async () => {
    const [one, other] = [botsOfAWindow(), botsOfAWindow()];
    one.update(add({ id: "a", name: "Ada" }));
    const before = other.getState();
    const listener = vi.fn();
    other.subscribe(listener);
    // The text under "bots/a" is the one already read, and "other/a" belongs to another list.
    // Neither may make a new array, which `toBe` would notice.
    await passOnChanges("bots/a", "other/a");
    expect(other.getState()).toBe(before);
    one.update(rename("a", "Ann"));
    one.update(add({ id: "b", name: "Ben" }));
    await passOnChanges("bots/a", "bots/b");
    // Two events, but one call, which already carries both the new name and the new item.
    expect(listener.mock.calls).toEqual([[one.getState()]]);
  });

  it("goes on when the store is full, and stores later what found no room", () => {
    const bots = botsOfAWindow();
    expect(bots.update(add({ id: "a", name: "Ada" }))).toBe(true);
    fillStore();
    expect(bots.update(rename("a", "Ann"))).toBe(false);
    expect(bots.getState()[0]?.name).toBe("Ann");
    expect(botsOfAWindow().getState()[0]?.name).toBe("Ada");
    expect(keysWithoutRoom.getState()).toEqual(["bots/a"]);
    vi.restoreAllMocks();
    // Adding "b" also stores the "Ann" that was refused above, which empties the list of keys
    // without room.
    expect(bots.update(add({ id: "b", name: "Ben" }))).toBe(true);
    expect(keysWithoutRoom.getState()).toEqual([]);
    expect(botsOfAWindow().getState().map((bot) => bot.name)).toEqual(["Ann", "Ben"]);
  });

  it("leaves alone what it can't read, and keeps a copy before it writes there", () => {
    const newerText = JSON.stringify({ id: "a", name: { first: "Ada" } });
    localStorage.setItem("bots/a", newerText);
    const bots = botsOfAWindow();
    expect(bots.getState()).toEqual([]);
    bots.update(add({ id: "b", name: "Ben" }));
    bots.update(remove("b"));
    // Changes to "b" must not touch the text under "bots/a", not even its formatting.
    expect(localStorage.getItem("bots/a")).toBe(newerText);
    // The same id leads to the key with the unreadable text, so that is copied before it is
    // overwritten.
    bots.update(add({ id: "a", name: "Ada" }));
    expect(localStorage.getItem("unreadable:bots/a")).toBe(newerText);
    expect(botsOfAWindow().getState()).toEqual([{ id: "a", name: "Ada" }]);
  });
});

describe("a record", () => {
  it("applies a change to what is stored now, heard of or not", async () => {
    const [one, other] = [choiceOfAWindow(), choiceOfAWindow()];
    expect(other.getState()).toEqual({ size: 1, tab: "a" });
    one.update((choice) => ({ ...choice, size: 2 }));
    // This window loaded size 1 above. `update` rereads the store before it applies the change, so
    // the tab is set on top of size 2; from its own copy it would store size 1 again.
    other.update((choice) => ({ ...choice, tab: "b" }));
    await passOnChanges("choice");
    expect(one.getState()).toEqual({ size: 2, tab: "b" });
  });

  it("can be nothing, although it began as something", () => {
    const botOfAWindow = () => storedRecord({ key: "bot", schema: z.string().nullable(), initial: "ada" });
    // Only undefined stands for "nothing stored" and leads to `initial`. A stored null is a value,
    // so "ada" must not come back.
    botOfAWindow().update(() => null);
    expect(botOfAWindow().getState()).toBeNull();
  });

  it("keeps the stored value when the store is full", () => {
    const choice = choiceOfAWindow();
    choice.update(() => ({ size: 2, tab: "a" }));
    fillStore();
    expect(choice.update(() => ({ size: 3, tab: "a" }))).toBe(false);
    // The window goes on with 3, while a new one finds the 2 that was stored before.
    expect([choice.getState().size, choiceOfAWindow().getState().size]).toEqual([3, 2]);
  });

  it("hides nothing behind an entry that it can't read, and leaves that where it was", () => {
    const schema = z.object({ bots: entriesOf(botSchema), moods: entriesByName(z.enum(["glad", "sad"])).optional() });
    const teamOfAWindow = () => storedRecord({ key: "team", schema, initial: { bots: [] } });
    const later = { id: "b", name: { first: "Ben" } };
    const [ada, cem] = [{ id: "a", name: "Ada" }, { id: "c", name: "Cem" }];
    localStorage.setItem("team", JSON.stringify({ bots: [ada, later, cem], moods: { ada: "glad", ben: "curious" } }));
    const team = teamOfAWindow();
    expect(team.getState()).toEqual({ bots: [ada, cem], moods: { ada: "glad" } });
    // Twice, because the second change starts from a value this window wrote itself, and the
    // unread entries must survive that too. The `slice` drops "c", so the unread "b" follows "a"
    // directly.
    for (const name of ["Ann", "Eve"]) team.update(({ bots, moods }) => ({ bots: rename("a", name)(bots).slice(0, 1), moods: { ...moods, cem: "sad" } }));
    expect(JSON.parse(localStorage.getItem("team") ?? "")).toEqual({
      bots: [{ id: "a", name: "Eve" }, later], moods: { ada: "glad", cem: "sad", ben: "curious" },
    });
    expect(teamOfAWindow().getState()).toEqual(team.getState());
  });

  // The first text is no JSON; the second is, but doesn't fit the schema. Both count as nothing
  // stored, so the initial value shows.
  it.each(["{", '{"size":"large"}'])("starts anew over an unreadable %s and keeps a copy of it", (text) => {
    localStorage.setItem("choice", text);
    const choice = choiceOfAWindow();
    expect(choice.getState()).toEqual({ size: 1, tab: "a" });
    choice.update((current) => ({ ...current, size: 5 }));
    expect(localStorage.getItem("unreadable:choice")).toBe(text);
    expect(choiceOfAWindow().getState().size).toBe(5);
  });
});

it("holds texts for the run where the browser forbids its store", () => {
  // Here the access to `localStorage` itself throws, not just a method of it.
  vi.spyOn(globalThis, "localStorage", "get").mockImplementation(() => {
    throw new DOMException("Access is denied for this document.", "SecurityError");
  });
  // False means that the text won't last, though it can be read back until the run ends.
  expect(keyValueStore.write("held/a", "1")).toBe(false);
  expect([keyValueStore.read("held/a"), keyValueStore.keysBelow("held")]).toEqual(["1", ["held/a"]]);
  keyValueStore.remove("held/a");
  expect(keyValueStore.read("held/a")).toBeNull();
  const choice = choiceOfAWindow();
  choice.update((current) => ({ ...current, size: 2 }));
  // Builds on the size from the change before, which only the held text can supply.
  choice.update((current) => ({ ...current, tab: "b" }));
  expect(choice.getState()).toEqual({ size: 2, tab: "b" });
  const bots = botsOfAWindow();
  const ada = { id: "a", name: "Ada" };
  // A removal must not keep the same id from being added again.
  for (const change of [add(ada), remove("a"), add(ada)]) bots.update(change);
  expect(bots.getState()).toEqual([ada]);
});
