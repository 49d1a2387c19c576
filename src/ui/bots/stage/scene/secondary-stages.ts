/*
 * Keeps a table of the stages that draw beside the main window's, filled by this window's own
 * claims and by broadcasts from others. Claims run out unless renewed, so a window that vanishes
 * without a release does not hold its place. Listeners hear of changes from other windows and of
 * new heat readings, and then ask for the current state themselves. The coordinator connects
 * itself on first use, once, and stays connected.
 */
import { isMachineThrottled, lastHeartbeat, registerThermalStreamConsumer } from "#platform/heartbeat.ts";
import { onBroadcast, sendBroadcast } from "#platform/windows/broadcast.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";

interface SecondaryStageLease {
  stageId: string;
  focused: boolean;
  speaking: boolean;
  updatedAt: number;
}

const leaseMs = 12_000;

/** Lets windows know which of them draw a stage beside the main window's, and how the graphics processor is. */
class SecondaryStageCoordinator {
  readonly #leases = new Map<string, SecondaryStageLease>();
  readonly #listeners = new Set<() => void>();
  #isInitialized = false;

  subscribe(listener: () => void): () => void {
    this.#ensureInitialized();
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  /** Counts for twelve seconds. */
  claimSecondaryStage(stageId: string, focused: boolean, speaking: boolean): void {
    this.#ensureInitialized();
    // Listeners are not called for an own claim. A stage claims while it handles such a call, and
    // would be sent round again.
    this.#leases.set(stageId, { stageId, focused, speaking, updatedAt: Date.now() });
    sendBroadcast("daravor_avatar_stage", { type: "SECONDARY_STAGE_CLAIM", stageId, focused, speaking });
  }

  releaseSecondaryStage(stageId: string): void {
    // Only a claim that was still held is announced, so a second release stays silent.
    if (this.#leases.delete(stageId)) sendBroadcast("daravor_avatar_stage", { type: "SECONDARY_STAGE_RELEASE", stageId });
  }

  getActiveSecondaryStageIds(): string[] {
    // No timer clears old claims; they go when somebody asks. Deleting from a Map while walking
    // through it is allowed.
    for (const { stageId, updatedAt } of this.#leases.values()) {
      if (updatedAt < Date.now() - leaseMs) this.#leases.delete(stageId);
    }
    return [...this.#leases.keys()];
  }

  getThermalSnapshot() {
    this.#ensureInitialized();
    // Before the first heartbeat both values are undefined, which the budget takes as cool.
    const { vramUsedPct, gpuTempC } = lastHeartbeat.getState() ?? {};
    return { vramUsedPct, gpuTempC, circuitBreakerThrottled: isMachineThrottled() };
  }

  #ensureInitialized(): void {
    if (this.#isInitialized) return;
    this.#isInitialized = true;
    registerThermalStreamConsumer(this.#emitChange);
    onBroadcast("daravor_avatar_stage", (message) => {
      // Leaves the claims alone. It is passed on as this window's own event, the one that stages
      // listen to.
      if (message.type === "STAGE_PRESET_CHANGED") {
        return sendWindowEvent("daravor-stage-backdrop-changed", { botId: message.botId, preset: message.preset });
      }
      // Any other message is a claim. It is stamped with this window's time on arrival, so the
      // sender's clock plays no part in when it runs out.
      if (message.type === "SECONDARY_STAGE_RELEASE") this.#leases.delete(message.stageId);
      else this.#leases.set(message.stageId, { ...message, updatedAt: Date.now() });
      this.#emitChange();
    });
  }

  readonly #emitChange = () => {
    // Goes through a copy, so listeners may come or go while they are being called.
    for (const listener of [...this.#listeners]) listener();
  };
}

export const secondaryStageCoordinator = new SecondaryStageCoordinator();
