/*
 * Shows which voice the active bot speaks with and lets the owner pick another, or return to the
 * general choice. The menu stores nothing itself: a pick goes to botManager, whose changed record
 * comes back through useServiceState, and chosenVoice works out from it which entry is checked.
 * The values it returns ("usual", "gemini:…", "custom:…") must therefore match those the entries
 * compare with.
 */
import { ChevronDown, Volume2 } from "lucide-react";
import { useEffect, useState } from "react";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import type { SavedCustomVoice } from "#bots/voices/saved-voices.ts";
import { getDefaultVoiceProfileForBot, hasOwnVoice } from "#bots/voices/voice-profile.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { geminiVoicePersonaTable } from "#voice/catalogue/voice-personas.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { Menu } from "../../../kit/overlays/Menu.tsx";
import { SettingsSection } from "../SettingsSection.tsx";
import { engineChoices } from "./voice-choices.ts";

/**
 * A full profile, with pitch, rate and persona, where the plain Gemini entries pass just the
 * engine and the name.
 */
const defaultVoice = {
  engine: "gemini", geminiVoiceName: "Aoede", kokoroVoiceId: "af_heart", basePitch: 1, baseRate: 1,
  voicePersonaPrompt: "Warm, flirty, affectionate and ultra-realistic human companion with natural breath and emotion",
};

/** Gives the active bot a voice of its own. */
export function BotVoiceMenu() {
  const bot = useServiceState(botManager, ({ bots, activeBotId }) => bots.find(({ id }) => id === activeBotId));
  const [savedVoices, setSavedVoices] = useState<readonly SavedCustomVoice[]>([]);
  // Reads the saved voices again whenever the bot's record changes. The void keeps the promise
  // from being returned, since React would take a returned value for a cleanup function.
  useEffect(() => void botManager.getSavedCustomVoices().then(setSavedVoices), [bot]);
  // Has to stay below the hooks, because React needs the same hooks in the same order on each
  // render.
  if (!bot) return null;

  const { id, name } = bot;
  const chosen = chosenVoice(bot, savedVoices);
  const choose = (voice: Parameters<typeof botManager.updateBotVoiceProfile>[1]) => void botManager.updateBotVoiceProfile(id, voice);
  // Aoede has an entry of its own above, so it would otherwise be listed twice.
  const geminiVoices = geminiVoicePersonaTable.filter(({ geminiVoiceName }) => geminiVoiceName !== "Aoede");
  return (
    <SettingsSection title={`Voice of ${name}`} hint="For this bot alone.">
      <div className="flex flex-wrap gap-2">
        <Menu
          trigger={
            <Button className="min-w-0 shrink!">
              <span className="truncate">{chosen.label}</span>
              <ChevronDown aria-hidden className="-mr-1 size-3.5!" />
            </Button>
          }
          entries={[
            { label: asAbove, isChecked: chosen.value === "usual", onSelect: () => void botManager.forgetBotVoice(id) },
            {
              label: "⭐ Aoede (My Default Voice — Warm, Flirty & Natural 1.0x)",
              isChecked: chosen.value === "gemini:Aoede",
              onSelect: () => choose(defaultVoice),
            },
            ...(savedVoices.length > 0 ? [{ heading: "✨ My Saved Custom Voices (From Face & Voice Studio)" }] : []),
            ...savedVoices.map((saved) => ({
              label: `✨ ${saved.title} (${saved.voiceProfile.geminiVoiceName || "Aoede"} • ${(saved.voiceProfile.basePitch ?? 1).toFixed(2)}x)`,
              hint: saved.description,
              isChecked: chosen.value === `custom:${saved.id}`,
              // The description is stored as the persona prompt, and chosenVoice later recognises
              // the saved voice by exactly that text. Storing another prompt here would leave the
              // entry unchecked.
              onSelect: () => choose({ ...saved.voiceProfile, engine: "gemini", voicePersonaPrompt: saved.description }),
            })),
            { heading: "☁️ All 30 Vyra Studio HD Voices" },
            ...geminiVoices.map(({ geminiVoiceName, gender, stylePrompt }) => ({
              label: `${geminiVoiceName} (${gender})`,
              hint: stylePrompt,
              isChecked: chosen.value === `gemini:${geminiVoiceName}`,
              onSelect: () => choose({ engine: "gemini", geminiVoiceName }),
            })),
          ]}
        />
        <Button icon={Volume2} onClick={() => void botVoiceEngine.speak(`Hello, I'm ${name}.`, { ...loadSettings(), voiceEnabled: true })}>
          Listen
        </Button>
      </div>
    </SettingsSection>
  );
}

/**
 * May stand below the component that uses it, since it is read only at render, after the module
 * has run.
 */
const asAbove = "As chosen above";

/**
 * A profile carries no id of a saved voice, so the match goes by prompt. A bot whose prompt equals
 * the description of saved voice "v1" gives "custom:v1"; with no match, and the name Aoede, it
 * gives "gemini:Aoede".
 */
function chosenVoice(bot: BotRecord, savedVoices: readonly SavedCustomVoice[]): { value: string; label: string } {
  if (!hasOwnVoice(bot)) return { value: "usual", label: asAbove };
  const { engine, geminiVoiceName = "Aoede", voicePersonaPrompt } = getDefaultVoiceProfileForBot(bot);
  // The menu lists Gemini voices only. For another engine the empty value checks no entry, while
  // the button still shows that engine's label.
  if (engine !== "gemini") return { value: "", label: engineChoices.find(({ value }) => value === engine)?.label ?? "Its own" };
  const saved = savedVoices.find(({ description }) => description === voicePersonaPrompt);
  return saved ? { value: `custom:${saved.id}`, label: `✨ ${saved.title}` } : { value: `gemini:${geminiVoiceName}`, label: geminiVoiceName };
}
