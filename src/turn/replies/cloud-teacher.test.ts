/*
 * Checks, with plain objects and direct calls, how a run of the local model gets help from a cloud
 * model: which provider and model are picked, whether a given step goes to them, and how many
 * local steps may follow once their steps are used up. A last table checks when a step needs a
 * picture of the page. The tables of facts lay a small change over a base object, so a row shows
 * just what differs from it.
 */
import { describe, expect, it } from "vitest";
import { checkPostTeacherLocalCap, decideCloudTeacherStep, resolveCloudTeacherProvider } from "./cloud-teacher.ts";
import { needsVisionScreenshot } from "./vision-need.ts";

describe("the cloud teacher", () => {
  // Two of these five can be picked. "gemini" is passed over whatever its key, a blank key counts
  // as none, and groq is switched off. Of the two left, gemini_byok comes before deepseek, and its
  // 2.5 default gives way to gemini-3.8-flash.
  const providers = {
    gemini: { apiKey: "managed", defaultModel: "gemini-3.8-flash" },
    claude: { apiKey: " ", defaultModel: "claude-sonnet-4-6" },
    groq: { apiKey: "gsk", defaultModel: "llama", enabled: false },
    gemini_byok: { apiKey: "AIza", defaultModel: "gemini-2.5-flash" },
    deepseek: { apiKey: "sk", defaultModel: "deepseek-chat" },
  };

  // A requested model goes only to a provider that may know it. "claude" has no usable key, so
  // gemini_byok steps in and "claude-opus" is dropped. With "auto", "deepseek-reasoner" puts its
  // maker first, ahead of gemini_byok.
  it.each([
    ["deepseek", "auto", "deepseek", "deepseek-chat", "explicit_byok"],
    ["deepseek", "reasoner", "deepseek", "reasoner", "explicit_byok"],
    ["auto", "auto", "gemini_byok", "gemini-3.8-flash", "auto_byok"],
    ["auto", "Gemini-4", "gemini_byok", "Gemini-4", "auto_byok"],
    ["claude", "claude-opus", "gemini_byok", "gemini-3.8-flash", "auto_byok"],
    ["auto", "deepseek-reasoner", "deepseek", "deepseek-reasoner", "auto_byok"],
    ["auto", "claude-opus", "gemini_byok", "gemini-3.8-flash", "auto_byok"],
  ])("chosen as %s with %s is %s with %s", (cloudTeacherProvider, cloudTeacherModel, providerId, modelId, source) => {
    expect(resolveCloudTeacherProvider({ providers, cloudTeacherProvider, cloudTeacherModel }))
      .toEqual({ available: true, providerId, modelId, source });
  });

  it("never gets another provider's model", () => {
    // The empty default makes the catalogue's model for claude step in, not the general Gemini
    // fallback.
    const choice = resolveCloudTeacherProvider({ providers: { claude: { apiKey: "sk-ant", defaultModel: "" } } });
    expect(choice).toMatchObject({ providerId: "claude", modelId: expect.stringMatching(/^claude-/) });
  });

  // Just short of every reason to teach: 4900 ms is under the floor of 5000, one stall is under
  // two, and a known workflow covers the step.
  const facts = {
    providers, activeProvider: "local", strictLocalOnlyMode: false, cloudTeacherOnHiveMiss: true, preferHumanTeachBeforeCloud: false,
    isOffline: false, maxCloudTeacherSteps: 5, cloudTeacherStepsUsed: 0, hiveBlueprintIsHit: true, consecutiveStallSteps: 1,
    localReplayElapsedMs: 4900, staleRepairTimeoutMs: 0, cloudTeacherAlreadyActive: false,
  };
  // The first check that fails gives the reason, so the switched-off toggle hides being offline.
  // The cap is held between 1 and 30, and 7 steps used of 5 leave 0, not -2.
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
    // With 4 of 5 teacher steps used, the 99 local ones don't count yet.
    expect(checkPostTeacherLocalCap({ ...run, cloudTeacherStepsUsed: 4, postTeacherLocalStepsUsed: 99 })).toEqual({ halted: false, remainingSteps: 12 });
  });
});

// The base has no pinnedGoalHiveHitIsHit, so the second row leaves it undefined and expects no
// picture; an explicit false brings one.
it.each([
  [{}, false],
  [{ activeProvider: "openai" }, false],
  [{ activeProvider: "openai", pinnedGoalHiveHitIsHit: false }, true],
  [{ stepHiveHitIsHit: false, liveStepUrl: "http://localhost:3000" }, true],
  [{ consecutiveNoProgressSteps: 2 }, true],
  [{ consecutiveNoProgressSteps: 2, strictLocalOnlyMode: true }, false],
])("%j needs a picture of the page: %s", (change, expected) => {
  const facts = {
    usingCloudTeacher: false, strictLocalOnlyMode: false, liveStepUrl: "https://shop.test/", isChromeErrorPage: false,
    stepHiveHitIsHit: true, consecutiveNoProgressSteps: 0, activeProvider: "local",
  };
  expect(needsVisionScreenshot({ ...facts, ...change })).toBe(expected);
});
