// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createDockedBrowserAgent } from "../core/docked-browser-agent.ts";
import { evaluateAutoResume, type HandoffProbe } from "./auto-resume.ts";
import { startHandoffWatch } from "./handoff-watch.ts";
import { humanControlHandoff as handoff, settleMs } from "./human-control-handoff.ts";

/**
 * Passes each check once the hands have rested long enough, so a case below needs to name only
 * what differs from it.
 */
const signedIn: HandoffProbe = {
  url: "https://shop.test/home", hasVisiblePasswordInput: false, hasVisibleOtpOrMfaInput: false, hasVisibleConsentButton: false,
  navigatedAfterTakeover: true,
};

// The faked clock covers `Date.now()` as well, so the watch's idle time grows with the timers that
// a test advances.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

// Each row has its name, the change to `signedIn`, the idle time and whether the agent may go on.
// The 9000 leaves the hands out of the question, so the change alone decides. In the row with the
// captcha, the page and the cookies have both moved on, and the frame still holds the browser.
it.each<[string, Partial<HandoffProbe>, number, boolean]>([
  ["signed in, hands at rest", {}, 2500, true],
  ["hands still busy", {}, 2499, false],
  ["a code is asked for", { hasVisibleOtpOrMfaInput: true }, 9000, false],
  ["a captcha stands there", { frameUrls: ["https://newassets.hcaptcha.com/captcha/v1/x"], cookiesChanged: true }, 9000, false],
  ["an invisible captcha", { frameUrls: ["https://www.google.com/recaptcha/api2/anchor?k=1&size=invisible"] }, 9000, true],
  ["same page", { handoffEnteredPath: "/login", currentPath: "/login" }, 9000, false],
  ["same page, new session", { navigatedAfterTakeover: false, changedCookieNames: ["_ga", "PHPSESSID"] }, 9000, true],
  ["same page, new tracker", { navigatedAfterTakeover: false, changedCookieNames: ["_hjSession_1"], cookiesChanged: true }, 9000, false],
])("%s", (_, change, systemIdleMs, canAutoResume) => {
  // The 10 can't get below the floor of 2500, which is why 2499 still fails.
  const facts = { stage: "HUMAN_CONTROL", systemIdleMs, probe: { ...signedIn, ...change }, minIdleMs: 10 } as const;
  expect(evaluateAutoResume(facts).canAutoResume).toBe(canAutoResume);
});

it("hands the browser over and back in stages, and tells only what changes", () => {
  const told = vi.fn();
  const stop = handoff.subscribe(({ stage }) => told(stage));
  // While the agent has the browser, a tick only notes the idle time. The list of stages below
  // therefore doesn't start with AGENT_ACTIVE.
  expect(handoff.tickAutoResumeCheck(10, signedIn, 0)).toMatchObject({ stage: "AGENT_ACTIVE", lastSystemIdleMs: 10 });
  handoff.enterHumanControl("User took control on Shop", 1000);
  // Accounts for the second HUMAN_CONTROL in that list: the stage stays, but the snapshot now
  // waits for the owner's click.
  expect(handoff.tickAutoResumeCheck(9000, { ...signedIn, hasVisiblePasswordInput: true }, 2000)).toMatchObject({
    stage: "HUMAN_CONTROL", reason: "User took control on Shop", waitingForExplicitHandback: true,
  });
  handoff.tickAutoResumeCheck(9000, signedIn, 3000);
  // Settling goes by the clock, not by the hands: with 20 ms of rest, it still holds at 4199 and
  // ends at 4200.
  expect(handoff.tickAutoResumeCheck(20, signedIn, 3000 + settleMs - 1).stage).toBe("SETTLING");
  expect(handoff.tickAutoResumeCheck(20, signedIn, 3000 + settleMs)).toMatchObject({ stage: "AGENT_ACTIVE", reason: null, enteredHumanAt: null });
  expect(handoff.handBackToAgent(5000).stage).toBe("SETTLING");
  handoff.completeSettlingImmediately();
  expect(told.mock.calls.flat()).toEqual(["HUMAN_CONTROL", "HUMAN_CONTROL", "SETTLING", "AGENT_ACTIVE", "SETTLING", "AGENT_ACTIVE"]);
  stop();
});

