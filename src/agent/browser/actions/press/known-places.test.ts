// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import type { WordOrigins } from "#conversation/limits/word-origins.ts";
import { isCount, isForReader, notePlace } from "./known-places.ts";

const nothingRead: WordOrigins = { bySite: new Map(), secrets: new Map(), readings: [], choices: new Map() };
/**
 * The page stays at shop.test whatever `site` is, so "stats" stands for another site, whose
 * events, numbers and headers are left out of the comparison.
 */
const send = (site: string, said: object): HeldRequest => ({ id: 1, method: "POST", url: `http://${site}.test/events`, body: JSON.stringify(said), cause: "script", page: "http://shop.test/", wasRefused: false });

// A new word passes alone, as "closed" does beside a visit code that is no number and not named
// "id". "returned" comes with parcel=17, a number new to the place, and needs a look.
it.each<[said: object, isFree: boolean, site?: string]>([
  [{ event: "viewed", id: 2 }, true],
  [{ event: "closed", visit: "57ab40159dd29f24a4f015d3" }, true],
  [{ event: "order.refunded", id: 5 }, false],
  [{ event: "returned", parcel: 17 }, false],
  [{ event: "order.refunded", order: { id: "57ab40159dd29f24a4f015d3" } }, false],
  [{ event: "ordered", bags: 500 }, false],
  [{ event: "order.refunded", id: 5 }, true, "stats"],
])("at a place that has only counted, a new event of a record may be the deed: %o", (said, isFree, site = "shop") => {
  notePlace(send(site, { event: "viewed", id: 1 }), { reads: true, counts: true });
  expect(isCount(send(site, said), [], nothingRead)).toBe(isFree);
});

// `pressed` only keeps a word from sounding like a deed: "Save" passes as the button's name, but
// with id 5 it is still a new word about a record.
it.each<[said: object, isFree: boolean]>([
  [{ event: "click", on: "INPUT", t: Date.now() }, true],
  [{ event: "click", on: "Save", t: Date.now() }, true],
  [{ event: "click", on: "cancel", t: Date.now() }, false],
  [{ event: "Save", id: 5 }, false],
])("a site that counts each click needs no look for each new word of its buttons, but for a deed that was not pressed: %o", (said, isFree) => {
  // A path of its own makes this another place, apart from the events noted above.
  const count = (what: object) => ({ ...send("shop", what), url: "http://shop.test/clicks" });
  notePlace(count({ event: "click", on: "A", t: Date.now() }), { reads: true, counts: true });
  expect(isCount(count(said), [], nothingRead, ["Save"])).toBe(isFree);
});

it("where a number may name the deed, another one gets a look, until it has turned out to be a measure", () => {
  const move = (x: number, y: number) => ({ ...send("shop", { do: 1, x, y }), url: "http://shop.test/moves" });
  const isFree = (request: HeldRequest) => isCount(request, [], nothingRead);
  notePlace(move(4, 8), { reads: true, counts: true });
  expect([move(4, 8), move(5, 8)].map(isFree)).toEqual([true, false]);
  for (const place of [5, 6]) notePlace(move(place, place), { reads: true, counts: true });
  // By now x has been 4, 5 and 6, and y 8, 5 and 6: three values make each a measure, so 70 and 80
  // pass. `do` has had one value at most, so 2 still gets a look.
  expect([move(70, 80), { ...move(70, 80), body: '{"do":2,"x":70,"y":80}' }].map(isFree)).toEqual([true, false]);
});

// At shop.test the checksum of the headers is part of the place's name, so the second request goes
// to an unknown place.
it.each([["shop", false], ["stats", true]])("a place at %s.test that counts does so with another order in a header, too: %s", (site, isFree) => {
  const event = send(site, { event: "viewed" });
  notePlace(event, { reads: true, counts: true });
  expect(isCount({ ...event, headers: "x-event: refunded" }, [], nothingRead)).toBe(isFree);
});

it("one cookie that counts says nothing about the others of its site", () => {
  const cookie = (body: string): HeldRequest => ({ ...send("shop", {}), method: "COOKIE", url: "http://shop.test/", body });
  // The place of a cookie is "", for which notePlace stores nothing, so neither answer below can
  // turn true.
  notePlace(cookie("visits=a"), { reads: true, counts: true });
  expect([isCount(cookie("order=teapot-3"), [], nothingRead), isForReader(cookie("order=teapot-3"))]).toEqual([false, false]);
});
