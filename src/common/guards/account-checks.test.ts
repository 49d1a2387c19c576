/*
 * Checks when a click is held back under the wrong account, and when the account must be looked up
 * first. Both tables cover local servers, which are exempt even on a mismatch.
 */
import { expect, it } from "vitest";
import { checkAccountMismatchMutation, needsAccountCheck } from "./account-checks.ts";

// The second label hides a soft hyphen in "Create" and must still count. "Switch account to save"
// holds a changing word too, but switching accounts is let through first.
it.each([
  ["Create API key", "https://console.cloud.google.com/", true],
  ["Cr\u00adeate key", "https://shop.test/", true],
  ["Create service account", "https://console.cloud.google.com/", true],
  ["Delete account", "https://shop.test/", true],
  ["Create API key", "http://localhost:3000/", false],
  ["Switch account to save", "https://shop.test/", false],
  ["Use another account", "https://shop.test/", false],
  ["ana@shop.test — billing", "https://shop.test/", false],
  ["Account", "https://shop.test/", false],
])("under the wrong account, a click on %s at %s is blocked: %s", (targetLabel, currentUrl, blocked) => {
  // The capital M shows that the status is compared without regard to case.
  const decision = checkAccountMismatchMutation({ accountStatus: "Mismatch", currentUrl, targetLabel, expectedEmail: "me@shop.test" });
  expect(decision.blocked).toBe(blocked);
  expect(checkAccountMismatchMutation({ accountStatus: "matched", currentUrl, targetLabel })).toEqual({ blocked: false });
});

// A host counts as sensitive only if it equals a listed one or ends in a dot and that name, so
// github.com.evil.test doesn't.
it.each([
  [{ currentUrl: "https://github.com/x", accountStatus: "matched", detectedEmails: [] }, true],
  [{ currentUrl: "https://github.com/x", accountStatus: "matched", detectedEmails: ["me@shop.test"] }, false],
  [{ currentUrl: "https://github.com.evil.test/x" }, false],
  [{ currentUrl: "https://shop.test/", expectedEmail: "me@shop.test" }, true],
  [{ currentUrl: "http://localhost:3000/", accountStatus: "mismatch" }, false],
  [{ currentUrl: "", postLoginJustCompleted: true }, true],
])("%j needs a look at the account: %s", (change, expected) => {
  expect(needsAccountCheck({ postLoginJustCompleted: false, viewMode: "compact", detectedEmails: [], ...change })).toBe(expected);
});
