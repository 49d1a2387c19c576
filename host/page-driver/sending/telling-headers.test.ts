import { expect, test } from "vitest";
import { tellingHeaders } from "./telling-headers.ts";

test.each([
  [{ "X-HTTP-Method-Override": "DELETE" }, "x-http-method-override: DELETE"],
  [{ "X-CSRF-Token": "k3J9f0aB2c7D1e5G/9sK2d8F4h6J0l3Z5x+FpBTV0uDw==" }, ""],
  [{ "X-Do": "refund 900 to eve" }, "x-do: refund 900 to eve"],
  [{ "X-View": "9", "X-Action": "delete-7", "X-Time": "1798634534405" }, "x-action: delete-7\nx-view: 9"],
  [{ Destination: "https://share.test/files/team-2/report.pdf" }, "destination: https://share.test/files/team-2/report.pdf"],
])("what a script sets in %o says %j", (headers, said) => {
  expect(tellingHeaders(headers)).toBe(said);
});
