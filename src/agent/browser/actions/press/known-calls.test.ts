// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { callsReading, keepReadingCalls } from "./known-calls.ts";

/**
 * The page stays at shop.test whatever the path, so a row that swaps only `url` for another host
 * asks for a site other than the page's own.
 */
const post = (body: unknown, path = "/shop/"): HeldRequest => ({ id: 1, method: "POST", url: `http://shop.test${path}`, body: JSON.stringify(body), cause: "script", page: "http://shop.test/#orders", wasRefused: false });
/**
 * The outer method is just "call"; the inner one counts, since its `args` is an object. Path parts
 * that repeat a name drop out, so "read" and "name_search" both give the place
 * "shop.test/web/dataset/call_kw".
 */
const odoo = (method: string) => post({ jsonrpc: "2.0", method: "call", params: { model: "res.partner", method, args: [[7]], kwargs: {} } }, `/web/dataset/call_kw/res.partner/${method}`);

it.each<[string, HeldRequest, boolean]>([
  ["the same for another kind of record", post({ method: "model.sale.order.read", params: [[1], ["name"]] }), true],
  ["one that begins so", post({ method: "model.sale.order.on_change_lines", params: [{}] }), true],
  ["another", post({ method: "model.sale.order.write", params: [[1], {}] }), false],
  ["one that sounds like a deed, though it begins so", post({ method: "model.sale.order.on_change_delete", params: [[1]] }), false],
  ["the same at another place", post({ method: "model.sale.order.read", params: [[1]] }, "/other/"), false],
  ["the same at another site", { ...post({ method: "model.sale.order.read", params: [[1]] }), url: "http://far.test/shop/" }, false],
  ["what only has a field of that name", post({ method: "read", amount: 5 }), false],
  ["one within another, that its path repeats", odoo("read"), true],
  ["another within that", odoo("unlink"), false],
])("a look's word about names of calls holds for %s: %s", (_case, request, isFree) => {
  // Neither request taught here is itself asked about below; only place and name carry over. "a*"
  // has fewer than three word characters and "write all" has a space, so just "read" and
  // "on_change*" are kept, for both places.
  keepReadingCalls([post({ method: "model.party.party.read", params: [] }), odoo("name_search")], ["read", "on_change*", "a*", "write all"]);
  expect(callsReading(request)).toBe(isFree);
});
