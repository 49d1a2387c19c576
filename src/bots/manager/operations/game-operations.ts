/*
 * Imports and creates the game companion at the first request. The promise is stored rather than
 * its result, so calls in quick succession share one companion.
 */
import type { GameCompanion } from "../../game/game-companion.ts";
import type { BotManagerCore } from "../bot-manager-core.ts";
import type { BotManager, GameOperations } from "../bot-manager-types.ts";

export function createGameOperations(core: BotManagerCore, manager: BotManager): GameOperations {
  let companion: Promise<GameCompanion> | undefined;
  return {
    openGameCompanion: () => (companion ??= import("../../game/game-companion.ts").then(({ createGameCompanion }) => createGameCompanion(core, manager))),
  };
}
