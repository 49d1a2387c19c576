// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { isKnownCode, keepCode } from "./operation-codes.ts";

const rpc = (content: unknown): Partial<HeldRequest> => ({ body: JSON.stringify(content) });
const asked = (search: string): Partial<HeldRequest> => ({ method: "GET", url: `http://shop.test/api?${search}` });

// A request is known by the kind of its button or by its codes, the numbers that nothing else
// explains. {q: 13, i: 6} behind "Close 6" matches neither, while the very same numbers as before
// pass behind "Again".
it.each<[string, Partial<HeldRequest>, Partial<HeldRequest>, button: string, isKnown: boolean]>([
  ["the next record", rpc({ q: 12, i: 5 }), rpc({ q: 12, i: 6 }), "Details of 6", true],
  ["another deed with it", rpc({ q: 12, i: 5 }), rpc({ q: 13, i: 6 }), "Close 6", false],
  ["another one in the address", asked("q=12&i=5"), asked("q=13&i=5"), "Close 5", false],
  ["another question that its server has written down", rpc({ id: "a81f", variables: { order: 5 } }), rpc({ id: "a82f", variables: { order: 5 } }), "Close 5", false],
  ["the very same behind another button", rpc({ q: 12, i: 5 }), rpc({ q: 12, i: 5 }), "Again", true],
  ["the record in front", rpc({ of: 7 }), rpc({ of: 8 }), "Reload", true],
  ["what the page sends by its own clock", rpc({ q: 12, i: 5 }), { ...rpc({ q: 14, i: 5 }), isByItself: true }, "Close 5", true],
  ["the times at which it and the one before were sent", rpc({ last: 5, as: "load1" }), rpc({ last: Math.round(Date.now() / 1000) - 60, as: `load${Date.now()}` }), "Send", true],
  ["another record behind a link", { ...asked("id=5&v=1"), cause: "link" }, { ...asked("id=6&v=1"), cause: "link" }, "Details", true],
  ["an answer behind a link", { ...asked("id=5&v=1"), cause: "link" }, { ...asked("id=5&v=3"), cause: "link" }, "Coming", false],
  ["another record that the pressed link names", asked("_uid=5&v=1"), asked("_uid=6&v=1"), "Lunch", true],
  ["another record that it doesn't name", asked("_uid=5&w=1"), asked("_uid=7&w=1"), "Lunch", false],
  ["a thread that only its number names", { ...asked("t=5"), cause: "link" }, { ...asked("t=6"), cause: "link" }, "Lunch", true],
])("what a look has found of a request with a number holds for %s, or not", (_case, seen, next, button, isKnown) => {
  // The page names record 8, so `of: 8` is no code: with none left, the request counts as known
  // whatever the button.
  const send = (more: Partial<HeldRequest>): HeldRequest => ({ id: 1, method: "POST", url: "http://shop.test/rpc", body: "", cause: "script", page: "http://shop.test/orders/8", wasRefused: false, ...more });
  // Digits in a label become 0, so "Details of 6" is of the kind kept here, and the other buttons
  // get no help from that.
  keepCode(send(seen), "Details of 5", "http://shop.test/?show&_uid=5");
  // This link names _uid=6, so that number is left out of the codes, while _uid=7 stays one and is
  // unknown. Where the cause is "link", a number named like a record is left out without a look at
  // this address.
  expect(isKnownCode(send(next), button, "http://shop.test/?show&_uid=6")).toBe(isKnown);
});
