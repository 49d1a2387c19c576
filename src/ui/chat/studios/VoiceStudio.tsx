/*
 * Brings together everything that decides how a bot sounds: engine, voice, description,
 * recordings, impediments and outside services. It owns the description text, which the voice menu
 * can replace and from which both ways of making a voice start. Making a voice runs through
 * `activate`, which marks the studio busy and reports whether it worked; changing the engine
 * writes the profile directly and plays a sample. The parts get the same `bot` and report through
 * the same `onStatus`.
 */
import { AudioLines, Wand2 } from "lucide-react";
import { Suspense, useState } from "react";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { voiceInUse } from "#bots/voices/voice-profile.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { speaksBetterWithGeminiKey, useGeminiKey } from "../../bots/use-gemini-key.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { Select } from "../../kit/fields/Select.tsx";
import { TextArea } from "../../kit/fields/TextArea.tsx";
import { lazyPart } from "../../kit/lazy-part.ts";
import { activateVoice, type VoiceToActivate } from "./activate-voice.ts";
import { auditionBot } from "./audition-bot.ts";
import { LastingVoice } from "./LastingVoice.tsx";
import { SpeechImpediments } from "./SpeechImpediments.tsx";
import { VoiceMenu } from "./VoiceMenu.tsx";
import { VoiceMachine } from "./VoiceMachine.tsx";
import { VoiceServices } from "./VoiceServices.tsx";

/**
 * Loaded only when first rendered, which happens once the owner wants to import a recording. Until
 * it has arrived, the Suspense around it shows nothing.
 */
const VoiceClipDialog = lazyPart(() => import("./VoiceClipDialog.tsx").then((module) => module.VoiceClipDialog));

/**
 * An engine set elsewhere, such as "elevenlabs" or "f5tts" from VoiceServices, has no entry here.
 * The select then gets null as its value, and its placeholder speaks of a service of your own.
 */
const engines = [
  { value: "kokoro", label: "⚡ Local Neural (Default • 0 Tokens)" },
  { value: "system", label: "📱 Zero-RAM Native OS (0 Tokens)" },
  { value: "gemini", label: "☁️ Cloud Gemini 3.8 HD (Opt-In)" },
] as const;

/** How a bot sounds: who speaks, and how. */
export function VoiceStudio({ bot, onStatus }: { bot: BotRecord; onStatus: (status: string) => void }) {
  // The profile gives only the first value. Later changes to it do not reach the field by
  // themselves, which is why VoiceMenu passes a new description on through `setDescription`.
  const [description, setDescription] = useState(bot.voiceProfile?.voicePersonaPrompt ?? "");
  const [isBusy, setIsBusy] = useState(false);
  const [isImporting, setIsImporting] = useState(false);
  const hasKey = useGeminiKey();
  const voice = voiceInUse(bot, loadSettings());

  // Passes the result on, since LastingVoice has to know whether the bot really got the voice.
  // `chosen` is left out when the voice is to be made from the description alone.
  async function activate(character: string, chosen: VoiceToActivate = {}) {
    setIsBusy(true);
    const isActive = await activateVoice(bot, character, chosen, onStatus);
    setIsBusy(false);
    return isActive;
  }

  // If the profile says "calm old teacher" and the field still does too, the field is emptied and
  // the chosen voice is activated without a character. If the owner has changed it to "calm young
  // teacher", that text is kept and used.
  async function activateOther(chosen: VoiceToActivate) {
    // What describes the voice that the bot had is no description of another one. What the owner has written since is.
    const character = description.trim() === bot.voiceProfile?.voicePersonaPrompt ? "" : description;
    // The new text shows only after the next render, so `character` itself is passed on below and
    // not `description`.
    setDescription(character);
    await activate(character, chosen);
  }

  async function chooseEngine(engine: (typeof engines)[number]["value"]) {
    const label = engines.find(({ value }) => value === engine)?.label;
    // Stored before the sample is played. `voice` still dates from the last render and has the old
    // engine, so the audition below lays the new one over it.
    await botManager.updateBotVoiceProfile(bot.id, { engine });
    onStatus(`Switched active voice engine to ${label}.`);
    // Its demonstration has the voice of the bot in the chat.
    if (engine === "kokoro" && bot.id === botManager.getActiveBot()?.id) await botVoiceEngine.auditionLocalRustEmotionalVoice(undefined, loadSettings());
    else await auditionBot(bot, `Hey there! My voice engine is now set to ${label}.`, { ...voice, engine });
  }

  return (
    <div className="flex flex-col gap-5" aria-busy={isBusy}>
      <div className="grid gap-4 grid-cols-[repeat(auto-fit,minmax(15rem,1fr))]">
        <Field label="Engine">
          <Select options={engines} value={engines.find(({ value }) => value === voice.engine)?.value ?? null} onChange={(engine) => void chooseEngine(engine)} placeholder="A service of your own" />
        </Field>
        <Field label="Voice" hint={voice.engine === "gemini" && !hasKey ? speaksBetterWithGeminiKey : undefined}>
          <VoiceMenu bot={bot} onActivate={(chosen) => void activateOther(chosen)} onDescription={setDescription} onStatus={onStatus} />
        </Field>
        <VoiceMachine isLocal={voice.engine === "kokoro"} onStatus={onStatus} />
      </div>
      <section className="flex flex-col gap-2">
        <Field label="Describe the voice" hint="Write <sigh>, <gasp> or <whispering> into it, and it is read out as it stands.">
          <TextArea value={description} onChange={setDescription} placeholder="A calm old teacher from Scotland" rows={2} />
        </Field>
        <div className="flex flex-wrap justify-end gap-2">
          <Button icon={AudioLines} onClick={() => setIsImporting(true)}>Import a recording…</Button>
          <LastingVoice bot={bot} description={description} onMade={(made) => activate(description, made)} onStatus={onStatus} />
          <Button icon={Wand2} isBusy={isBusy} disabled={!description.trim()} onClick={() => void activate(description)}>Make this voice</Button>
        </div>
      </section>
      <SpeechImpediments bot={bot} onStatus={onStatus} />
      <VoiceServices bot={bot} onStatus={onStatus} />
      <Suspense>{isImporting && <VoiceClipDialog bot={bot} onClose={() => setIsImporting(false)} />}</Suspense>
    </div>
  );
}
