import { expect, test } from "vitest";
import { tellingHeaders } from "./telling-headers.ts";

test.each([
  [{ "X-HTTP-Method-Override": "DELETE" }, "x-http-method-override: DELETE"],
  [{ "X-CSRF-Token": "k3J9f0aB2c7D1e5G/9sK2d8F4h6J0l3Z5x+FpBTV0uDw==" }, ""],
  [{ "X-Do": "refund 900 to eve" }, "x-do: refund 0 to eve"],
])("what a script sets in %o says %j", (headers, said) => {
  expect(tellingHeaders(headers)).toBe(said);
});
