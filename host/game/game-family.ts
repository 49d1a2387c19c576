/*
 * Ties the game operations to the page that calls them, so that GamePlay can refuse a page that
 * didn't start the play. Failures of the wrapped calls go through outcomeOf.
 */
import type { GameOperations } from "#common/operations/game-operations.ts";
import type { PageWindow } from "../operations/operation-family.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import { findRunningTitle } from "./console-title.ts";
import type { GamePlay } from "./game-play.ts";

export function gameFamily(play: GamePlay): (page: PageWindow) => GameOperations {
  return (page) => ({
    gameListWindows: () => outcomeOf(async () => ({ windows: await play.listWindows() })),
    gameStartPlay: (request) => outcomeOf(() => play.start(page, request)),
    gameCaptureScreen: () => outcomeOf(() => play.look(page)),
    gameSendInput: (input) => outcomeOf(async () => ({ isPressed: await play.press(page, input) })),
    // Takes no page: any page can stop the play, whoever started it.
    gameEmergencyStop: async () => play.stop(),
    ps5CheckRunningTitle: (address) => outcomeOf(() => findRunningTitle(address)),
  });
}
