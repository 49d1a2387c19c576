// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { createBotManager } from "../manager/bot-manager.ts";

test("bots of a skill pack leave the rail with it, the others stay", async () => {
  const manager = createBotManager();
  const pinned = () => manager.getState().bots.filter((bot) => bot.pinnedToSidebar).map(({ id }) => id);
  const first = pinned();
  // The receptionist is an onboarding template and is dropped from the starters; the pack brings
  // its own two bots.
  await manager.pinStarterBotIds(["official-field-service-estimator", "ai_receptionist_closer"], ["gaming_arpg_pack"]);
  expect(pinned()).toEqual([
    ...first, "official-field-service-estimator", "official-ps5-arpg-combat-copilot", "official-ingame-trade-sniper-merchant",
  ]);
  await manager.dockBotToSidebar("ai_receptionist_closer");
  // With no pack left, its two bots go. The estimator came as a starter, without the pack's mark,
  // and stays.
  await manager.syncPinnedBotsForExperienceModes(["companion"], []);
  expect(pinned()).toEqual([...first, "ai_receptionist_closer", "official-field-service-estimator"]);
  await manager.undockBotFromSidebar("official-field-service-estimator");
  // This mode would pin the estimator, but the owner has undocked it, which outweighs the mode.
  await manager.syncPinnedBotsForExperienceModes(["business_operator"], ["gaming_arpg_pack"]);
  expect(pinned()).not.toContain("official-field-service-estimator");
});
