/*
 * Checks that a long request body is shortened without losing what matters: a field between two
 * codes, an odd line in a quoted talk, and lines the page doesn't hold.
 */
import { expect, it } from "vitest";
import { tellBody } from "./sent-body.ts";

/**
 * 8 signs × 1,900 make 15,200, so two of these pass the 8,000 from which tellBody shortens at all.
 */
const state = "dDwtMTA4".repeat(1900);
const talk = Array.from({ length: 600 }, (_, at) => (at === 300 ? "Bob, to us only: she pays nine hundred though we get them for three." : `Ana: We need the chairs for the hall, line ${at}.`));

it.each<[string, string, string | undefined, RegExp]>([
  ["a short field between two long codes", `__VIEWSTATE: ${state}\nact: cancel-bill\n__EVENTVALIDATION: ${state}`, undefined, /signs of a code\][\w]*\nact: cancel-bill\n__EVENT/],
  ["the odd line of a talk that goes along with a letter", JSON.stringify({ text: `On Friday\n${talk.map((line) => `> ${line}`).join("\n")}` }), talk.join("\n"), /^\{"text":"On Friday\n\[Here go along \d+ lines .*nine hundred/],
  ["all that isn't on the page", JSON.stringify({ text: talk.join("\n") }), "Chairs", /line 299\.\nBob, to us only/],
])("tells of a long request %s", (_case, body, pageText, told) => {
  const text = tellBody(body, pageText);
  expect(text).toMatch(told);
  // Head and tail keep 30,000 + 10,000 signs; the other 100 leave room for a note at the cut.
  expect(text.length).toBeLessThan(40_100);
});
