/*
 * Checks when two requests count as the same but for numbers, times or names made by chance.
 * partsOf takes each request apart, and differencesOf compares only the fields, so the table test
 * compares the places first. The header test needs nothing but the places.
 */
import { expect, test } from "vitest";
import { differencesOf, partsOf } from "./request-likeness.ts";

const list = { method: "GET", url: "http://shop.test/lists/7?page=1&words=", body: "" };
const search = { method: "POST", url: "http://shop.test/api", body: '{"do":"show","words":"","at":{"x":1.5}}' };
const form = { ...search, body: "do=show&page=1" };
const note = { ...search, body: "seen" };
/**
 * Both times lie within a minute of their own sentAt, so they count as equal; a fixed time far
 * from now is reported as another number.
 */
const beat = { ...search, body: JSON.stringify({ at: Date.now() }) };

// "/lists/8" splits into "", "lists" and "8", so its number is "/0/2"; "/1/0/1" is the value of
// the first query pair, and "/2" leads into the body. An empty list means no difference that
// counts, null another request.
test.each([
  [list, { url: "http://shop.test/lists/8?page=2&words=" }, ["/0/2", "/1/0/1"]],
  [list, { url: "http://shop.test/lists/7?page=1&words=desk" }, null],
  [list, { url: "http://shop.test/lists/7?page=2&words=desk&delete=1" }, null],
  [list, { url: "http://shop.test/lists/7?page=all&page=1" }, null],
  [list, { url: "http://shop.test/lists/7/delete?page=1&words=" }, null],
  [list, { method: "POST" }, null],
  [list, { body: "text" }, null],
  [search, { body: '{"do":"show","words":"","at":{"x":-2}}' }, ["/2/at/x"]],
  [search, { body: '{"do":"show","words":"DE02 1203","at":{"x":1.5}}' }, null],
  [search, { body: '{"do":"take","words":"","at":{"x":1.5}}' }, null],
  [search, { body: '{"do":"show","words":{"take":1},"at":{"x":1.5}}' }, null],
  [form, { body: "do=show&page=2" }, ["/2/page"]],
  [form, { body: "do=take&page=1" }, null],
  [note, { body: "seen" }, []],
  [note, { body: "sold" }, null],
  [beat, { body: JSON.stringify({ at: Date.now() + 5 }) }, []],
  [beat, { body: JSON.stringify({ at: 1_700_000_000_000 }) }, ["/2/at"]],
])("what differs from %o with %o", (before, change, differences) => {
  const [now, then] = [partsOf({ ...before, ...change }), partsOf(before)];
  expect(now.place === then.place ? differencesOf(now, then) : null).toEqual(differences);
});

test.each([
  [{ "X-Amz-Target": "Tables.GetItem" }, { "X-Amz-Target": "Tables.DeleteItem" }, false],
  [{ "Next-Action": "7f1c9d02ab33e1c4d5" }, { "Next-Action": "9a4be01cd2f3471e0b" }, false],
  [{}, { "X-HTTP-Method-Override": "DELETE" }, false],
  [{ "X-Request-Id": "7f1c9d02ab33e1c4d5", Accept: "*/*", "X-App": "Tea 1.2" }, { "X-Request-Id": "9a4be01cd2f3471e0b", Accept: "text/html", "X-App": "Tea 1.2" }, true],
  [{ "X-View": "1" }, { "X-View": "9" }, false],
])("a header that says what is done makes another request: %o, %o", (one, other, areAlike) => {
  // Method, address and body stay the same, so only the telling headers can change the place.
  const [before, now] = [one, other].map((headers) => partsOf({ ...form, headers }));
  expect(before?.place === now?.place).toBe(areAlike);
});

test("by its own clock, a page may send the same under a new code", () => {
  const poll = (code: string, body = "3") => partsOf({ method: "POST", url: `http://chat.test/io?t=${code}`, body });
  // Codes need equal length, at least six characters and a digit in one of the two: "rakxbosp" has
  // none, but "ra0su20v" does.
  const [before, now] = [poll("ra0su20v"), poll("rakxbosp")];
  expect([differencesOf(now, before), differencesOf(now, before, true)]).toEqual([null, []]);
  // Codes are ignored only under "/1/", the query; "/2/to" in the body still counts.
  expect(differencesOf(poll("rak6bosp", '{"to":"b7c9d2"}'), poll("ra0su20v", '{"to":"a1c4e5"}'), true)).not.toEqual([]);
});
