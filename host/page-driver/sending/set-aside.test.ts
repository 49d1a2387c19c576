/*
 * Plays storage events into the one shared `setAside` and checks what it then holds as unseen or
 * recognizes in a request. A fake session catches the listeners that `hear` registers, so a test
 * can fire them as of a press or not. Events name the page's host and lookups often the api host,
 * which count as one site.
 */
import { afterEach, expect, test } from "vitest";
import type { DevToolsSession } from "../../browser/page-session.ts";
import { setAside } from "./set-aside.ts";

const page = "https://shop.test";

// This drops what is kept, but not the settings learned: a value let stand in one test stays so
// for the same key in later ones.
afterEach(() => setAside.forgetSites(() => true));

/** What is written into the browser's storage, by a press or without one. */
function storage() {
  const listeners = new Map<string, (news: object) => void>();
  const session = { send: async () => ({}), on: (event: string, listener: (news: object) => void) => listeners.set(event, listener) } as unknown as DevToolsSession;
  let isPressed = false;
  setAside.hear(session, () => isPressed);
  const change = (news: object, isOfPress: boolean) => {
    isPressed = isOfPress;
    listeners.get("newValue" in news ? "DOMStorage.domStorageItemAdded" : "DOMStorage.domStorageItemRemoved")?.({ storageId: { securityOrigin: page }, ...news });
  };
  return { set: (key: string, newValue: string, isOfPress = true) => change({ key, newValue }, isOfPress), remove: (key: string, isOfPress = true) => change({ key }, isOfPress) };
}

const unseen = () => setAside.unseenAt("https://api.shop.test/x").map(({ value }) => value);

test.each([
  ["eve", "eve", true],
  ['{"queue":[{"to":"Ana","text":"Lunch at noon"}]}', '{"text":"lunch at noon"}', true],
  ['{"theme":"dark","size":12}', '{"size":12,"page":"/orders"}', false],
])("what a press has kept is known when a later page sends it, though a look has seen it: %s, %s", (kept, body, isKnown) => {
  storage().set("first", kept);
  // A look ends the match for GET only; a POST is still compared with all that is kept.
  setAside.noteSeen(page, setAside.unseenAt(page));
  expect(setAside.include({ method: "POST", url: "https://api.shop.test/x", body })).toBe(isKnown);
});

test("a number that was typed and not sent is known in an address of the next page, in whatever spelling, and a time isn't", () => {
  storage().set("draft", "0918 555 0100");
  storage().set("at", "2026-12-31T22:10");
  const isKnown = (query: string) => setAside.include({ method: "GET", url: `https://api.shop.test/x?${query}`, body: "" });
  // The number has 11 digits, enough for the ten that `spellsOut` asks for, and "0918" is just a
  // part of it. The time has enough signs too, but its form rules it out.
  expect(["of=09185550100", btoa("0918 555 0100"), "at=2026-12-31T22:10", "id=0918"].map(isKnown)).toEqual([true, true, false, false]);
});

test("nobody has to see what pages also keep without a press, what is gone again, and what a look has let stand", () => {
  const { set, remove } = storage();
  set("view", "list", false);
  // "rows" is kept at first, then "list", already a setting, removes the entry.
  for (const value of ["rows", "list"]) set("view", value);
  expect(unseen()).toEqual([]);
  set("seen", '{"at":1767080000000}', false);
  // Runs of ten or more digits are blanked before comparing, so both values make the same setting.
  set("seen", '{"at":1767080009999}');
  set("draft", "Dear Ana");
  remove("draft");
  expect(unseen()).toEqual([]);
  set("theme", "dark");
  expect(unseen()).toEqual(["dark"]);
  setAside.noteSeen(page, setAside.unseenAt(page));
  for (const value of ["light", "dark"]) set("theme", value);
  expect(unseen()).toEqual([]);
});

test("the next page can't hide what it finds by taking it out first", () => {
  const { set, remove } = storage();
  set("out", "[17]");
  // Without a press, a place that already holds something is left as it is, and its value doesn't
  // become a setting.
  set("out", "[17]", false);
  remove("out", false);
  expect(unseen()).toEqual(["[17]"]);
  // 17 has no three letters for `tells` to match; the entry goes because `tellsAll` finds its
  // every value in the body.
  setAside.noteSent({ method: "POST", url: page, body: '{"approve":17}' });
  expect(unseen()).toEqual([]);
});
