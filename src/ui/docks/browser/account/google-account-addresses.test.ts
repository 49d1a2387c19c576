/*
 * Checks the Google account addresses with tables of a starting address and the one expected from
 * it. The first covers where Google returns to, the second the change between the first two
 * accounts, the third the first sign-in. `page` builds the expected address, so redirects within
 * redirects are compared to the letter.
 */
import { expect, test } from "vitest";
import {
  accountChooserAddress, addAccountAddress, firstSignInAddress, otherAccountAddress, signInAgainAddress,
} from "./google-account-addresses.ts";

/**
 * Each level encodes `next` again: in a page within a page, "/" becomes "%2F" and then "%252F".
 */
const page = (name: string, next: string) => `https://accounts.google.com/${name}?hl=en&continue=${encodeURIComponent(next)}`;
const gemini = "https://gemini.google.com/app";
const signIn = "https://accounts.google.com/signin";

// "/u/12" goes, but "/u/12a" stays, since the digits must end at a slash or at the end of the
// path. Text that isn't an address loses the segment and is otherwise kept.
test.each([
  ["https://mail.google.com/mail/u/1/?authuser=1&x=2", "https://mail.google.com/mail/?x=2"],
  ["https://drive.google.com/u/12", "https://drive.google.com/"],
  ["https://drive.google.com/u/12a/b", "https://drive.google.com/u/12a/b"],
  ["no address/u/1/x", "no address/x"],
  [signIn, gemini],
  ["", gemini],
])("from %j Google returns to %j", (url, next) => {
  expect(accountChooserAddress(url)).toBe(page("AccountChooser", next));
  // Adding an account leads through the chooser before it returns to the page.
  expect(addAccountAddress(url)).toBe(page("AddSession", page("AccountChooser", next)));
  expect(signInAgainAddress(url)).toBe(page("Logout", page("ServiceLogin", next)));
});

// Any account but the first leads to 0, so "/u/2" does too. "01" has a leading zero and doesn't
// count as a later account, so it leads to 1.
test.each([
  ["https://gemini.google.com/u/2/app?authuser=2", `${gemini}?authuser=0`],
  [gemini, `${gemini}?authuser=1`],
  ["https://gemini.google.com/u/0/app", `${gemini}?authuser=1`],
  ["https://gemini.google.com/u/1", "https://gemini.google.com/?authuser=0"],
  [`${gemini}?authuser=01`, `${gemini}?authuser=1`],
  [signIn, `${gemini}?authuser=1`],
  ["no address", `${gemini}?authuser=1`],
  ["", `${gemini}?authuser=1`],
])("the other account of %j is at %j", (url, other) => {
  expect(otherAccountAddress(url)).toBe(other);
});

// Only http and https pages are returned to; a file, a page of the account host or no page leads
// to the search home.
test.each([
  ["http://shop.test/u/1/cart", "http://shop.test/cart"],
  ["file:///tmp/x", "https://www.google.com/"],
  [signIn, "https://www.google.com/"],
  ["", "https://www.google.com/"],
])("the first sign-in from %j leads to %j", (url, next) => {
  expect(firstSignInAddress(url)).toBe(page("AccountChooser", next));
});
