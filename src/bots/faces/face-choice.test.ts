// @vitest-environment happy-dom
import { existsSync } from "node:fs";
import { beforeEach, expect, it } from "vitest";
import { faceCategories, faceFrames, isStudioAi6FrameBundle } from "#common/bots/face-bundle.ts";
import { officialBotCatalogue } from "../catalogue/official-bot-catalogue.ts";
import { builtInFace, builtInFaceIdOf, faceForNewBot, presetIdForCategory, resolveFaceDisplayMode } from "./face-choice.ts";
import { builtInFacePresets } from "./face-presets.ts";

beforeEach(() => localStorage.clear());

it("has every picture of every face that comes with the studio, and its points", () => {
  // The art styles count as faces as well as the characters do, so both are checked.
  const faces = [...builtInFacePresets.map(({ id }) => id), ...faceCategories].map(builtInFace);
  for (const face of faces) {
    expect(isStudioAi6FrameBundle(face)).toBe(true);
    expect(face.calibration).toBeDefined();
    // The addresses start with a slash and the path is relative, so the tests have to run from the
    // folder that holds "public".
    expect(faceFrames.filter((frame) => !existsSync(`public${String(face[frame])}`))).toEqual([]);
  }
  expect(officialBotCatalogue.filter(({ facePresetId }) => !builtInFacePresets.some(({ id }) => id === facePresetId))).toEqual([]);
});

// "constructor" and "toString" are names that plain objects inherit. They must count as unknown,
// so the one gives "vyra_orb" and the other is ignored as a preset.
it.each([
  ["gaming", "gamer_valkyrie"], ["coding", "coder_matrix"], ["trading", "wealth_oracle"], ["receptionist", "guardian_halo"],
  ["smarthome", "guardian_halo"], ["custom", "vyra_orb"], [undefined, "vyra_orb"], ["constructor", "vyra_orb"],
])("gives a bot for %s the face %s", (category, face) => {
  expect(presetIdForCategory(category)).toBe(face);
  expect(builtInFaceIdOf({ id: "b", category, facePresetId: "toString" })).toBe(face);
});

it("gives a new bot another face than those beside it have", () => {
  // These official bots all wear the usual face of a custom bot, so a newcomer beside them must
  // get another, and the next one a third.
  const pinned = officialBotCatalogue.filter(({ facePresetId }) => facePresetId === "vyra_orb");
  const face = faceForNewBot("custom", pinned);
  expect([face, faceForNewBot("custom", [])]).toEqual([expect.not.stringMatching("vyra_orb"), "vyra_orb"]);
  expect(faceForNewBot("custom", [...pinned, { id: "b", facePresetId: face }])).not.toBe(face);
});

// A portrait decides the mode whatever was asked for; without one, "photo" still counts as the
// older name of the portrait mode.
it.each([
  ["photo", false, "nano_expression_atlas"], ["3d_rig", false, "anime_live2d"], ["3d_rig", true, "nano_expression_atlas"], [undefined, false, "anime_live2d"],
] as const)("shows %s with a portrait %s as %s", (requested, hasPortrait, mode) => {
  expect(resolveFaceDisplayMode(requested, hasPortrait)).toBe(mode);
});

it("shows a portrait in the art style that was chosen, whatever that was called then", () => {
  const bot = { id: "b", avatarDisplayMode: "nano_expression_atlas" } as const;
  expect(builtInFaceIdOf(bot)).toBe("realistic_3d");
  // Reading the old name also writes today's back, which the check of the store shows. A style set
  // as the bot's preset goes before this note, as the last line checks.
  localStorage.setItem("daravor_studio_char_b", "3d_pixar");
  expect(builtInFaceIdOf(bot)).toBe("cartoon_3d");
  expect(localStorage.getItem("daravor_studio_char_b")).toBe("cartoon_3d");
  expect(builtInFaceIdOf({ ...bot, facePresetId: "anime_3d" })).toBe("anime_3d");
});
