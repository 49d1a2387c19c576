// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { humanControlHandoff } from "#agent/browser/handoff/human-control-handoff.ts";
import { handBackBrowser } from "./hand-back-browser.ts";

// The refused rows are near misses: a question, a denial, an order, and a sign-in that went wrong.
it.each([
  ["Done, thanks!", true], ["I'm signed in now", true], ["I am signed in to Jobber", true], ["Logged in as ana@tea.example.", true],
  ["Signed in with my Google account. Now open the invoices", true], ["Captcha hab ich gelöst", true],
  ["Is it done?", false], ["I'm not done yet", false], ["Put in the code 1234", false], ["I am signed in to the wrong account", false],
])("%j gives the browser back: %s", (text, isThrough) => {
  dockedBrowserAgent.setControlMode("user");
  handBackBrowser("chat", text);
  // The stage is checked and not what handBackBrowser returns, which is false also when the
  // browser was handed back while no turn is running.
  expect(humanControlHandoff.getSnapshot().stage).toBe(isThrough ? "SETTLING" : "HUMAN_CONTROL");
  // The rows share one agent, so a row that leaves the owner in control must not pass that on to
  // the next.
  dockedBrowserAgent.setControlMode("agent");
});
