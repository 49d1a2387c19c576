// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { isKnownReading, keepReading } from "./known-readings.ts";

const post = (more: Partial<HeldRequest>): HeldRequest => ({ id: 1, method: "POST", url: "http://shop.test/rpc", body: "", cause: "script", page: "http://shop.test/", wasRefused: false, ...more });

// In "[[17],[5]]" each part is a list, so its numbers are compared as chance. "[17,5]" holds bare
// values, any of which may say what is done, and is compared as it stands.
it.each<[Partial<HeldRequest>, Partial<HeldRequest>, boolean]>([
  [{ body: '{"show":"orders","page":1}' }, { body: '{"show":"orders","page":2}' }, true],
  [{ body: "[[17],[5]]" }, { body: "[[18],[5]]" }, true],
  [{ body: "[17,5]" }, { body: "[18,5]" }, false],
  [{ headers: "x-amz-target: Tables.GetItem" }, { headers: "x-amz-target: Tables.DeleteItem" }, false],
  [{ headers: "x-app: shop\nA press has left this in the browser's storage, width: 50" }, { headers: "x-app: shop" }, true],
])("after a look at %o, %o is known to read as well: %s", (seen, next, isKnown) => {
  // In the last case this keeps two names, one of them without the line about what a press has
  // left, and by that one the plain request is known.
  keepReading(post(seen), []);
  expect([seen, next].map((request) => isKnownReading(post(request), []))).toEqual([true, isKnown]);
});
