/*
 * Builds the one fleet manager of the page and the core that its parts share. Each part gets
 * fleetCore when it is created, reads and changes the common state through it, and reaches the
 * methods of the other parts by core.manager. Only running a prompt on another device is written
 * out here.
 */
import { createAccountOperations } from "./account.ts";
import { createAuditOperations, remoteAuditLog } from "./audit-log.ts";
import { createCloudOperations } from "./cloud/cloud-operations.ts";
import { createDiscoveryOperations } from "./discovery.ts";
import { createFleetState } from "./fleet-core.ts";
import type { DeviceFleetManager, FleetCore } from "./fleet-types.ts";
import { knownPeers } from "./known-peers.ts";
import { createIncomingSessions } from "./remote/incoming-sessions.ts";
import { createRemoteActivation } from "./remote/remote-activation.ts";
import { createRemoteViews } from "./remote/remote-views.ts";
import { runPromptOn } from "./remote/run-prompt-on.ts";
import { createSessionControl } from "./remote/session-control.ts";
import { createPushInstall } from "./updates/push-install.ts";
import { createSelfUpdate } from "./updates/self-update.ts";
import { createUpdateCheck } from "./updates/update-check.ts";
import { createUpdatePush } from "./updates/update-push.ts";

const { getState, subscribe, update } = createFleetState(remoteAuditLog.getState());

export const fleetCore: FleetCore = {
  getState, subscribe, update, peers: knownPeers,
  // A getter, because deviceFleetManager is still being built when the parts are created. They may
  // read core.manager once their methods are called; reading it during creation would throw a
  // ReferenceError.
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
  ...createUpdateCheck(fleetCore),
  ...createUpdatePush(fleetCore),
  ...createSelfUpdate(fleetCore),
  ...createPushInstall(fleetCore),
  async executePromptOnRemoteTarget(prompt, botId, work) {
    // A target given with the work goes before the device that is under control at the moment.
    const target = work.target ?? getState().remoteControlTarget;
    if (!target) throw new Error("No other device is connected.");
    return { reply: await runPromptOn(fleetCore, target, prompt, botId, work) };
  },
};
