// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { loadSettings, updateSettings } from "#settings/settings-store.ts";
import { applyPersonality } from "../../../chat/sidebar/choose-bot.ts";
import { withCustomPersona, withoutCustomPersona, withPersonaBack } from "./custom-personas.ts";

// One persona goes through its whole life here, and each step builds on the settings that the one
// before has left, so the order matters.
it("the personality that the owner has written outlasts his turning to another bot", async () => {
  const chosen = () => loadSettings().botPersonality;
  await updateSettings((settings) => withCustomPersona(settings, { name: "Dry", shortDescription: " ", promptInstructions: "Be brief." }) ?? settings);
  // The id comes from the clock when the persona is written, so it has to be read back.
  const own = chosen();
  applyPersonality("witty_cofounder");
  expect(chosen()).toBe(own);
  // Kept before the removal, as the undo in the toast keeps it.
  const persona = loadSettings().customPersonalities?.[0];
  // Removing the chosen one puts the default back, and from there applyPersonality gets through.
  await updateSettings((settings) => withoutCustomPersona(settings, own));
  applyPersonality("witty_cofounder");
  expect(chosen()).toBe("witty_cofounder");

  // Brought back, it pushes out nothing that was written meanwhile.
  await updateSettings((settings) => withCustomPersona(settings, { name: "Warm", shortDescription: "", promptInstructions: "Be kind." }) ?? settings);
  await updateSettings((settings) => (persona ? withPersonaBack(settings, persona) : settings));
  expect([loadSettings().customPersonalities?.map(({ name }) => name), chosen()]).toEqual([["Warm", "Dry"], own]);

  // With the id given, “Dry” is filtered out and “Drier” appended, so there are still two.
  await updateSettings((settings) => withCustomPersona(settings, { name: "Drier", shortDescription: "", promptInstructions: "Be briefer." }, own) ?? settings);
  expect([loadSettings().customPersonalities?.map(({ name }) => name), chosen()]).toEqual([["Warm", "Drier"], own]);
});
