/*
 * Feeds header sets to `tellingHeaders` and compares the whole returned string, so the order of
 * lines and the lower-cased names count too. An empty string means that nothing in the set is
 * worth telling.
 */
import { expect, test } from "vitest";
import { tellingHeaders } from "./telling-headers.ts";

// In the row with "X-View", the time has 13 digits, more than the 6 a plain number may have, and
// drops out; "9" stays. "Basic 4711" is told because 4 signs are too few for a key.
test.each([
  [{ "X-HTTP-Method-Override": "DELETE" }, "x-http-method-override: DELETE"],
  [{ "X-CSRF-Token": "k3J9f0aB2c7D1e5G/9sK2d8F4h6J0l3Z5x+FpBTV0uDw==" }, ""],
  [{ "X-Do": "refund 900 to eve" }, "x-do: refund 900 to eve"],
  [{ "X-View": "9", "X-Action": "delete-7", "X-Time": "1798634534405" }, "x-action: delete-7\nx-view: 9"],
  [{ Destination: "https://share.test/files/team-2/report.pdf" }, "destination: https://share.test/files/team-2/report.pdf"],
  [{ Accept: "application/json, text/plain, */*", "Content-Type": "application/json;charset=UTF-8", "Accept-Language": "de-DE,de;q=0.9,en;q=0.8", "Cache-Control": "no-cache", Authorization: "Bearer eyJhbGciOi.x1", "User-Agent": "Any/1" }, ""],
  [{ Accept: "text/html,application/xhtml+xml,application/xml;q=0.9,image/avif,*/*;q=0.8,application/signed-exchange;v=b3;q=0.7" }, ""],
  [{ Range: "bytes=1048576-" }, ""],
  [{ Range: "bytes=09185550100-" }, "range: bytes 09185550100-"],
  [{ Accept: "text/leave", "Accept-Language": "de-x-4711", "Content-Type": "text/plain;do=leave", "If-None-Match": "leave-7", Authorization: "Basic 4711" }, "accept-language: de-x-4711\naccept: text leave\nauthorization: Basic 4711\ncontent-type: text plain do leave\nif-none-match: leave-7"],
])("what a script sets in %o says %j", (headers, said) => {
  expect(tellingHeaders(headers)).toBe(said);
});
