/*
 * Pins down, with one sample payout, which numbers answerLines marks with a time.
 */
import { expect, it } from "vitest";
import { localMinute } from "#common/text/local-day.ts";
import { answerLines } from "./answer-lines.ts";

it("tells the time that a service counts in seconds, and leaves out what it has nothing for", () => {
  const created = 1_764_590_400;
  const time = localMinute(created * 1000);
  // `id` could be a time but stays bare for its name; `phone`, taken as thousandths, gives
  // 2,025,550 seconds, too early to count.
  const payout = { id: 1_764_590_401, created, updated: created * 1000, amount: 45_000, phone: 2_025_550_123, note: null, tags: [] };
  expect(JSON.parse(answerLines({ data: [payout] }))).toEqual({
    data: [{ id: payout.id, created: `${created} (${time})`, updated: `${created}000 (${time})`, amount: 45_000, phone: payout.phone }],
  });
});