it("takes the browser back after a sign-in, but not from an owner who only looks around", async () => {
  const agent = createDockedBrowserAgent();
  const stop = startHandoffWatch(agent);
  let page = { ...signedIn, frameUrls: [], cookieNames: ["sid"] };
  // Reads `page` at the time of the call, so a new value shows at the watch's next look.
  agent.execScriptInPage = async () => ({ ok: true, value: page });
  const takeOver = () => {
    // Set before the handoff starts, as the watch then notes this address as the place to get away
    // from.
    agent.currentUrl = "https://shop.test/login";
    agent.setControlMode("user");
    handoff.enterHumanControl();
  };

  takeOver();
  // The page stands at another address than the one noted, but no sign-in was seen, so a whole
  // minute of rest changes nothing.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(agent.controlMode).toBe("user");
  handoff.handBackToAgent();
  await vi.advanceTimersByTimeAsync(settleMs);
  expect(agent.controlMode).toBe("agent");

  takeOver();
  page = { ...page, hasVisiblePasswordInput: true };
  await vi.advanceTimersByTimeAsync(10_000);
  expect(agent.controlMode).toBe("user");
  // He looks for his phone, or reads what a service wants to know of him.
  for (const url of ["https://shop.test/login/handy", "https://accounts.shop.test/zustimmung"]) {
    // Neither page shows a field, and both have left the noted place. They are held because their
    // addresses count as further steps of the sign-in.
    page = { ...signedIn, frameUrls: [], cookieNames: ["sid"], url };
    await vi.advanceTimersByTimeAsync(10_000);
    expect(agent.controlMode).toBe("user");
  }
  // The "/login" in the query must not count as a sign-in page: the watch cuts the query off
  // before it judges the address.
  page = { ...signedIn, frameUrls: [], cookieNames: ["sid"], url: `${signedIn.url}?from=/login` };
  dispatchEvent(new Event("keydown"));
  await vi.advanceTimersByTimeAsync(2000);
  expect(agent.controlMode).toBe("user");
  // The looks come once a second. At 2000 ms after the key the rest is too short, at 3000 it is
  // enough, and with 1200 for settling the agent has the browser at 4200, before these 5000 are
  // over.
  await vi.advanceTimersByTimeAsync(3000);
  expect(agent.controlMode).toBe("agent");

  // The code for it comes by mail.
  const [mailbox, shop] = [agent.addTab({ url: "https://mail.test/inbox" }), agent.addTab({ url: "https://shop.test/login" })];
  takeOver();
  page = { ...page, hasVisibleOtpOrMfaInput: true };
  // Gives the watch time to see the code field and to remember this tab as the one of the sign-in,
  // before the owner leaves it.
  await vi.advanceTimersByTimeAsync(2000);
  await agent.switchTab(mailbox.id, { userInitiated: true });
  // By itself this would look like a finished sign-in: no field, another address, hands at rest.
  // The watch waits because the shop's tab is still open.
  page = { ...signedIn, frameUrls: [], cookieNames: [], url: mailbox.url };
  await vi.advanceTimersByTimeAsync(10_000);
  expect(agent.controlMode).toBe("user");
  await agent.switchTab(shop.id, { userInitiated: true });
  page = { ...signedIn, frameUrls: [], cookieNames: ["sid"] };
  await vi.advanceTimersByTimeAsync(5000);
  expect(agent.controlMode).toBe("agent");

  // In a dialog, the address stays.
  takeOver();
  page = { ...page, url: agent.currentUrl, hasVisiblePasswordInput: true };
  await vi.advanceTimersByTimeAsync(10_000);
  // A field that goes away proves nothing while the address and the cookies are the same: he may
  // just have closed the dialog.
  page = { ...page, hasVisiblePasswordInput: false };
  await vi.advanceTimersByTimeAsync(10_000);
  expect(agent.controlMode).toBe("user");
  // "sid" was there at the first look, so only "auth_token" is new, and its name is that of a
  // session.
  page = { ...page, cookieNames: ["sid", "auth_token"] };
  await vi.advanceTimersByTimeAsync(5000);
  expect(agent.controlMode).toBe("agent");
  stop();
});
