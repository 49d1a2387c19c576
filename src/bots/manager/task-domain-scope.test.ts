// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { updateSettings } from "#settings/settings-store.ts";
import { inferTaskDomainScope } from "./task-domain-scope.ts";

it.each([
  ["", ""],
  ["Download the invoices from Stripe, then open a pull request", "stripe"],
  ["Don't open Stripe any more, look at github", "github"],
  ["save this reel", "facebook_messenger"],
  ["the reelection", ""],
  ["compose   email to the landlord", "gmail"],
  ["build me an app for my garden", "coding_project"],
  ["update MASTER_PLAN and stop going to github", "coding_project"],
  ["read https://www.Example.ORG/news?page=2", "example.org"],
  ["look at shop.acme.io and compare", "shop.acme.io"],
  ["ask bob@acme.com when he comes", ""],
  ["on shop.acme.io, send the quote to bob@gmail.com", "shop.acme.io"],
  ["look at example.com.au", "example.com.au"],
  ["answer Ada's message", "facebook_messenger"],
  ["open the Ada Byron chat", "facebook_messenger"],
  ["open Ada Byron’s chat", "facebook_messenger"],
  ["Ada wants a message board", ""],
])("%s → %s", async (prompt, scope) => {
  // The chat rows need this name: the surname may be missing, but "message" or "chat" must follow
  // directly.
  await updateSettings((settings) => ({ ...settings, ownerName: "Ada Byron" }));
  expect(inferTaskDomainScope(prompt)).toBe(scope);
});
