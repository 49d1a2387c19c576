import { botManager } from "#bots/manager/bot-manager.ts";
import { sessionAnswerSchema, sessionOverSchema } from "#common/fleet/door-protocol.ts";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import { nameOf } from "../fleet-core.ts";
import type { FleetCore, RemoteBotConfig } from "../fleet-types.ts";
import { pauseUntilOnline } from "./pause-until-online.ts";
import { askPeer } from "./peer-calls.ts";
import { dispatchRemoteSessionSignal, signalOf } from "./session-signals.ts";

const askAgainMs = 3000;

/**
 * Works on the device until the signal ends. The device answers as soon as its owner takes it back there, and the broken line tells this one that
 * it can't be reached. `onOver`: another window of this device has stopped working there, and that ends it for all of them.
 */
export async function holdSession(
  core: FleetCore, target: FleetDevice, signal: AbortSignal, { onFirstAnswer, onOver }: { onFirstAnswer: () => void; onOver: () => void },
): Promise<void> {
  const start = signalOf(core, "start", {});
  const isNear = target.endpoint.startsWith("http");
  let started = await dispatchRemoteSessionSignal(core, target, "start", start);
  let hasAnswered = false;
  while (!signal.aborted) {
    if (started.ok) {
      if (started.value.isRefused) return refuse();
      core.update({ remoteProblem: undefined });
      noteThere(core, target.id, started.value);
      takeBotOf(core, started.value);
      if (!hasAnswered) onFirstAnswer();
      hasAnswered = true;
      const over = await askPeer(core, target, "session-over", sessionOverSchema, { body: { sessionId: start.sessionId }, signal, isForDoor: true });
      if (signal.aborted) return;
      if (over.ok) return over.value.isRefused ? refuse() : onOver();
    } else {
      if (!isNear) return;
      const { error: message, mustPair } = started;
      core.update({ remoteProblem: { message, mustPair } });
      if (mustPair) return;
      await pauseUntilOnline(askAgainMs, signal);
    }
    if (!signal.aborted) started = await askPeer(core, target, "remote-session", sessionAnswerSchema, { body: start, signal, isForDoor: true });
  }

  function refuse(): void {
    core.manager.applyRemoteSessionRejectedByTarget(target.id, nameOf(target));
  }
}

/** Among the owner's devices, it is there, with the bot that it names. */
function noteThere(core: FleetCore, id: string, { activeBotId, activeBotName, activeBotIcon }: RemoteBotConfig): void {
  const bot = activeBotId && activeBotName ? { activeBotId, activeBotName, activeBotIcon } : {};
  core.update((state) => ({ activeDaraVorDevices: state.activeDaraVorDevices.map((device) => (device.id === id ? { ...device, ...bot, status: "online" } : device)) }));
}

/** The bot that is active on the device that this one works on. In its view, it is the one here, too. */
export function takeBotOf(core: FleetCore, { activeBotId, activeBotName, activeBotIcon }: RemoteBotConfig): void {
  const { remoteControlTarget: target, remoteViewMode } = core.getState();
  if (!target || !activeBotId || target.activeBotId === activeBotId) return;
  if (remoteViewMode === "remote") void botManager.selectBot(activeBotId, undefined, true).catch(() => {});
  core.update({
    remoteControlTarget: { ...target, activeBotId, activeBotName: activeBotName ?? target.activeBotName, activeBotIcon: activeBotIcon ?? target.activeBotIcon },
  });
}
