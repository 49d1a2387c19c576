import type { ThinkingLevel } from "#models/clients/thinking-level.ts";
import type { RoleLens } from "#plans/council/council-types.ts";
import { councilPrefs } from "#plans/council/targets/council-prefs.ts";

/** Seats the reviewer, or takes the seat away. With one seat only, the last choice has it. */
export function chooseSeat(id: string, isWanted: boolean): void {
  councilPrefs.update((prefs) => {
    const others = prefs.mode === "single" ? [] : prefs.selectedTargetIds.filter((other) => other !== id);
    return { ...prefs, selectedTargetIds: isWanted ? [...others, id] : others };
  });
}

/** How hard the reviewer is to think. */
export function levelOf(id = "", { targetThinkingLevels, thinkingLevel = "high" } = councilPrefs.getState()): ThinkingLevel {
  return targetThinkingLevels[id] ?? thinkingLevel;
}

export function chooseLevel(id: string, level: ThinkingLevel): void {
  councilPrefs.update((prefs) => ({ ...prefs, targetThinkingLevels: { ...prefs.targetThinkingLevels, [id]: level } }));
}

export function chooseLens(id: string, lens: RoleLens): void {
  councilPrefs.update((prefs) => ({ ...prefs, targetRoleLenses: { ...prefs.targetRoleLenses, [id]: lens } }));
}
