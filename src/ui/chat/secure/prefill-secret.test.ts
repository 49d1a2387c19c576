// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { prefillSecret, readSignInPage } from "./prefill-secret.ts";
import { detectTypedSecret } from "./typed-secret.ts";

const page = { url: "https://shop.test/", siteName: "Tea Shop", email: "ana@tea.test", hasPasswordInput: true, has2faPrompt: false };

it.each([
  ["a sign-in page", "https://shop.test/login", page, "Tea Shop", "ana@tea.test"],
  ["another site", "https://mail.test/", page, "", ""],
  ["a page without a sign-in", "https://shop.test/", { ...page, email: "", hasPasswordInput: false }, "", ""],
  ["the shop's own address", "https://shop.test/login", { ...page, email: "help@shop.test" }, "Tea Shop", ""],
])("the form for a login takes over what %s tells", async (_case, url, shown, siteName, username) => {
  dockedBrowserAgent.detectActivePageAuthContext = async () => shown;
  expect(await readSignInPage(url)).toEqual({ siteName, username });
});

it.each([
  ["The new password of Tea Shop is butter-99!x", "https://tea.test/login", "Tea Shop", "ana"],
  ["The password for mill.test/wp-admin is butter-99!x", "mill.test/wp-admin", "", ""],
  ["I have mill.test and lamps (http://lamps.test, ben@lamps.test password: butter-99!x)", "http://lamps.test", "", "ben@lamps.test"],
  ["My new password is butter-99!x", "https://video.test/watch", "", ""],
  ["jobber password butter-99!x", "getjobber.com", "", ""],
  ["My Maple password is butter-99!x", "https://maple.test/", "Maple", ""],
  ["My Maple Ads password is butter-99!x", "https://ads.test/", "Maple Ads", "bob"],
])("the form knows what %j is for", (text, url, siteName, username) => {
  const saved = (savedAs: string, address: string, owner: string) =>
    ({ id: `${savedAs} ${owner}`, siteName: savedAs, url: address, username: owner, hasPassword: true, notes: "", updatedAt: 0 });
  Object.assign(dockedBrowserAgent, { vaultEntries: [
    saved("Tea Shop", "https://tea.test/login", "ana"), saved("Maple", "https://maple.test/", "ana"), saved("Maple", "https://maple.test/", "bob"),
    saved("Maple Ads", "https://ads.test/", "bob"),
  ] });
  expect(prefillSecret("login", detectTypedSecret(text), { text, currentUrl: "https://video.test/watch?v=1" }))
    .toMatchObject({ url, siteName, username, secret: "butter-99!x" });
});

it.each([
  ["My Stripe test key is sk_test_aB3dE5gH7jK9mN1pQ3sT5vW7", "stripe.com"],
  ["Use the key sk_test_aB3dE5gH7jK9mN1pQ3sT5vW7", "http://localhost:3000/settings"],
])("the form knows where the key of %j is from", (text, url) => {
  expect(prefillSecret("api_key", detectTypedSecret(text), { text, currentUrl: "http://localhost:3000/settings?tab=pay" })).toMatchObject({ url });
});
