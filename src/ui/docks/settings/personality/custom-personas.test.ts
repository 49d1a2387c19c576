// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { loadSettings, updateSettings } from "#settings/settings-store.ts";
import { applyPersonality } from "../../../chat/sidebar/choose-bot.ts";
import { withCustomPersona, withoutCustomPersona } from "./custom-personas.ts";

it("the personality that the owner has written outlasts his turning to another bot", async () => {
  const chosen = () => loadSettings().botPersonality;
  await updateSettings((settings) => withCustomPersona(settings, { name: "Dry", shortDescription: " ", promptInstructions: "Be brief." }) ?? settings);
  const own = chosen();
  applyPersonality("witty_cofounder");
  expect(chosen()).toBe(own);
  await updateSettings((settings) => withoutCustomPersona(settings, own));
  applyPersonality("witty_cofounder");
  expect(chosen()).toBe("witty_cofounder");
});
