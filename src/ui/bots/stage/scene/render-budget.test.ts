/*
 * Feeds a table of situations to computeStageRenderBudget and checks the reason, backdrop and pace
 * that come out. Each row changes a few fields of a shared base input. Several rows set two
 * conditions at once, which pins down which rule is asked first.
 */
import { expect, it } from "vitest";
import { computeStageRenderBudget, type StageBudgetInput } from "./render-budget.ts";

/**
 * The quiet base case: a main window without focus, pointer or voice.
 */
const primary: StageBudgetInput = {
  stageId: "own", requestedPreset: "voice_dots", isPrimaryWindow: true, isWindowFocused: false, isHovered: false, isSpeaking: false,
  isListening: false, isDocumentHidden: false, isLowSpecOrMobile: false, activeSecondaryStageIds: [], circuitBreakerThrottled: false,
};
const secondary = { ...primary, isPrimaryWindow: false };
/**
 * The stage's own id is in the list on purpose. It must not count against itself, so only the
 * other one does.
 */
const besideAnother = { ...secondary, activeSecondaryStageIds: ["own", "other"] };

// On the full card both readings are over their limits, and memory names the reason because it is
// tested first. That stage listens, yet gets 24, since on a hot card only speech earns 60.
it.each<[string, StageBudgetInput, reason: string, preset: string, fps: number]>([
  ["nobody sees it", { ...primary, isDocumentHidden: true, isLowSpecOrMobile: true }, "document_hidden", "pure_matte_minimal", 0],
  ["a weak machine has nothing to say", { ...primary, isLowSpecOrMobile: true }, "mobile_low_spec_eco", "pure_matte_minimal", 0],
  ["a weak machine speaks", { ...primary, isLowSpecOrMobile: true, isSpeaking: true }, "mobile_low_spec_eco", "pure_matte_minimal", 60],
  ["the main stage, on a hot card", { ...primary, vramUsedPct: 95, gpuTempC: 90 }, "primary_stage_active", "voice_dots", 24],
  ["the main stage, on a throttled machine", { ...primary, circuitBreakerThrottled: true }, "primary_stage_active", "pure_matte_minimal", 24],
  ["another window in the background", secondary, "secondary_unfocused_static_pause", "voice_dots", 0],
  ["another window at work", { ...secondary, isWindowFocused: true }, "secondary_active_within_budget", "voice_dots", 24],
  ["a third stage under the pointer", { ...besideAnother, isHovered: true }, "max_two_webgl_stages_budget", "pure_matte_minimal", 0],
  ["a third stage that speaks", { ...besideAnother, isSpeaking: true }, "secondary_active_within_budget", "voice_dots", 60],
  ["another window on a full card", { ...secondary, isListening: true, vramUsedPct: 86, gpuTempC: 90 }, "thermal_vram_over_85_secondary_matte", "pure_matte_minimal", 24],
])("%s", (_, input, reason, effectivePreset, targetFpsCap) => {
  // A pace of 0 and the still picture have to go together, so the flag is derived from the pace.
  expect(computeStageRenderBudget(input)).toMatchObject({ reason, effectivePreset, targetFpsCap, pauseToStaticFrame: targetFpsCap === 0 });
});
