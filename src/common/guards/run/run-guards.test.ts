/*
 * Checks the decisions taken around a step of a run: which cloud model may help and for how long,
 * whether the signed-in account permits a click or needs a look, whether a challenge page pauses
 * the agent, and whether a picture of the page is needed. The functions get their facts as plain
 * objects and return a decision, so the tables mostly start from a harmless base and change one or
 * two facts. Where a row changes two, it often shows which of them wins.
 */
import { describe, expect, it } from "vitest";
import { checkAccountMismatchMutation, needsAccountCheck } from "./account-checks.ts";
import { checkChallengeWallPause } from "./challenge-wall.ts";
import { checkPostTeacherLocalCap, decideCloudTeacherStep, resolveCloudTeacherProvider } from "./cloud-teacher.ts";
import { needsVisionScreenshot } from "./vision-need.ts";

describe("the cloud teacher", () => {
  // Several entries are there to be passed over: "claude" has a blank key, "groq" is switched off,
  // and "gemini" holds "managed" in place of a key. Usable are "gemini_byok" and "deepseek".
  const providers = {
    gemini: { apiKey: "managed", defaultModel: "gemini-3.8-flash" },
    claude: { apiKey: " ", defaultModel: "claude-sonnet-4-6" },
    groq: { apiKey: "gsk", defaultModel: "llama", enabled: false },
    gemini_byok: { apiKey: "AIza", defaultModel: "gemini-2.5-flash" },
    deepseek: { apiKey: "sk", defaultModel: "deepseek-chat" },
  };

  // A provider chosen by name keeps its own default model unless another is named. Choosing
  // "claude", whose key is blank, falls back to the automatic choice and drops "claude-opus" too,
  // since that model belongs to the provider that was passed over.
  it.each([
    ["deepseek", "auto", "deepseek", "deepseek-chat", "explicit_byok"],
    ["deepseek", "reasoner", "deepseek", "reasoner", "explicit_byok"],
    ["auto", "auto", "gemini_byok", "gemini-3.8-flash", "auto_byok"],
    ["auto", "Gemini-4", "gemini_byok", "Gemini-4", "auto_byok"],
    ["claude", "claude-opus", "gemini_byok", "gemini-3.8-flash", "auto_byok"],
  ])("chosen as %s with %s is %s with %s", (cloudTeacherProvider, cloudTeacherModel, providerId, modelId, source) => {
    expect(resolveCloudTeacherProvider({ providers, cloudTeacherProvider, cloudTeacherModel }))
      .toEqual({ available: true, providerId, modelId, source });
  });

  // The base is a hit that replays locally, 100 ms short of a stale one: at 4900 the local model
  // goes on, at 5000 the teacher steps in, although staleRepairTimeoutMs is 0.
  const facts = {
    providers, activeProvider: "local", strictLocalOnlyMode: false, cloudTeacherOnHiveMiss: true, preferHumanTeachBeforeCloud: false,
    isOffline: false, maxCloudTeacherSteps: 5, cloudTeacherStepsUsed: 0, hiveBlueprintIsHit: true, consecutiveStallSteps: 1,
    localReplayElapsedMs: 4900, staleRepairTimeoutMs: 0, cloudTeacherAlreadyActive: false,
  };
  // The step limit is held between 1 and 30: 0 leaves 1 step and 50 leaves 30. Having used 7 of 5
  // leaves 0, not -2. The last row is both switched off and offline, and the switch is the reason
  // given.
  it.each<[Partial<typeof facts>, string, string | null, number]>([
    [{}, "local_default_hive_hit", null, 5],
    [{ cloudTeacherAlreadyActive: true }, "teacher_sticky_continuation", "gemini_byok", 5],
    [{ localReplayElapsedMs: 5000 }, "teacher_stale_repair", "gemini_byok", 5],
    [{ hiveBlueprintIsHit: false }, "teacher_miss", "gemini_byok", 5],
    [{ hiveBlueprintIsHit: false, cloudTeacherStepsUsed: 7 }, "step_cap_reached", null, 0],
    [{ hiveBlueprintIsHit: false, maxCloudTeacherSteps: 0 }, "teacher_miss", "gemini_byok", 1],
    [{ maxCloudTeacherSteps: 50, isOffline: true }, "offline", null, 30],
    [{ cloudTeacherOnHiveMiss: false, isOffline: true }, "toggle_disabled", null, 5],
  ])("%j: %s", (change, reason, providerId, stepsRemaining) => {
    expect(decideCloudTeacherStep({ ...facts, ...change })).toMatchObject({ reason, providerId, stepsRemaining, useCloudTeacher: providerId !== null });
  });

  it("leaves the local model a few steps after its last one", () => {
    const run = { maxPostTeacherLocalSteps: 12, cloudTeacherActivatedInTask: true, cloudTeacherStepsUsed: 5, maxCloudTeacherSteps: 5 };
    expect(checkPostTeacherLocalCap({ ...run, postTeacherLocalStepsUsed: 11 })).toEqual({ halted: false, remainingSteps: 1 });
    expect(checkPostTeacherLocalCap({ ...run, postTeacherLocalStepsUsed: 12 })).toMatchObject({ halted: true, remainingSteps: 0 });
    // The local cap counts only once the teacher's steps are used up. With 4 of 5 used, even 99
    // local steps halt nothing, and the full 12 are reported.
    expect(checkPostTeacherLocalCap({ ...run, cloudTeacherStepsUsed: 4, postTeacherLocalStepsUsed: 99 })).toEqual({ halted: false, remainingSteps: 12 });
  });
});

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
  const decision = checkAccountMismatchMutation({ accountStatus: "Mismatch", currentUrl, targetLabel, expectedEmail: "me@shop.test" });
  expect(decision.blocked).toBe(blocked);
  expect(checkAccountMismatchMutation({ accountStatus: "matched", currentUrl, targetLabel })).toEqual({ blocked: false });
});

