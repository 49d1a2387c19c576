/*
 * Gathers what the budget depends on, such as voice, focus, pointer, visibility, machine and other
 * windows' stages, and tells the caller the result. Every source leads to the same look, which
 * reads all conditions afresh instead of trusting the event. From the result it also claims or
 * gives up this stage's place among the secondary ones. A timer renews the claim and notices when
 * those of others have run out.
 */
import { deviceSpecMonitor } from "#models/local/device-spec-monitor.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { computeStageRenderBudget, type StageRenderBudget } from "./render-budget.ts";
import { secondaryStageCoordinator } from "./secondary-stages.ts";
import type { StageBackdropPreset } from "./stage-backdrop.ts";
import { isDrawnWithoutCard } from "./stage-context.ts";

interface WatchedStage {
  /** What the pointer has to be on. */
  element: HTMLElement;
  stageId: string;
  isPrimaryWindow: boolean;
  /**
   * A function, because the owner may choose another backdrop while the stage is being followed.
   */
  getPreset: () => StageBackdropPreset;
}

/** A claim holds for a little more than twice as long. */
const claimEveryMs = 5000;

export function isLowSpecStage(): boolean {
  const { isLiteMode, isMobileOrTablet } = deviceSpecMonitor.getState();
  return isLiteMode || isMobileOrTablet || isDrawnWithoutCard();
}

/** Tells what a stage may do, now and whenever that may have changed. Gives back what ends it. */
export function followStageBudget({ element, stageId, isPrimaryWindow, getPreset }: WatchedStage, tell: (budget: StageRenderBudget) => void): () => void {
  // One abort takes all the DOM listeners away at once. The other subscriptions each have their
  // own stop.
  const end = new AbortController();
  const { signal } = end;
  // Kept here because it is learned only from the enter and leave events; the rest can be asked
  // for at any time.
  let isHovered = false;
  let isClaimed = false;

  function look(): void {
    const { isSpeaking, isListening } = botVoiceEngine.getStatus();
    const budget = computeStageRenderBudget({
      stageId, requestedPreset: getPreset(), isPrimaryWindow, isHovered, isSpeaking, isListening,
      isWindowFocused: document.hasFocus(),
      isDocumentHidden: document.hidden,
      isLowSpecOrMobile: isLowSpecStage(),
      activeSecondaryStageIds: secondaryStageCoordinator.getActiveSecondaryStageIds(),
      ...secondaryStageCoordinator.getThermalSnapshot(),
    });
    // Only another window's stage that really moves takes a place. A still one leaves it free.
    const isLive = !isPrimaryWindow && !budget.pauseToStaticFrame;
    // Acts on a change only, otherwise every voice event would send a broadcast. The timer does
    // the renewing.
    if (isLive !== isClaimed) {
      isClaimed = isLive;
      if (isLive) claim();
      else secondaryStageCoordinator.releaseSecondaryStage(stageId);
    }
    // Told on each look, even when nothing differs. The receiver has to sort out what is new to
    // it.
    tell(budget);
  }

  function claim(): void {
    secondaryStageCoordinator.claimSecondaryStage(stageId, document.hasFocus(), botVoiceEngine.getStatus().isSpeaking);
  }

  function renewClaim(): void {
    // Renewed before looking, so that this stage's own claim is fresh. A claim running out raises
    // no event, which is why look follows even without one.
    if (isClaimed) claim();
    // Another window's may have run out.
    look();
  }

  function hover(isOver: boolean): void {
    isHovered = isOver;
    look();
  }

  element.addEventListener("pointerenter", () => hover(true), { signal });
  element.addEventListener("pointerleave", () => hover(false), { signal });
  document.addEventListener("visibilitychange", look, { signal });
  addEventListener("focus", look, { signal });
  addEventListener("blur", look, { signal });
  const stops = [
    botVoiceEngine.subscribe(look),
    secondaryStageCoordinator.subscribe(look),
    deviceSpecMonitor.subscribe(look),
    onWindowEvent("daravor-stage-backdrop-changed", look),
  ];
  // The main window never claims a place, so it needs no renewing.
  const timer = isPrimaryWindow ? undefined : setInterval(renewClaim, claimEveryMs);
  // The first budget is told before this function returns, so the caller's state must be ready by
  // then.
  look();
  return () => {
    end.abort();
    clearInterval(timer);
    for (const stop of stops) stop();
    // Comes after the stops, so no late look can claim the place again. Others need not wait for
    // the claim to run out.
    if (isClaimed) secondaryStageCoordinator.releaseSecondaryStage(stageId);
  };
}
