// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { secondaryStageCoordinator } from "./secondary-stages.ts";
import { setStageBackdropPreset, setStageCustomBackdrop, stageBackdropOf } from "./stage-backdrop.ts";

beforeEach(() => localStorage.clear());

it("forgets a window that no longer claims its stage", () => {
  vi.useFakeTimers();
  secondaryStageCoordinator.claimSecondaryStage("first", true, false);
  vi.advanceTimersByTime(6000);
  secondaryStageCoordinator.claimSecondaryStage("second", false, true);
  // The first claim is now 12.5 seconds old, past its twelve, while the second is only 6.5.
  vi.advanceTimersByTime(6500);
  expect(secondaryStageCoordinator.getActiveSecondaryStageIds()).toEqual(["second"]);
  secondaryStageCoordinator.releaseSecondaryStage("second");
  expect(secondaryStageCoordinator.getActiveSecondaryStageIds()).toEqual([]);
  vi.useRealTimers();
});

it("gives bots without a backdrop of their own the leading one", () => {
  // A blank id stands for the default entry, and the name is trimmed and lowercased before it is
  // looked up.
  expect(setStageBackdropPreset("  ", "Galaxy ")).toBe("orbital_starfield");
  setStageBackdropPreset("tea_bot", "volumetric");
  // A leading id, so this is written to the default entry as well. The other bot takes it from
  // there, while tea_bot keeps its own.
  setStageBackdropPreset("vyra_cofounder", "hud");
  expect(["tea_bot", "other_bot"].map((id) => stageBackdropOf(id).preset)).toEqual(["obsidian_studio", "tactical_hud"]);
  setStageCustomBackdrop("tea_bot", "/tea.jpg");
  // An empty URL removes the entry. The default has no image to step in, because tea_bot does not
  // lead.
  setStageCustomBackdrop("tea_bot", "");
  expect(stageBackdropOf("tea_bot").imageUrl).toBe("");
});