// A "matched" status without a detected address still needs a look on GitHub. The host has to
// match as a whole, so "github.com.evil.test" doesn't count as GitHub, and localhost is left out
// even on a mismatch.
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

// Wording alone isn't enough: the same "Verify you are human" pauses on a nearly empty page, but
// not ahead of 900 characters of other text. An embedded Turnstile pauses only where title or
// address speak of signing in, and only then is the last value true.
it.each([
  [{ title: "Just a moment..." }, true, false],
  [{ title: "Just a moment with Ana" }, false, false],
  [{ title: "Sign in", hasEmbeddedTurnstile: true }, true, true],
  [{ url: "https://shop.test/users/login?x=1", hasEmbeddedTurnstile: true }, true, true],
  [{ url: "https://shop.test/settings", title: "Settings", hasEmbeddedTurnstile: true }, false, false],
  [{ bodyText: "shop.test\nChecking if the site connection is secure" }, true, false],
  [{ bodyText: "shop.test\nVerify you are human by completing the action below." }, true, false],
  [{ bodyText: `Verify you are human. ${"All about tea. ".repeat(60)}` }, false, false],
  [{ isFullPageChallenge: true }, true, false],
])("%j pauses the agent: %s", (change, shouldPause, isEmbeddedTurnstileLoginGate) => {
  const signs = { url: "", title: "", bodyText: "", isFullPageChallenge: false, hasEmbeddedTurnstile: false, ...change };
  expect(checkChallengeWallPause(signs)).toMatchObject({ shouldPause, isEmbeddedTurnstileLoginGate });
});

it.each([
  [{}, false],
  [{ activeProvider: "openai" }, false],
  [{ activeProvider: "openai", pinnedGoalHiveHitIsHit: false }, true],
  [{ stepHiveHitIsHit: false, liveStepUrl: "http://localhost:3000" }, true],
  [{ consecutiveNoProgressSteps: 2 }, true],
  [{ consecutiveNoProgressSteps: 2, strictLocalOnlyMode: true }, false],
])("%j needs a picture of the page: %s", (change, expected) => {
  // pinnedGoalHiveHitIsHit is left out of the base on purpose of the table: "openai" alone needs
  // no picture, but does once a row sets that field to false.
  const facts = {
    usingCloudTeacher: false, strictLocalOnlyMode: false, liveStepUrl: "https://shop.test/", isChromeErrorPage: false,
    stepHiveHitIsHit: true, consecutiveNoProgressSteps: 0, activeProvider: "local",
  };
  expect(needsVisionScreenshot({ ...facts, ...change })).toBe(expected);
});
