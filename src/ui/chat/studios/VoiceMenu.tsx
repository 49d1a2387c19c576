/*
 * Lists the voices a bot can take: the default, the owner's saved ones, local Kokoro voices and
 * Gemini voices. Each choice first writes the bot's voice profile. The default and saved voices
 * then update the description and play a sample right here, while local and Gemini voices are
 * handed to the parent through `onActivate`. The tick and the trigger's label are worked out from
 * the voice in use, with a matching saved voice taking precedence.
 */
import { ChevronsUpDown } from "lucide-react";
import { useEffect, useState } from "react";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import type { SavedCustomVoice } from "#bots/voices/saved-voices.ts";
import { newVoice, voiceInUse } from "#bots/voices/voice-profile.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { kokoroVoiceOptions } from "#voice/catalogue/kokoro-voices.ts";
import { geminiVoicePersonaTable } from "#voice/catalogue/voice-personas.ts";
import { classes } from "../../kit/classes.ts";
import { choiceLook, fieldLook, useFieldLink } from "../../kit/fields/field-context.ts";
import { Menu } from "../../kit/overlays/Menu.tsx";
import type { MenuEntry } from "../../kit/overlays/menu-entries.tsx";
import type { VoiceToActivate } from "./activate-voice.ts";
import { auditionBot } from "./audition-bot.ts";
import { isVoiceElsewhere, nameOfVoice } from "./name-of-voice.ts";

interface VoiceMenuProps {
  bot: BotRecord;
  /**
   * Called after the profile has been written, and only for local and Gemini voices.
   */
  onActivate: (voice: VoiceToActivate) => void;
  /**
   * Replaces the text of the description field: with nothing for the default voice, with the saved
   * description for one of the owner's own.
   */
  onDescription: (description: string) => void;
  onStatus: (status: string) => void;
}

/** What goes with a voice of either gender where another engine has to speak. */
const companions = {
  Female: { geminiVoiceName: "Aoede", kokoroVoiceId: "af_bella", secondaryKokoroVoiceId: "af_nicole" },
  Male: { geminiVoiceName: "Fenrir", kokoroVoiceId: "am_onyx", secondaryKokoroVoiceId: "am_fenrir" },
} as const;
/**
 * Any gender other than exactly "Female" gets the male companions, so the lookup never comes back
 * empty.
 */
const companionsOf = (gender: string) => companions[gender === "Female" ? "Female" : "Male"];

/**
 * Puts a heading before the voices of each gender. Genders come in the order in which they first
 * appear, and voices keep their order within them: a list of Female, Male, Female gives the Female
 * heading with two entries, then the Male heading with one. An empty list gives no heading.
 */
function byGender<Voice extends { gender: string }>(source: string, voices: readonly Voice[], entryOf: (voice: Voice) => MenuEntry): MenuEntry[] {
  const genders = [...new Set(voices.map(({ gender }) => gender))];
  return genders.flatMap((gender) => [{ heading: `${source}: ${gender}` }, ...voices.filter((voice) => voice.gender === gender).map(entryOf)]);
}

