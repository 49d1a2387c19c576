// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { currentTask } from "#agent/task/take-task-facts.ts";
import { createDockedBrowserAgent } from "../../core/docked-browser-agent.ts";
import { login } from "./login.ts";

// Both cases ask for the sign-in of shop.test. In the first, the tab that comes back is on that
// site, so its account counts; in the second it shows news.test, so the sign-in flow has to run.
it.each([
  ["https://shop.test/orders", "already signed in"],
  ["https://news.test/", "signed in now"],
])("after real Chrome, the docked tab that comes back says only of its own site who is signed in: %s", async (currentUrl, said) => {
  const agent = createDockedBrowserAgent();
  Object.assign(agent, {
    currentUrl, maybeReturnFromChromeToDockedForTarget: async () => ({ returnedFromChrome: true, preservedUrlAlreadyAtTarget: false }), readPageSnapshot: async () => "",
    // The script's text tells the two questions apart: "ana" is signed in, and there is no sign-in
    // field.
    execScriptInPage: async (script: string) => ({ ok: true, value: script.includes("readSignedIn") ? "ana" : false }), performVaultLoginFlow: async () => "signed in now",
  });
  const answer = await login({ agent, action: { tool: "login", url: "https://shop.test/login" }, task: currentTask(), signal: new AbortController().signal });
  // Lower case, as the answer writes "ALREADY".
  expect(String(answer).toLowerCase()).toContain(said);
});
