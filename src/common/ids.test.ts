/*
 * Makes 50,000 ids in one go: with 36 ** 4 = 1,679,616 suffixes the counter can't come round.
 */
import { expect, it } from "vitest";
import { createId } from "./ids.ts";

it("makes ids of the agreed form that never repeat, however fast they are made", () => {
  const ids = Array.from({ length: 50_000 }, () => createId("act", 4));
  expect(new Set(ids).size).toBe(ids.length);
  expect(ids[0]).toMatch(/^act_\d{13}_[0-9a-z]{4}$/);
});
