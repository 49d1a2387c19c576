import { expect, it } from "vitest";
import { endsWork } from "./ends-work.ts";
import { nothingSaid, type Reading } from "./reading.ts";

it.each<[Partial<Reading>, boolean]>([
  [{}, false],
  [{ changesNothing: true }, true],
  [{ leavesOut: ["Amazon"] }, true],
  [{ leavesOut: ["ebay.com"] }, false],
  [{ account: "Bob@tea.test" }, true],
  [{ account: "Ana@tea.test" }, false],
])("knows whether work at Amazon as Ana can go on after %j", (said, ends) => {
  expect(endsWork({ ...nothingSaid, ...said }, { site: "smile.amazon.com", account: "ana@tea.test" })).toBe(ends);
  if (said.leavesOut || said.account) expect(endsWork({ ...nothingSaid, ...said }, { site: "", account: "" })).toBe(false);
});
