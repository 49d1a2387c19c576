/*
 * Runs one countdown at a time and publishes each second in the shared state, together with the
 * element that the boss is weak to. Starting another ends the one before.
 */
import type { BotManagerCore } from "../manager/bot-manager-core.ts";
import type { BossTimer } from "./game-state.ts";
import type { Notify } from "./play-modes.ts";
import { every } from "./steady-timer.ts";

/** Counts down to a boss's next attack, again and again. */
export function createBossCountdown(core: BotManagerCore) {
  let stop = (): void => {};

  function stopBossCountdownTimer(): void {
    stop();
    core.change(() => ({ activeBossTimer: null }));
    core.emit();
  }

  function startBossCountdownTimer(timer: BossTimer, callOut: Notify): void {
    stop();
    const { bossName, attackName, cooldownSec, weaknessElement } = timer;
    let secondsRemaining = cooldownSec;
    const show = () => {
      core.change(({ liveDps }) => ({
        activeBossTimer: { bossName, attackName, secondsRemaining, weaknessElement },
        liveDps: { ...liveDps, detectedWeaknessElement: weaknessElement },
      }));
      core.emit();
    };
    // Shows the full time at once, as the first tick comes a second later.
    show();
    stop = every(1000, () => {
      secondsRemaining--;
      if (secondsRemaining === timer.warningSecBefore) callOut(timer.calloutText);
      // Zero isn't shown: with 20 seconds and a warning at 3, the 17th tick calls out and the 20th
      // shows 20 again.
      if (secondsRemaining <= 0) secondsRemaining = cooldownSec;
      show();
    });
  }

  return { startBossCountdownTimer, stopBossCountdownTimer };
}
