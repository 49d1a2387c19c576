import { nameOf } from "../fleet-core.ts";
import type { FleetCore, IncomingRemoteSession, RemoteOperations } from "../fleet-types.ts";
import { stopPromptsOf } from "./incoming-prompts.ts";
import { dispatchRemoteSessionSignal } from "./session-signals.ts";

/** A phone that has locked its screen comes back. */
const longestAbsenceMs = 60_000;

/** Sessions that are over, and whether the owner has ended them here. A signal may also come by the cloud, minutes later. */
const ended = new Map<string, boolean>();
/** How many windows of a device wait to hear that it has to leave. */
const lines = new Map<string, number>();

type IncomingSessions = Pick<RemoteOperations, "applyIncomingRemoteSessionStart" | "applyIncomingRemoteSessionEnd" | "rejectIncomingRemoteControl">;

/** The owner's other devices that work on this one. */
export function createIncomingSessions(core: FleetCore): IncomingSessions {
  const heard = new Set<string>();
  const ownName = () => core.getState().masterAccount.deviceName || "This Device";
  const ownSystem = () => core.getState().masterAccount.os || "windows";

  return {
    applyIncomingRemoteSessionStart(session) {
      const { sessionId, peerId, controllerDeviceId, controllerDeviceName: name, controllerOs: os } = session;
      const isRefused = ended.get(sessionId);
      if (isRefused !== undefined) return !isRefused;
      const isSameDevice = (other: IncomingRemoteSession) => other.controllerDeviceId === controllerDeviceId || (peerId !== undefined && other.peerId === peerId);
      const others = core.getState().incomingRemoteSessions.filter((other) => !isSameDevice(other));
      // The cloud doesn't tell it, and may bring the start of an earlier window's session after that of the latest.
      const known = core.getState().incomingRemoteSessions.find(isSameDevice);
      core.update({ incomingRemoteSessions: [...others, { ...session, peerId: peerId ?? known?.peerId }] });
      if (heard.has(sessionId)) return true;
      heard.add(sessionId);
      core.update({ lastStatusMessage: `⚡ "${name}" (${os.toUpperCase()}) is now remotely controlling this device.` });
      core.manager.recordRemoteAuditEntry({
        controllerDevice: name || "Remote Vyra Bot", targetDevice: ownName(), targetOs: ownSystem(),
        actionType: "session_start", summary: `Incoming remote session started by ${name}`, details: `Session ID: ${sessionId} (${os})`,
      });
      return true;
    },

    applyIncomingRemoteSessionEnd(deviceName, signal) {
      if (ended.has(signal.sessionId)) return;
      const over = core.getState().incomingRemoteSessions.filter(({ controllerDeviceId }) => controllerDeviceId === signal.controllerDeviceId);
      for (const { sessionId } of [signal, ...over]) ended.set(sessionId, false);
      leave(core, over);
      core.update({ lastStatusMessage: `Remote control session from "${deviceName}" ended.` });
    },

    async rejectIncomingRemoteControl(given) {
      const { incomingRemoteSession, masterAccount } = core.getState();
      const session = given ?? incomingRemoteSession;
      core.update({
        lastStatusMessage: session ? `🛑 Rejected remote session from "${session.controllerDeviceName}" — local control restored!` : "Local control restored.",
      });
      if (!session) return;
      const { sessionId, peerId, controllerDeviceId: id, controllerDeviceName: name, controllerEndpoint: endpoint = `cloud://${id}`, controllerOs: os } = session;
      const isListening = lines.has(peerId ?? id);
      ended.set(sessionId, true);
      leave(core, [session]);
      stopPromptsOf((deviceId) => deviceId === (peerId ?? id));
      core.manager.recordRemoteAuditEntry({
        controllerDevice: name || "Remote Controller", targetDevice: ownName(), targetOs: ownSystem(),
        actionType: "session_rejected", summary: `Rejected incoming remote session from "${name}"`,
      });
      // Then it has heard it already.
      if (isListening) return;
      const device = { id, name: nameOf({ name }), os, appVersion: "", buildTimestamp: 0, ip: "", endpoint, isThisDevice: false, status: "online" } as const;
      await dispatchRemoteSessionSignal(core, device, "reject", { rejectedByDeviceId: masterAccount.deviceId, rejectedByDeviceName: masterAccount.deviceName });
    },
  };
}

/**
 * Whether the owner has ended the session here. A device may have one for each of its windows: the last stands for all of them, and they end
 * together. The signal ends when the device hangs up: then it has a while to come back.
 */
export function waitForEnd(core: FleetCore, { sessionId, peerId }: { sessionId: string; peerId: string }, signal: AbortSignal): Promise<boolean> {
  const find = () => core.getState().incomingRemoteSessions.find((session) => session.peerId === peerId);
  let last = find();
  if (!last || ended.has(sessionId)) return Promise.resolve(ended.get(sessionId) ?? false);
  lines.set(peerId, (lines.get(peerId) ?? 0) + 1);
  return new Promise((resolve) => {
    const stopFollowing = core.subscribe(() => {
      const now = find();
      if (!now) finish();
      last = now ?? last;
    });
    function finish(): void {
      stopFollowing();
      signal.removeEventListener("abort", finish);
      const others = (lines.get(peerId) ?? 1) - 1;
      if (others > 0) lines.set(peerId, others);
      else lines.delete(peerId);
      if (find()) setTimeout(() => !lines.has(peerId) && leave(core, [find()]), longestAbsenceMs);
      resolve(ended.get(last?.sessionId ?? "") ?? false);
    }
    signal.addEventListener("abort", finish);
  });
}

function leave(core: FleetCore, over: readonly (IncomingRemoteSession | undefined)[]): void {
  const ids = over.map((session) => session?.sessionId);
  core.update((state) => ({ incomingRemoteSessions: state.incomingRemoteSessions.filter(({ sessionId }) => !ids.includes(sessionId)) }));
}
