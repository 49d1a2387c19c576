/*
 * Replies in several languages are checked for the names they claim something was done for, then
 * long repetitive input for speed.
 */
import { expect, it } from "vitest";
import { isQuick } from "../../../tests/is-quick.ts";
import { namesListedIn } from "./listed-names.ts";

// The empty results each fail differently: "haven't" marks its sentence as open, "Austin, Texas"
// lacks an "and", weekdays are filtered out, and "found" isn't work done.
it.each([
  ["I've sent the reminders to Emil, Fay and Clara.", [["Emil", "Fay", "Clara"]]],
  ["All three are in the shop's list now: Hanna Berg, Ivo Santos, and June Park.", [["Hanna Berg", "Ivo Santos", "June Park"]]],
  ["Ich habe Emil und Fay erinnert.", [["Emil", "Fay"]]],
  ["Added:\n- **Hanna Berg**, hanna@northwind.test\n- **Ivo Santos**: +1 512 555 0177", [["Hanna Berg", "Ivo Santos"]]],
  ["I've reminded Emil. Fay and Clara haven't paid yet.", []],
  ["I've sent the order to Emil Hart in Austin, Texas.", []],
  ["I've reminded all customers on Monday, Tuesday and Friday.", []],
  ["I've found three teas: Assam, Green Tea and Earl Grey.", []],
])("%j", (reply, lists) => expect(namesListedIn(reply)).toEqual(lists));

it("reads 200 kB of hostile text quickly", () => {
  // Each piece starts a match that repetition keeps from ending, where a pattern could backtrack
  // at length.
  for (const piece of ["A, ", "A ", "A.", "A and ", "- A\n", " ", "I now ", "ich habe "]) expect(isQuick(() => namesListedIn(piece.repeat(200_000 / piece.length))), piece).toBe(true);
});
