// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { FormPlace } from "../../../in-page/sign-in/read-form-place.ts";
import { isKnownSignIn, keepSignIn } from "./known-sign-ins.ts";

/**
 * Neither next nor state has a value of letters only, so withoutJourney drops both, and the first
 * case can come with other ones.
 */
const page = "https://shop.test/login?next=/orders&state=8f3a9d11e6b2";
/**
 * The clock and the count may change, but the line with the price goes into the name as it stands,
 * so 90 and 900 differ.
 */
const form: FormPlace = { cameFrom: "", sendsTo: ["https://shop.test/in"], alsoSends: [], presets: ["Stay here: on"], says: "Sign in\nIt is 09:14. 4 others are here.\nA year costs 90 €" };

it.each<[string, Partial<FormPlace>, string, isKnown: boolean]>([
  ["on another day", { says: form.says.replace("09:14. 4", "17:02. 12") }, "https://shop.test/login?next=/bills/7&state=77aa0c1de2f3", true],
  ["with another text", { says: `${form.says}\nAll orders are deleted` }, page, false],
  ["at another price", { says: form.says.replace("90", "900") }, page, false],
  ["that sends it elsewhere", { sendsTo: ["https://shop.test/join"] }, page, false],
  ["with another box ticked", { presets: ["Renew: on"] }, page, false],
  ["in which somebody has ticked something", { alsoSends: ["Let eve in: on"] }, page, false],
  ["at another place", {}, "https://shop.test/forum/7", false],
])("a form that a look has let sign in is known again, but not one %s", (_case, change, address, isKnown) => {
  // The unchanged form is kept first, so a false case fails by its one change. alsoSends isn't in
  // the name: only the check for its length turns that case down.
  keepSignIn(form, page);
  expect(isKnownSignIn({ ...form, ...change }, address)).toBe(isKnown);
});
