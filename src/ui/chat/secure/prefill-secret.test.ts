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
  ["The password for mill.test is butter-99!x", "mill.test", "", ""],
  ["My new password is butter-99!x", "https://video.test/watch", "", ""],
  ["jobber password butter-99!x", "getjobber.com", "", ""],
])("the form knows what %j is for", (text, url, siteName, username) => {
  const saved = { id: "tea", siteName: "Tea Shop", url: "https://tea.test/login", username: "ana", hasPassword: true, notes: "", updatedAt: 0 };
  dockedBrowserAgent.getCompanyScopedVaultEntries = () => [saved];
  expect(prefillSecret("login", detectTypedSecret(text), { text, currentUrl: "https://video.test/watch?v=1" }))
    .toMatchObject({ url, siteName, username, secret: "butter-99!x" });
});
