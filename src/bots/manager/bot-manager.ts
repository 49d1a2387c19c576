/*
 * Builds the manager object through which the bots are read and changed, and the one instance that
 * the window shares. State lives in the core; each group of operations is a set of methods made
 * around that core, and some groups also get the manager, to reach methods of the others. All of
 * them end up on one object, so a call on the manager runs a group's method, which works on the
 * shared core.
 */
import { createPinOperations } from "../market/pinned-bots.ts";
import { createActiveTaskOperations } from "./operations/active-task-operations.ts";
import { createAppOperations } from "./operations/app-operations.ts";
import { createAlertOperations } from "./operations/alert-operations.ts";
import { BotManagerCore } from "./bot-manager-core.ts";
import type { BotManager } from "./bot-manager-types.ts";
import { createFaceOperations } from "./operations/face-operations.ts";
import { createGameOperations } from "./operations/game-operations.ts";
import { createImageOperations } from "./operations/image-operations.ts";
import { createMarketOperations } from "./operations/market-operations.ts";
import { createProgrammingOperations } from "./operations/programming-operations.ts";
import { createRefreshOperations } from "./operations/refresh-operations.ts";
import { createRegistryOperations } from "./operations/registry-operations.ts";
import { createToolSandboxOperations } from "./operations/tool-sandbox-operations.ts";
import { createVoiceOperations } from "./operations/voice-operations.ts";
import type { PlatformStudioBridge } from "./platform-studio.ts";
import { knownBots } from "./known-bots.ts";

export function createBotManager(core = new BotManagerCore()): BotManager {
  const { getState, subscribe } = core;
  const start = () => {
    const end = core.load();
    // Runs after the load has been called and is not awaited: the caller gets only what the load
    // returned.
    void manager.migrateResidualBase64AvatarsToVyraAssetScheme();
    return end;
  };
  const registerPlatformStudioBridge = (bridge: PlatformStudioBridge) => void (core.platformStudio = bridge);
  // The cast promises more than is there yet: while the groups below are being made, the manager
  // has just these four methods. A group may keep the manager, but must not call another group's
  // method until this function has returned.
  const manager = { getState, subscribe, start, registerPlatformStudioBridge } as BotManager;
  // Fills the same object that the groups were given, so they see every method later. Of two
  // methods with the same name, the later group's wins.
  return Object.assign(
    manager,
    createRegistryOperations(core),
    createPinOperations(core),
    createRefreshOperations(core, manager),
    createAppOperations(core),
    createImageOperations(core, manager),
    createFaceOperations(core, manager),
    createProgrammingOperations(core, manager),
    createToolSandboxOperations(core),
    createAlertOperations(core),
    createVoiceOperations(core, manager),
    createMarketOperations(core),
    createGameOperations(core, manager),
    createActiveTaskOperations(core, manager),
  );
}

/** The one bot manager of this window. */
export const botManager = createBotManager(knownBots);