export function VoiceMenu({ bot, onActivate, onDescription, onStatus }: VoiceMenuProps) {
  const [savedVoices, setSavedVoices] = useState<readonly SavedCustomVoice[]>([]);
  // Loads the list again whenever the bot object changes. `void` is needed because React takes
  // what an effect returns for its cleanup, and a promise is none.
  useEffect(() => void botManager.getSavedCustomVoices().then(setSavedVoices), [bot]);
  const link = useFieldLink();
  const { id, name } = bot;
  const voice = voiceInUse(bot, loadSettings());
  const isElsewhere = isVoiceElsewhere(voice);
  const isLocal = voice.engine === "kokoro";
  // A saved voice is recognised by its description, which `takeSaved` stores as the persona
  // prompt. If two share a description, the first one found gets the tick. Voices that run
  // elsewhere are not matched at all.
  const ofOwn = isElsewhere ? undefined : savedVoices.find(({ description }) => description === voice.voicePersonaPrompt);
  const current = ofOwn?.title ?? nameOfVoice(voice) ?? "Choose";

  async function takeDefault() {
    // Has to be finished before the sample, which looks the bot up again by id instead of using
    // the `bot` prop from the last render.
    await botManager.updateBotVoiceProfile(id, newVoice);
    onDescription("");
    onStatus("Active Voice: ⭐ Aoede (My Default Voice)");
    await auditionBot(botManager.resolveTargetBot(id), "Hey there! I'm back on your default Aoede voice.");
  }

  async function takeSaved({ title, description, voiceProfile }: SavedCustomVoice) {
    // A saved voice without an engine is given to Gemini. The description is written last, over
    // any prompt inside the saved profile, so that the menu finds this voice again.
    const chosen = { ...voiceProfile, engine: voiceProfile.engine ?? "gemini", voicePersonaPrompt: description };
    await botManager.updateBotVoiceProfile(id, chosen);
    onDescription(description);
    onStatus(`Active Custom Voice: ${title}`);
    await auditionBot(botManager.resolveTargetBot(id), `Hi! This is my custom "${title}" voice for ${name}.`);
  }

  // The chosen Gemini voice takes local companions of the same gender along. For a Female voice
  // these are "af_bella" and "af_nicole". Pitch and rate go back to 1, so that values of the
  // former voice do not carry over.
  async function takeGemini(geminiVoiceName: string, gender: string) {
    const { kokoroVoiceId, secondaryKokoroVoiceId } = companionsOf(gender);
    await botManager.updateBotVoiceProfile(id, { engine: "gemini", geminiVoiceName, kokoroVoiceId, secondaryKokoroVoiceId, basePitch: 1, baseRate: 1 });
    onActivate({ geminiVoiceName, engine: "gemini", kokoroVoiceId, label: `${geminiVoiceName} (${gender} • Cloud Gemini 3.8 HD)` });
  }

  // The reverse of `takeGemini`: the local voice is the chosen one and the Gemini name is the
  // companion. A Male voice gets "Fenrir", and "am_fenrir" as its second local voice.
  async function takeLocal(kokoroVoiceId: string, label: string, gender: string) {
    const { geminiVoiceName, secondaryKokoroVoiceId } = companionsOf(gender);
    await botManager.updateBotVoiceProfile(id, { engine: "kokoro", geminiVoiceName, kokoroVoiceId, secondaryKokoroVoiceId, basePitch: 1 });
    onActivate({ geminiVoiceName, engine: "kokoro", kokoroVoiceId, label: `${label} (${gender} Local Neural • 0 Tokens)` });
  }

  return (
    <Menu
      trigger={
        <button type="button" {...link} aria-label={`Voice: ${current}`} className={classes(fieldLook, choiceLook)}>
          <span className="min-w-0 flex-1 truncate">{current}</span>
          <ChevronsUpDown aria-hidden className="size-3.5 text-soft" />
        </button>
      }
      entries={[
        { label: "⭐ Aoede (My Default Voice)", onSelect: () => void takeDefault() },
        ...(savedVoices.length > 0 ? [{ heading: "Your own voices" }] : []),
        ...savedVoices.map((saved) => ({ label: saved.title, hint: saved.description, isChecked: saved === ofOwn, onSelect: () => void takeSaved(saved) })),
        ...byGender("On this computer", kokoroVoiceOptions, (option) => ({
          label: option.name, isChecked: !ofOwn && isLocal && option.id === voice.kokoroVoiceId,
          // The tick needs the Kokoro engine as well as the matching id, because a bot on Gemini
          // also carries a Kokoro id as companion.
          onSelect: () => void takeLocal(option.id, option.name, option.gender),
        })),
        ...byGender("Google Gemini", geminiVoicePersonaTable, ({ geminiVoiceName, gender, stylePrompt }) => ({
          label: geminiVoiceName, hint: stylePrompt, isChecked: !ofOwn && !isLocal && !isElsewhere && geminiVoiceName === voice.geminiVoiceName,
          // Likewise, a bot with a local voice carries a Gemini name, so the name alone does not
          // earn the tick.
          onSelect: () => void takeGemini(geminiVoiceName, gender),
        })),
      ]}
    />
  );
}
