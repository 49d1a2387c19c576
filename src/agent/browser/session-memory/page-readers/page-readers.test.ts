/*
 * Checks the readers of page, goal and plan text on small examples, and then their speed on long
 * repetitive text. The examples pack several edge cases into one string, so a changed pattern may
 * break an expectation that seems to be about something else.
 */
import { describe, expect, it } from "vitest";
import { isQuick } from "../../../../../tests/is-quick.ts";
import { extractKeyTargetsFromGoal } from "./key-targets.ts";
import { findMissingMaskedKeySuffixes } from "./masked-keys.ts";
import { extractPageErrorText } from "./page-error-text.ts";
import { extractPlanUrls, findUnvisitedPlanUrls } from "./plan-urls.ts";

// White space is collapsed before the search, and the earliest match wins: the cross comes before
// "Access denied". "Forbiddenness" fails for want of a word boundary.
it.each([
  ["All good. Could  not save\nthe key! Try again", "Could not save the key"],
  ["Done ❌ no such project. Access denied", "❌ no such project"],
  ["The forbiddenness", null],
  ["", null],
])("%j shows the error %j", (text, error) => expect(extractPageErrorText(text)).toBe(error));

describe("extractKeyTargetsFromGoal", () => {
  it.each([
    ["Set the browser maps key and the Turnstile bot secret key", ["browser_maps", "turnstile_secret"]],
    ["Paste the server maps & geocode key", ["server_maps"]],
    ["Set the turnstile site key. Leave the server maps key untouched", ["turnstile_site"]],
    ["The server maps key stays as is", []],
    ["Don't touch the widget. Save the server maps key", ["server_maps"]],
  ])("%s", (goal, kinds) => expect(extractKeyTargetsFromGoal(goal).map(({ kind }) => kind)).toEqual(kinds));

  // The page pattern has to bridge a line break and a bracket, yet must not take a masked key for
  // a missing one.
  it("sees whether the page still lacks the key", () => {
    const [target] = extractKeyTargetsFromGoal("interactive 360");
    expect(target?.writeMatchRe.test("Referrer-locked key")).toBe(true);
    expect(target?.stillUnconfiguredPageRe.test("Interactive 360° Panorama & Fleet Map Browser Key\n(NONE)")).toBe(true);
    expect(target?.stillUnconfiguredPageRe.test("Interactive 360° Panorama & Fleet Map Browser Key ••••a1b2")).toBe(false);
  });
});

/**
 * Holds a section to skip at both ends, one page in two spellings, an example host and a forbidden
 * visit with a curly apostrophe.
 */
const plan = `
## Example
https://never.test/x
## Pages
- Open https://www.app.test/Keys/, then (https://app.test/keys).
- https://app.test/console?project=Blue and https://example.com/x
- Don’t open https://app.test/danger
#### Already confirmed
https://app.test/done`;

it("finds the pages of a plan that nobody has visited", () => {
  const [keys, consolePage] = ["https://www.app.test/Keys/", "https://app.test/console?project=Blue"];
  // The second spelling of the keys page is dropped, and the first is returned as written.
  expect(extractPlanUrls(plan)).toEqual([keys, consolePage]);
  // A visit to the start page covers nothing below it.
  expect(findUnvisitedPlanUrls(plan, ["https://app.test/", "about:blank"])).toEqual([keys, consolePage]);
  // A subdomain and a deeper path cover the keys page, but project "red" doesn't cover "blue".
  expect(findUnvisitedPlanUrls(plan, ["https://eu.app.test/keys/new", "https://app.test/console?project=red"])).toEqual([consolePage]);
  // The project may also stand in the path, as "blue" does here.
  expect(findUnvisitedPlanUrls(plan, ["https://app.test/keys", "https://app.test/p/blue/console"])).toEqual([]);
});

it("finds the masked keys that the saved text lacks", () => {
  // Left out are "-Zz9", saved without its hyphen; "xxxx", a mere filler; "A1B2", a repeat in
  // capitals; "toolong", over five characters; and "abc", behind a single dot.
  const page = "••••a1b2 ***-Zz9 ...xyz1 ••••xxxx ••A1B2 ••••toolong …k-9 •abc";
  expect(findMissingMaskedKeySuffixes(page, "saved: ZZ9")).toEqual(["••••a1b2", "...xyz1", "…k-9"]);
});

/**
 * Brings the readers to one shape, a function of a single text, by filling in the second argument
 * where one is needed.
 */
const readers = {
  extractPageErrorText,
  extractKeyTargetsFromGoal,
  findUnvisitedPlanUrls: (text: string) => findUnvisitedPlanUrls(text, ["https://app.test"]),
  findMissingMaskedKeySuffixes: (text: string) => findMissingMaskedKeySuffixes(text, text.replaceAll("•", " ")),
};
/**
 * Beginnings and fragments of what the patterns look for: repeated, they offer very many places to
 * start a match that may fail late.
 */
const pieces = [
  " ", "-", "a", "1", ".", "/", "•", "…", "*", "❌", "forbidden ", "server maps ", "keep server ", "http://a", "https://app.test/a. ",
  "https://app.test//", "# do ", "••••a", "maps ",
];

it.each(Object.entries(readers))("%s reads 200 kB of hostile text quickly", (_, read) => {
  for (const piece of pieces) {
    const text = piece.repeat(Math.ceil(200_000 / piece.length));
    expect(isQuick(() => read(text)), JSON.stringify(piece)).toBe(true);
  }
});
