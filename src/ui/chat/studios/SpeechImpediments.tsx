/*
 * Lets the owner set how feminine or masculine a bot sounds and which speech impediments it has,
 * and hear the result. It holds no state of its own: the values come from the bot's voice profile,
 * with defaults where nothing is stored, and go back through `change` to the bot manager. What the
 * controls show therefore follows the `bot` prop. Testing speaks a sample with the voice as it
 * stands in the profile.
 */
import { Check, Volume2 } from "lucide-react";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { voiceInUse } from "#bots/voices/voice-profile.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { speechImpedimentOptions } from "#voice/catalogue/speech-impediments.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Slider } from "../../kit/fields/Slider.tsx";
import { Tooltip } from "../../kit/overlays/Tooltip.tsx";
import { Pill } from "../../kit/signs/Pill.tsx";
import { auditionBot } from "./audition-bot.ts";

/**
 * Used only to pick the starting values of the two resonance sliders. A Gemini voice that is not
 * listed here, or none at all, gets the feminine defaults.
 */
const maleVoices = ["Algenib", "Fenrir", "Charon", "Orus", "Puck"];
const percent = (value: number) => `${value}%`;

/** The colour of the voice, and what keeps the bot from speaking clearly. */
export function SpeechImpediments({ bot, onStatus }: { bot: BotRecord; onStatus: (status: string) => void }) {
  const { id, name, voiceProfile = {} } = bot;
  const isMale = maleVoices.includes(voiceInUse(bot, loadSettings()).geminiVoiceName ?? "");
  // The defaults stand in only for undefined, so a stored 0 stays 0. A bot with the voice Fenrir
  // and nothing stored shows 15 feminine and 85 masculine; one with a voice outside the list shows
  // 85 and 20.
  const { speechImpediments = [], impedimentIntensity = 75, femininity = isMale ? 15 : 85, masculinity = isMale ? 85 : 20 } = voiceProfile;
  // The update is not awaited, so handlers carry on at once. Each caller passes only the traits it
  // means to change.
  const change = (traits: Parameters<typeof botManager.updateBotTraitsAndMood>[1]) => void botManager.updateBotTraitsAndMood(id, traits);

  // Builds a new list instead of changing the one in the profile. With ["a"] stored, toggling "b"
  // sends ["a", "b"], and toggling "a" sends an empty list.
  function toggle(impedimentId: string, shortLabel: string) {
    const isActive = speechImpediments.includes(impedimentId);
    const next = isActive ? speechImpediments.filter((active) => active !== impedimentId) : [...speechImpediments, impedimentId];
    // The intensity goes along with the list, so that the 75 shown by default is also stored once
    // the owner picks an impediment without having moved the slider.
    change({ speechImpediments: next, impedimentIntensity });
    if (!isActive) onStatus(`Enabled ${shortLabel} on ${name} (${impedimentIntensity}% intensity)`);
  }

  function clear() {
    // Only the list is sent; the intensity is no part of this update.
    change({ speechImpediments: [] });
    onStatus(`Cleared all speech impediments on ${name}.`);
  }

  function test() {
    // Read again at the click, so the sample uses the settings of that moment.
    const voice = voiceInUse(bot, loadSettings());
    // Searches in the order of the catalogue, not in the order of choosing. With several
    // impediments active, the one listed first there supplies the sentence, while the whole voice
    // is still passed on to be heard.
    const first = speechImpedimentOptions.find((impediment) => voice.speechImpediments?.includes(impediment.id));
    // With no active impediment in the catalogue, or one without a sentence of its own, the
    // general greeting is spoken.
    const sample = first?.sampleSentence ?? `Hey there! Listening closely to ${name}'s custom voice resonance and mouth anatomy.`;
    onStatus(first ? `Testing ${first.shortLabel}: "${sample}"` : `Testing ${name}'s current voice...`);
    void auditionBot(bot, sample, voice);
  }

  return (
    <>
      <section className="grid gap-x-4 grid-cols-[repeat(auto-fit,minmax(15rem,1fr))]">
        <Resonance label="♀ Feminine" hint={feminineHint} value={femininity} onChange={(value) => change({ femininity: value })} />
        <Resonance label="♂ Masculine" hint={masculineHint} value={masculinity} onChange={(value) => change({ masculinity: value })} />
      </section>
      <section className="flex flex-col gap-2">
        <div className="flex flex-wrap items-center gap-2">
          <h3 className="font-medium">🦷 Speech Impediments & Mouth Anatomy:</h3>
          <Pill>{speechImpediments.length > 0 ? `${speechImpediments.length} Active (${impedimentIntensity}%)` : "None (Clean Speech)"}</Pill>
          <span className="ml-auto flex gap-2">
            {speechImpediments.length > 0 && (
              <Tooltip text="Clear all speech impediments and mouth anatomy filters"><Button size="small" kind="quiet" onClick={clear}>✨ Clear</Button></Tooltip>
            )}
            <Tooltip text="Hear a sample sentence demonstrating your selected speech impediments and Feminine/Masculine settings">
              <Button size="small" icon={Volume2} onClick={test}>Test Quirk</Button>
            </Tooltip>
          </span>
        </div>
        <div className="grid grid-cols-2 gap-1.5">
          {speechImpedimentOptions.map(({ id: impedimentId, label, shortLabel, description }) => {
            // Buttons come from the catalogue, so a stored id that is not in it has no button
            // here, though the pill above still counts it and `clear` still removes it.
            const isActive = speechImpediments.includes(impedimentId);
            return (
              <Tooltip key={impedimentId} text={`${label} — ${description}`}>
                <Button size="small" aria-pressed={isActive} className="min-w-0 justify-start" {...(isActive && { icon: Check })} onClick={() => toggle(impedimentId, shortLabel)}>
                  <span className="truncate">{shortLabel}</span>
                </Button>
              </Tooltip>
            );
          })}
        </div>
        <div className="flex flex-col pt-2">
          <span className="font-medium">Impediment / Anatomy Intensity</span>
          <Slider label="Impediment / Anatomy Intensity" min={10} max={100} step={5} format={percent} value={impedimentIntensity} onChange={(value) => change({ impedimentIntensity: value })} />
        </div>
      </section>
    </>
  );
}

/**
 * Both hints stand below the component that uses them. That works because they are read only while
 * rendering, after the whole module has been evaluated.
 */
const feminineHint = "Feminine Resonance (0–100%): Shifts upper vocal formants (3.1 kHz & 8.5 kHz) and brightens female vocal cords. Combine High Feminine (85%) + High Masculine (65%) for a deep Female Ogre/Warrior contralto!";
const masculineHint = "Masculine / Chest Depth (0–100%): Boosts sub-harmonic chest weight (175 Hz) and throat depth. Combine High Feminine (85%) + High Masculine (65%) for a heavy Female Ogre/Orc voice without turning the voice into a man!";

/**
 * Label, tooltip and slider for one percentage from 0 to 100 in steps of 5. It keeps no value
 * itself: the caller passes the value in and has to store what `onChange` reports.
 */
function Resonance({ label, hint, value, onChange }: { label: string; hint: string; value: number; onChange: (value: number) => void }) {
  return (
    <div className="flex flex-col">
      <Tooltip text={hint}><span className="w-fit font-medium">{label}</span></Tooltip>
      <Slider label={label} min={0} max={100} step={5} format={percent} value={value} onChange={onChange} />
    </div>
  );
}
