import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { recordUserStop } from "#conversation/ledger/mission-lifecycle.ts";
import { getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { stopReviewWork } from "#plans/reviews/running-work.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { stopRemoteWork } from "../relay/remote-work.ts";
import { passTurnTo, stopTurn } from "../turn-slot.ts";
import { turnState } from "../turn-state.ts";
import { dismissCrashedTask } from "./cut-off-task.ts";
import { doEach } from "./do-each.ts";

const pauseNotes = {
  ui_stop_button: "Paused via UI Stop button",
  user_typed_hard_stop: "Stopped by user",
};

/**
 * What all ways to stop have in common: nothing goes on streaming, speaking or acting. A waiting prompt may be `next`. With `inChat`,
 * only that chat's work ends.
 */
export function haltTurn(reason: keyof typeof pauseNotes, { typed = "", next = "", inChat = "" } = {}): void {
  // The owner may be looking at another chat than the one that is stopped.
  const sessionId = getTurnSessionId();
  doEach(
    () => (next ? passTurnTo(next) : stopTurn(inChat)),
    ...(inChat ? [] : [() => stopRemoteWork(), stopReviewWork, () => getShellBridge()?.evictAllGpuWaiters?.(reason)]),
    () => dockedBrowserAgent.forceAbortActiveAction(reason),
    () => botVoiceEngine.stopSpeaking(),
    () => (!inChat || turnState.getState().crashRecovery?.sessionId === inChat) && dismissCrashedTask(),
    () => recordUserStop(sessionId, reason, typed),
    () => botManager.pauseActiveTaskForUser(pauseNotes[reason], sessionId),
  );
}
