import { createAccountOperations } from "./account.ts";
import { createAuditOperations, remoteAuditLog } from "./audit-log.ts";
import { createCloudOperations } from "./cloud/cloud-operations.ts";
import { createDiscoveryOperations } from "./discovery.ts";
import { createFleetState } from "./fleet-core.ts";
import type { DeviceFleetManager, FleetCore } from "./fleet-types.ts";
import { knownPeers } from "./known-peers.ts";
import { asSentFiles } from "./remote/as-sent-files.ts";
import { createIncomingSessions } from "./remote/incoming-sessions.ts";
import { createRemoteActivation } from "./remote/remote-activation.ts";
import { createRemoteViews } from "./remote/remote-views.ts";
import { sendPrompt } from "./remote/send-prompt.ts";
import { createSessionControl } from "./remote/session-control.ts";

const { getState, subscribe, update } = createFleetState(remoteAuditLog.getState());

export const fleetCore: FleetCore = {
  getState, subscribe, update, peers: knownPeers,
  get manager() {
    return deviceFleetManager;
  },
};

export const deviceFleetManager: DeviceFleetManager = {
  getState,
  subscribe,
  emit: () => update({}),
  ...createAccountOperations(fleetCore),
  ...createDiscoveryOperations(fleetCore),
  ...createAuditOperations(fleetCore),
  ...createSessionControl(fleetCore),
  ...createIncomingSessions(fleetCore),
  ...createRemoteViews(fleetCore),
  ...createRemoteActivation(fleetCore),
  ...createCloudOperations(fleetCore),
  async executePromptOnRemoteTarget(prompt, botId, work) {
    const target = getState().remoteControlTarget;
    if (!target) throw new Error("No other device is connected.");
    const attachments = await asSentFiles(work.attachments ?? []);
    return { reply: await sendPrompt(fleetCore, target, { prompt, botId, promptId: work.promptId, isResumed: work.isResumed, isPlanOnly: work.isPlanOnly, chatId: work.chatId, ...(attachments.length > 0 && { attachments }) }, work) };
  },
};
