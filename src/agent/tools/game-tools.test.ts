// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { gameBlock } from "#bots/game/game-block.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { runOtherTool } from "../browser/actions/run-other-tool.ts";
import { resultOf } from "../browser/actions/step-result.ts";
import { createDockedBrowserAgent } from "../browser/core/docked-browser-agent.ts";
import { currentTask } from "../task/take-task-facts.ts";

const agent = createDockedBrowserAgent();
const run = async (action: { tool: string; [parameter: string]: unknown }) =>
  resultOf(await runOtherTool({ agent, action, signal: new AbortController().signal, task: currentTask(), isApproved: true })).text;

it("keeps what helps in a game, and tells it to bots that know games", async () => {
  const timer = { boss: "Ash King", attackName: "Leap", cooldownSec: "12 s" };
  expect(await run({ tool: "build_game_profile", gameTitle: "Sword Road", characterBuildName: "Archer", bossTimers: timer })).toMatch(/^✅ .*"Sword Road"/);
  const told = gameBlock(botManager.getState());
  expect(told).toContain("[🎮 GAME: Sword Road]\nBuild: Archer\n");
  expect(told).toContain('Boss: Ash King, "Leap" every 12 s');

  expect(await run({ tool: "build_game_profile", characterBuildName: "Knight" })).toMatch(/^⚠️/);
  expect(await run({ tool: "build_game_profile", gameTitle: "Sword Road", bossTimers: [{ bossName: "Ash King" }] })).toMatch(/^⚠️/);
  expect(await run({ tool: "capture_game_screen" })).toContain("only the owner lets a bot into his game");
  expect(gameBlock(botManager.getState())).toBe(told);

  await run({ tool: "build_game_profile", gameTitle: "Sword Road", bossTimers: [{ ...timer, attackName: "leap", cooldownSec: 15 }, { ...timer, attackName: "Roar", cooldownSec: 40 }] });
  expect(gameBlock(botManager.getState()).match(/".*" every \d+ s/g)).toEqual(['"leap" every 15 s', '"Roar" every 40 s']);
});
