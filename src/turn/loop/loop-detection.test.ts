/*
 * Checks with tables of cases when a run counts as stuck, when two addresses are one page, when a
 * step's text is a stall, and what chat a continued run still sees. Steps come from small
 * builders, and both detectors get the list's last step as the current one and the rest as earlier
 * ones. The closing block feeds very long texts to the same code and wants it quick.
 */
import { describe, expect, it } from "vitest";
import { canonicalizeUrlForLoop } from "#knowledge/sites/loop-address.ts";
import { isQuick } from "../../../tests/is-quick.ts";
import { filterHistoryForContinuation } from "../prepare/continuation-history.ts";
import { detectSameUrlNoProgress, detectUrlPingPong, isStallObservation, type LoopStepRecord } from "./loop-detection.ts";

const step = (change: Partial<LoopStepRecord> = {}): LoopStepRecord => ({
  url: "https://shop.test/cart", tool: "click", target: "#1", didMeaningfulWriteOrCapture: false, didStallOrFail: false, ...change,
});
const times = (count: number, change?: Partial<LoopStepRecord>) => Array.from({ length: count }, () => step(change));
const read = { tool: "read_page", target: "" };
const stalled = { didStallOrFail: true };
const saved = step({ didMeaningfulWriteOrCapture: true });

// The walk goes back from the newest step and ends at a save or another page, so five readings, a
// save and three readings count as three, below the minimum of four. Twenty equal clicks are cut
// to 16 and still only warn: without stalls or readings, repetition alone doesn't halt. Three
// refusals among ten clicks do.
it.each([
  ["three readings", times(3, read), "none"],
  ["four readings", times(4, read), "warn"],
  ["eight readings", times(8, read), "halt"],
  ["eight readings with a save between", [...times(5, read), saved, ...times(3, read)], "none"],
  ["eight readings of two pages", [...times(5, { ...read, url: "https://shop.test/" }), ...times(3, read)], "none"],
  ["six clicks on one thing", times(6), "warn"],
  ["twenty clicks on one thing", times(20), "warn"],
  ["twenty clicks on ever other things", Array.from({ length: 20 }, (_, index) => step({ target: `#${index}` })), "none"],
  ["ten clicks, three of them refused", [...times(7), ...times(3, stalled)], "halt"],
])("on one page, %s", (_case, steps, level) => {
  expect(detectSameUrlNoProgress(steps.slice(0, -1), steps.at(-1) ?? step()).level).toBe(level);
});

it("says what a run is stuck with", () => {
  const url = "https://shop.test/cart/?a=1#b";
  // Nine clicks and one reading make 10 steps with 9 repeats and 9 stalls, enough to halt.
  expect(detectSameUrlNoProgress(times(9, { url, ...stalled }), step({ url, ...read }))).toEqual({
    level: "halt",
    reason: 'Detected 10 consecutive non-progressing steps on "https://shop.test/cart" (repeated "click #1" 9x, 9 guard/validation stalls, 1 scroll/read checks).',
    sameUrlCount: 10, maxRepeatedActionCount: 9, stallCount: 9,
  });
});

// Letters are pages in order of visit. ABAB gives 4 hops with B seen twice, a warning; ABABA gives
// 5 hops with A seen three times, a halt. AABBA shrinks to 3 hops, too few to judge.
it.each([
  ["ABAB", "warn"],
  ["ABABA", "halt"],
  ["AABBA", "none"],
  ["AB*ABA", "none"],
  ["ABCDEF", "none"],
  ["ABCADAEA", "halt"],
])("between pages, %s", (pages, level) => {
  // A letter and the star after it become one saving step. The random parameter makes neighbouring
  // addresses differ as text, so only the canonical form can join them.
  const steps = [...pages.replaceAll(/.\*/g, "*")].map((page) =>
    page === "*" ? saved : step({ url: `https://shop.test/${page}?utm_source=${Math.random()}` }),
  );
  expect(detectUrlPingPong(steps.slice(0, -1), steps.at(-1) ?? step()).level).toBe(level);
});

it.each([
  ["https://Shop.test/a//?b=2&a=1&UTM_Source=x#top", "https://shop.test/a?a=1&b=2"],
  ["https://shop.test", "https://shop.test/"],
  ["about:blank#a", "about:blank"],
  ["shop#a", "shop"],
  ["", ""],
])("%s is the page %s", (url, canonical) => expect(canonicalizeUrlForLoop(url)).toBe(canonical));

// Words after the snapshot's heading count only inside the alerts, and these end at the next "[",
// so the last row's "is required" is page text.
it.each([
  ["✅ Clicked.\n[LIVE PAGE SNAPSHOT]:\nBlocked senders", false],
  ["The click was refused.\n[LIVE PAGE SNAPSHOT]:", true],
  ["✅ Saved.\n[LIVE PAGE SNAPSHOT]:\n[ACTIVE PAGE ALERTS]:\nName is required\n", true],
  ["✅ Saved.\n[LIVE PAGE SNAPSHOT]:\n[ACTIVE PAGE ALERTS]:\nNo APIs selected\n", true],
  ["✅ Saved.\n[LIVE PAGE SNAPSHOT]:\n[ACTIVE PAGE ALERTS]: Saved [TEXT] A name is required", false],
])("%j is a stall: %s", (observation, expected) => expect(isStallObservation(observation)).toBe(expected));

it("shows a continued run no interruption", () => {
  const chat: [id: string, role: "user" | "assistant", content: string][] = [
    ["1_u", "user", "Book a room"], ["2_a", "assistant", "I look."],
    ["3_u", "user", " Stop! "], ["4_su", "user", "x"], ["5_a", "assistant", "Stopped immediately."],
    ["6_u", "user", "Ask Zerudoravoz for help"], ["7_a", "assistant", "It says hello."],
    ["8_u", "user", "Stop at noon"], ["9_a", "assistant", "Yes."], ["10_a", "assistant", "Everything's running smoothly!"],
    ["11_a", "assistant", "Shall I cancel the room, or take Saturday?"], ["12_u", "user", "Cancel"], ["13_a", "assistant", "Nothing is booked."],
  ];
  const messages = chat.map(([id, role, content]) => ({ id, role, content }));
  const kept = (prompt: string) => filterHistoryForContinuation(messages, prompt).map(({ id }) => id).join(" ");
  // "Stop at noon" stays because it says more than stop, and "Cancel" because it answers the
  // question before it.
  expect(kept("continue")).toBe("1_u 2_a 8_u 9_a 11_a 12_u 13_a");
  expect(kept("get help from the web AI")).toBe("1_u 2_a 6_u 7_a 8_u 9_a 10_a 11_a 12_u 13_a");
  expect(kept("start a fresh run")).toBe("");
});

describe("200 kB of hostile text", () => {
  // Equal neighbours are skipped, so the walk canonicalizes this address once, not 21 times.
  const asStep = (url: string) => detectUrlPingPong(times(20, { url }), step({ url }));
  const asChat = (content: string) => filterHistoryForContinuation([{ id: content, role: "user", content }], content);
  it.each([isStallObservation, canonicalizeUrlForLoop, asStep, asChat])("%o stays quick", (read) => {
    // An alert heading that never closes would be costly to search without the limit of 200
    // characters in its pattern.
    for (const piece of [" ", "\n", "/", "a&", "[ACTIVE PAGE ALERTS", "[", "stop", "ask web ", "the "]) {
      const text = `https://shop.test/?${piece.repeat(200_000 / piece.length)}x`;
      expect(isQuick(() => read(text)), JSON.stringify(piece)).toBe(true);
    }
  });
});
