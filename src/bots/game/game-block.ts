import { activeGameProfile, type GameState } from "./game-state.ts";

/** Every other profile holds what a console in the local network says, or a model that has read about the game. */
export function isStudiosGame(state: GameState): boolean {
  return activeGameProfile(state).updatedAt === 0;
}

/** What the advice of a bot that knows games rests on, for the model. */
export function gameBlock(state: GameState): string {
  const { gameTitle, characterBuildName, damageFormulaRules, tooltipOcrRules, bossTimers } = activeGameProfile(state);
  const { activeBossHpPct, lastHazardDetected } = state.liveDps;
  return [
    `[🎮 GAME: ${gameTitle}]`,
    `Build: ${characterBuildName}`,
    `Damage: ${damageFormulaRules}`,
    `Items: ${tooltipOcrRules}`,
    ...bossTimers.map(({ bossName, attackName, cooldownSec, weaknessElement }) =>
      `Boss: ${bossName}, "${attackName}" every ${cooldownSec} s${weaknessElement && `, weakness: ${weaknessElement}`}`),
    activeBossHpPct !== null && `Seen just now: the boss has ${Math.round(activeBossHpPct)}% of its health`,
    lastHazardDetected && `Seen just now: ${lastHazardDetected} on the ground`,
  ].filter(Boolean).join("\n");
}
