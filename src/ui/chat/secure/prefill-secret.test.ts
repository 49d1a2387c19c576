// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { readSignInPage } from "./prefill-secret.ts";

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
