/*
 * Joins the parts of the game co-pilot into one object of methods, all working on the same bot
 * manager core. The profile methods are made first, because the play modes, the console titles and
 * the tag trigger are handed some or all of them. The gear comparison is wired up here, so that
 * its result also lands in the shared state.
 */
import type { BotManagerCore } from "../manager/bot-manager-core.ts";
import type { BotManager } from "../manager/bot-manager-types.ts";
import { createBossCountdown } from "./boss-timer.ts";
import { createConsoleTitles } from "./console-titles.ts";
import { pulseDualSenseControllerRumble, startDualSenseGamepadPolling } from "./controller.ts";
import { createGameProfiles } from "./game-profiles.ts";
import { compareGear, type GearStats } from "./gear-swap.ts";
import { captureLiveGameScreenAndAnalyze } from "./live-capture.ts";
import { triggerNfcTag } from "./nfc-tags.ts";
import { createPlayModes } from "./play-modes.ts";
import { createTradeChat } from "./trade-chat.ts";

export type GameCompanion = ReturnType<typeof createGameCompanion>;

/** All that a bot does for the owner while he plays. */
export function createGameCompanion(core: BotManagerCore, { selectBot }: Pick<BotManager, "selectBot">) {
  const profiles = createGameProfiles(core);
  const { selectGameProfile, getActiveGameProfile } = profiles;
  // The order of the spreads counts: a later part with a method of the same name would replace the
  // earlier one.
  return {
    ...profiles,
    ...createPlayModes(core, () => getActiveGameProfile().gameTitle),
    ...createBossCountdown(core),
    ...createTradeChat(core),
    ...createConsoleTitles(core, profiles),
    captureLiveGameScreenAndAnalyze: () => captureLiveGameScreenAndAnalyze(core),
    startDualSenseGamepadPolling: () => startDualSenseGamepadPolling(core),
    pulseDualSenseControllerRumble,
    triggerNfcTag: (tag: string, applyPersonality?: (personalityId: string) => void) =>
      triggerNfcTag(core, { selectBot, selectGameProfile }, tag, applyPersonality),

    calculateGearSwapDps(current: GearStats, candidate: GearStats) {
      const result = compareGear(current, candidate);
      // Only the candidate's worth is kept. The other live values are copied along, so that a
      // comparison in the middle of a fight doesn't wipe what the last look at the screen found.
      core.change(({ liveDps }) => ({ liveDps: { ...liveDps, currentDps: result.newRealDps } }));
      core.emit();
      return result;
    },
  };
}
