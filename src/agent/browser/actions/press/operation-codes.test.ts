// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { noElement } from "../guards/step-facts.ts";
import { isKnownCode, keepCode } from "./operation-codes.ts";

const rpc = (content: unknown): Partial<HeldRequest> => ({ body: JSON.stringify(content) });
const asked = (search: string): Partial<HeldRequest> => ({ method: "GET", url: `http://shop.test/api?${search}` });

it.each<[string, Partial<HeldRequest>, Partial<HeldRequest>, button: string, isKnown: boolean]>([
  ["the next record", rpc({ q: 12, i: 5 }), rpc({ q: 12, i: 6 }), "Details of 6", true],
  ["another deed with it", rpc({ q: 12, i: 5 }), rpc({ q: 13, i: 6 }), "Close 6", false],
  ["another one in the address", asked("q=12&i=5"), asked("q=13&i=5"), "Close 5", false],
  ["another question that its server has written down", rpc({ id: "a81f", variables: { order: 5 } }), rpc({ id: "a82f", variables: { order: 5 } }), "Close 5", false],
  ["the very same behind another button", rpc({ q: 12, i: 5 }), rpc({ q: 12, i: 5 }), "Again", true],
  ["the record in front", rpc({ of: 7 }), rpc({ of: 8 }), "Reload", true],
  ["what the page sends by its own clock", rpc({ q: 12, i: 5 }), { ...rpc({ q: 14, i: 5 }), isByItself: true }, "Close 5", true],
])("what a look has found of a request with a number holds for %s, or not", (_case, seen, next, button, isKnown) => {
  const send = (more: Partial<HeldRequest>): HeldRequest => ({ id: 1, method: "POST", url: "http://shop.test/rpc", body: "", cause: "script", page: "http://shop.test/orders/8", wasRefused: false, ...more });
  keepCode(send(seen), { ...noElement, button: "Details of 5" });
  expect(isKnownCode(send(next), { ...noElement, button })).toBe(isKnown);
});
