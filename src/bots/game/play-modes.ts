/*
 * Runs a session of play in a window that the owner chose: one timer presses keys, another looks
 * at the screen and tells what happened. Starting, changing and ending all go through setPlayMode,
 * which stops the old timers before it asks the shell for a new session. Since answers may arrive
 * late, a running number tells whether a choice is still the latest.
 */
import type { GameWindow } from "#common/operations/game-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { BotManagerCore } from "../manager/bot-manager-core.ts";
import type { PlayMode } from "./game-state.ts";
import { captureLiveGameScreenAndAnalyze } from "./live-capture.ts";
import { every } from "./steady-timer.ts";

export type Notify = (text: string) => void;

const reflexMs = 950;
const visionMs = 1800;
const movementKeys = ["w", "a", "s", "d"];
/**
 * In falling order, which the search in look relies on.
 */
const toldPercents = [75, 50, 25, 10];

/** How far the co-pilot joins in. The owner chooses the game's window for each session of play. */
export function createPlayModes(core: BotManagerCore, titleOfGame: () => string) {
  let stops: (() => void)[] = [];
  let lastChoice = 0;
  /** Another window's play is not this one's to end. */
  let hasSession = false;

  function stopLoops(): void {
    // Splice empties the list while handing it over, so calling this twice doesn't stop a timer
    // twice.
    for (const stop of stops.splice(0)) stop();
  }

  /** Without a window, nothing is seen and nothing pressed any more. */
  async function setPlayMode(playMode: PlayMode, notify: Notify, playedWindow: GameWindow | null = null): Promise<void> {
    // A choice made while the shell is still answering raises the number, and this one then gives
    // up without touching the newer one.
    const choice = ++lastChoice;
    stopLoops();
    const shell = getShellBridge();
    // Set before the shell answers, so that ending play in the meantime still stops the session
    // being started.
    hasSession ||= playedWindow !== null;
    const started = playedWindow && await shell?.gameStartPlay?.({ windowId: playedWindow.id, mayPressKeys: playMode !== "manual_copilot" });
    if (choice !== lastChoice) return;
    // Choosing no window ends play quietly; a window that couldn't be started ends it with a
    // message.
    if (!playedWindow || !started?.ok) {
      await end();
      if (playedWindow) notify(started && !started.ok ? started.error : "The studio can't see this computer's screen.");
      return;
    }
    core.change(() => ({ playMode, playedWindow }));
    // Manual mode gets no key timer at all, only the one that looks.
    if (playMode !== "manual_copilot") stops.push(every(reflexMs, reflexes(playMode, notify)));
    stops.push(every(visionMs, () => look(choice, notify)));
    notify(playMode === "manual_copilot" ? `Watching ${playedWindow.title}. I press no keys.` : greeting(playMode, titleOfGame()));
    core.emit();
  }

  async function end(): Promise<void> {
    stopLoops();
    core.change(({ liveDps }) => ({
      playMode: "manual_copilot", playedWindow: null,
      liveDps: { ...liveDps, activeBossHpPct: null, estimatedBossTtkSec: null, lastHazardDetected: null, lastCapturedFrameDataUrl: null },
    }));
    core.emit();
    // Noted before the reset, since the flag is already false when the stop is sent.
    const isOwn = hasSession;
    // Another session may begin while the host answers.
    hasSession = false;
    if (isOwn) await getShellBridge()?.gameEmergencyStop?.();
  }

  function reflexes(playMode: PlayMode, notify: Notify): () => Promise<void> {
    let tick = 0;
    return async () => {
      // The timer runs on after a fallback to manual, so the mode is checked at each tick.
      if (core.getState().playMode === "manual_copilot") return;
      const sent = await getShellBridge()?.gameSendInput?.({ keys: keysOfTick(++tick, playMode) });
      if (!sent || sent.ok || core.getState().playMode === "manual_copilot") return;
      // A refused key press hands back the controls but leaves the window, so the co-pilot goes on
      // watching.
      core.change(() => ({ playMode: "manual_copilot" }));
      core.emit();
      notify(`${sent.error} You have the controls.`);
    };
  }

  async function look(choice: number, notify: Notify): Promise<void> {
    // Has to be read before the capture, which overwrites both values.
    const { activeBossHpPct: before, lastHazardDetected } = core.getState().liveDps;
    const seen = await captureLiveGameScreenAndAnalyze(core);
    if (choice !== lastChoice) return;
    if (!seen.ok) {
      await end();
      notify(seen.error);
      return;
    }
    const now = seen.estimatedBossHpPercent;
    // Takes the lowest mark passed: from 80% to 20% tells 25 and skips 75 and 50. A boss that
    // stood at exactly 75% isn't announced at 75 again.
    const passed = before === null || now === undefined ? undefined : toldPercents.findLast((percent) => before > percent && now <= percent);
    if (passed) notify(`Boss down to ${passed}%.`);
    if (seen.hazardDetected && seen.hazardType !== lastHazardDetected) notify(hazardWarning(seen));
  }

  function hazardWarning({ hazardType, safeDodgeDirection = "topRight" }: { hazardType?: string; safeDodgeDirection?: string }): string {
    const { playMode, autoDodgeGroundHazards } = core.getState();
    const dodges = playMode !== "manual_copilot" && autoDodgeGroundHazards;
    const corner = safeDodgeDirection.replace(/[A-Z]/, (letter) => ` ${letter.toLowerCase()}`);
    return `Ground hazard detected (${hazardType}) — ${dodges ? "auto-dodging" : "move"} to ${corner}!`;
  }

  return { setPlayMode, stopLoops };
}

/**
 * Counts from 1. "4" goes out at each tick, the others at multiples. Tick 20 in full autoplay
 * gives 4, 1, 3 and w.
 */
export function keysOfTick(tick: number, playMode: PlayMode): string[] {
  const isDue = (ticks: number) => tick % ticks === 0;
  // Whole only at multiples of 4: ticks 4, 8, 12 and 16 give w, a, s and d, and 20 starts over. At
  // other ticks the index is a fraction and finds nothing, so it is used only when due.
  const step = movementKeys[(tick / 4 - 1) % movementKeys.length];
  return [
    "4",
    ...(isDue(3) ? ["2"] : []),
    ...(isDue(5) ? ["1"] : []),
    ...(isDue(10) ? ["3"] : []),
    ...(playMode === "full_autoplay" && isDue(4) && step ? [step] : []),
  ];
}

function greeting(playMode: PlayMode, title: string): string {
  return playMode === "full_autoplay"
    ? `Full Auto-Play Bot Mode engaged for ${title}. Switch to another window at any time to take back the controller.`
    : `Skill Rotation & Ground-Hazard Auto-Dodge Assist active for ${title}.`;
}
