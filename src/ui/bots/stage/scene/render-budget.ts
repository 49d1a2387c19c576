/*
 * Decides from a snapshot of conditions how a stage may draw, without keeping state or reading
 * anything else. The rules are asked in a fixed order and the first that fits wins: hidden
 * document, weak machine, main window, then the stricter rules for other windows. Two ready-made
 * paces, moving and still, are spread into the answer, and later fields override them. The reason
 * names the rule that decided.
 */
import type { StageBackdropPreset } from "./stage-backdrop.ts";

export interface StageBudgetInput {
  stageId: string;
  requestedPreset: StageBackdropPreset;
  isPrimaryWindow: boolean;
  isWindowFocused: boolean;
  isHovered: boolean;
  isSpeaking: boolean;
  isListening: boolean;
  isDocumentHidden: boolean;
  isLowSpecOrMobile: boolean;
  /** Of all windows. */
  activeSecondaryStageIds: readonly string[];
  vramUsedPct?: number | undefined;
  gpuTempC?: number | undefined;
  circuitBreakerThrottled: boolean;
}

export interface StageRenderBudget {
  effectivePreset: StageBackdropPreset;
  /** One still picture, and no more. */
  pauseToStaticFrame: boolean;
  targetFpsCap: 0 | 24 | 60;
  /**
   * Tells of heat or throttling, even where the stage stands still for another reason.
   */
  thermalDowngraded: boolean;
  /**
   * Not the same as standing still: an idle stage on a weak machine is still, but not paused by
   * the budget.
   */
  budgetPaused: boolean;
  reason: string;
}

/** The main window's, and one more. */
const maxWebGlStages = 2;
/**
 * Only values above count: 85 is fine, 86 is hot. The same goes for the temperature.
 */
const vramHotThresholdPct = 85;
const gpuHotThresholdC = 80;

const matte = "pure_matte_minimal";

/** Whether a stage moves, how fast, and before what. */
export function computeStageRenderBudget(input: StageBudgetInput): StageRenderBudget {
  const { requestedPreset, isSpeaking, isListening, isHovered, circuitBreakerThrottled } = input;
  // Focus is left out: it keeps another window's stage moving, but at 24 rather than 60.
  const isInUse = isSpeaking || isListening || isHovered;
  const moving = { pauseToStaticFrame: false, targetFpsCap: isInUse ? 60 : 24, thermalDowngraded: false, budgetPaused: false } as const;
  const still = { pauseToStaticFrame: true, targetFpsCap: 0, thermalDowngraded: false, budgetPaused: true } as const;

  if (input.isDocumentHidden) return { ...still, effectivePreset: matte, reason: "document_hidden" };
  // The backdrop is always plain here. The pointer alone gives 24, speaking or listening 60, and
  // without any of them the stage stands still.
  if (input.isLowSpecOrMobile) {
    // There each picture costs what the owner's own work needs.
    const pace = isInUse ? ({ ...moving, targetFpsCap: isSpeaking || isListening ? 60 : 24 } as const) : { ...still, budgetPaused: false };
    return { ...pace, effectivePreset: matte, reason: "mobile_low_spec_eco" };
  }
  // Everything below is for the main window, which ignores memory and temperature. Only the
  // circuit breaker takes its backdrop away, and the pace stays.
  if (!input.isPrimaryWindow) return budgetOfSecondary(input, moving, still);
  return {
    ...moving,
    effectivePreset: circuitBreakerThrottled ? matte : requestedPreset,
    thermalDowngraded: circuitBreakerThrottled,
    reason: "primary_stage_active",
  };
}

type Pace = Omit<StageRenderBudget, "effectivePreset" | "reason">;

function budgetOfSecondary(input: StageBudgetInput, moving: Pace, still: Pace): StageRenderBudget {
  const { requestedPreset, isWindowFocused, isHovered, isSpeaking, isListening } = input;
  const heat = heatOf(input);
  const thermalDowngraded = heat !== null;
  const effectivePreset = heat ? matte : requestedPreset;
  // Asked before the count of stages, so an idle stage keeps its own backdrop, as a still picture,
  // unless there is heat.
  if (!isWindowFocused && !isHovered && !isSpeaking && !isListening) {
    return { ...still, effectivePreset, thermalDowngraded, reason: "secondary_unfocused_static_pause" };
  }
  // The list holds this stage's own claim too, once it has one. Counting it would stop the stage
  // for its own sake.
  const others = input.activeSecondaryStageIds.filter((id) => id !== input.stageId);
  // The main window takes one of the two places, so a single other claim is enough. It holds back
  // a stage that is only hovered or listening; focus or speech gets past.
  if (others.length >= maxWebGlStages - 1 && !isWindowFocused && !isSpeaking) {
    return { ...still, effectivePreset: matte, thermalDowngraded, reason: "max_two_webgl_stages_budget" };
  }
  // The fields after the spread win over those in moving, so a hot stage that is hovered or
  // listening drops from 60 to 24.
  if (heat) return { ...moving, effectivePreset, thermalDowngraded, targetFpsCap: isSpeaking ? 60 : 24, reason: heat };
  return { ...moving, effectivePreset, reason: "secondary_active_within_budget" };
}

/** Why the graphics processor needs a rest, if it does. */
function heatOf({ vramUsedPct = 0, gpuTempC = 0, circuitBreakerThrottled }: StageBudgetInput): string | null {
  // A missing reading counts as 0 and one that is not finite is passed over, so neither slows a
  // stage. Memory comes before temperature, and the circuit breaker last.
  if (Number.isFinite(vramUsedPct) && vramUsedPct > vramHotThresholdPct) return "thermal_vram_over_85_secondary_matte";
  if (Number.isFinite(gpuTempC) && gpuTempC > gpuHotThresholdC) return "thermal_gpu_over_80c_secondary_matte";
  return circuitBreakerThrottled ? "circuit_breaker_secondary_matte" : null;
}
