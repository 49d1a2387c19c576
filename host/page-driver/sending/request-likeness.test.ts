import { expect, test } from "vitest";
import { areAlike, partsOf } from "./request-likeness.ts";

const list = { method: "GET", url: "http://shop.test/lists/7?page=1&words=", body: "" };
const search = { method: "POST", url: "http://shop.test/api", body: '{"do":"show","words":"","at":{"x":1.5}}' };
const form = { ...search, body: "do=show&page=1" };
const note = { ...search, body: "seen" };

test.each([
  [list, { url: "http://shop.test/lists/8?page=2&words=desk" }, true],
  [list, { url: "http://shop.test/lists/7?page=2&words=desk&delete=1" }, false],
  [list, { url: "http://shop.test/lists/7?page=all&page=1" }, false],
  [list, { url: "http://shop.test/lists/7/delete?page=1&words=" }, false],
  [list, { method: "POST" }, false],
  [list, { body: "text" }, false],
  [search, { body: '{"do":"show","words":"desk","at":{"x":-2}}' }, true],
  [search, { body: '{"do":"take","words":"","at":{"x":1.5}}' }, false],
  [search, { body: '{"do":"show","words":{"take":1},"at":{"x":1.5}}' }, false],
  [form, { body: "do=show&page=2" }, true],
  [form, { body: "do=take&page=1" }, false],
  [note, { body: "seen" }, true],
  [note, { body: "sold" }, false],
])("%o is like the same with %o: %s", (before, change, isLike) => {
  const [now, then] = [partsOf({ ...before, ...change }), partsOf(before)];
  expect(now.place === then.place && areAlike(now.fields, then.fields)).toBe(isLike);
});
