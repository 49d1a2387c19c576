import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { inflightTask } from "#conversation/session/inflight-task.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { stopTurn } from "./turn-slot.ts";
import { turnState } from "./turn-state.ts";

/** What both ways to stop have in common: nothing goes on streaming, speaking or acting. */
export function haltTurn(reason: "ui_stop_button" | "user_typed_hard_stop"): void {
  inflightTask.update(() => null);
  turnState.patch({ crashRecovery: null });
  stopTurn();
  dockedBrowserAgent.forceAbortActiveAction(reason);
  botVoiceEngine.stopSpeaking();
  const shell = getShellBridge();
  shell?.evictAllGpuWaiters?.(reason).catch(() => {});
}
