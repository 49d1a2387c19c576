/*
 * Takes one picture of the game through the desktop shell, writes what was seen into liveDps and,
 * if allowed, presses the keys to dodge. The new boss health is compared with the one in the
 * state, so looks build on each other. A failed capture is handed back and leaves the state as it
 * was.
 */
import type { GamePicture } from "#common/operations/game-operations.ts";
import type { Outcome } from "#common/operations/operation-types.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { BotManagerCore } from "../manager/bot-manager-core.ts";

const slowestPercentASecond = 0.5;
const secondsBetweenLooks = 2;
/**
 * Used with the space key. A direction that isn't listed falls back to "{UP}", and a missing one
 * to the top right, which the spoken warning assumes too.
 */
const dodgeKeys: Readonly<Record<string, string>> = { topLeft: "{UP}", topRight: "{RIGHT}", bottomLeft: "{LEFT}", bottomRight: "{DOWN}" };

/** Looks at the game once, and steps out of danger where the co-pilot may press keys. */
export async function captureLiveGameScreenAndAnalyze(core: BotManagerCore): Promise<Outcome<GamePicture>> {
  const shell = getShellBridge();
  if (!shell?.gameCaptureScreen) return { ok: false, error: "Live screen capture requires the Vyra Bot Desktop app." };
  const seen = await shell.gameCaptureScreen();
  if (!seen.ok) return seen;
  core.change(({ liveDps }) => {
    const activeBossHpPct = seen.estimatedBossHpPercent ?? null;
    return {
      liveDps: {
        ...liveDps,
        activeBossHpPct,
        estimatedBossTtkSec: secondsToKill(liveDps.activeBossHpPct, activeBossHpPct),
        lastHazardDetected: seen.hazardDetected ? (seen.hazardType ?? null) : null,
        lastSafeDodgeDirection: seen.safeDodgeDirection ?? null,
        lastCapturedFrameDataUrl: seen.dataUrl,
        lastCapturedWindowName: seen.sourceName,
      },
    };
  });
  // Read only after the picture is there, so a switch to manual during the capture still prevents
  // the key press.
  const { autoDodgeGroundHazards, playMode } = core.getState();
  if (seen.hazardDetected && autoDodgeGroundHazards && playMode !== "manual_copilot") {
    await shell.gameSendInput?.({ keys: [" ", dodgeKeys[seen.safeDodgeDirection ?? "topRight"] ?? "{UP}"] });
  }
  core.emit();
  return seen;
}

function secondsToKill(before: number | null, now: number | null): number | null {
  // Zero counts as no reading, and a boss that healed or stood still gives no estimate.
  if (!before || !now || before <= now) return null;
  // From 80% to 76% is 2% a second, so 38 seconds are left. The lower limit of 0.5 keeps a tiny
  // drop from giving an endless estimate.
  return Math.round(now / Math.max(slowestPercentASecond, (before - now) / secondsBetweenLooks));
}
