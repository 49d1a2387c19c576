/*
 * Takes an ElevenLabs key and voice id or the address of an F5-TTS server, saves what was filled
 * in to the settings, and then switches the bot to that service. The voice id is checked before
 * anything is saved, and the bot's profile is changed only after saving has worked. A key saved
 * earlier is enough to connect with just a voice id.
 */
import { useState } from "react";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { keyInLine } from "#common/vault/key-in-line.ts";
import { loadSettings, updateSettings } from "#settings/settings-store.ts";
import { elevenLabsVoiceIdIn } from "#voice/catalogue/elevenlabs-voices.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { Form } from "../../kit/fields/Form.tsx";
import { SecretInput } from "../../kit/fields/SecretInput.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { Fold } from "../../kit/layout/Fold.tsx";

/** Connects the bot with a voice of the owner's that runs elsewhere. What he leaves empty stays as it is. */
export function VoiceServices({ bot, onStatus }: { bot: BotRecord; onStatus: (status: string) => void }) {
  // Starts empty and is not filled from the settings, so an empty field means "not typed" and not
  // "nothing stored".
  const [typed, setTyped] = useState({ f5ttsUrl: "", elevenlabsApiKey: "", elevenlabsVoiceId: "" });
  // Returns a change handler for one field. Building on the state before keeps what was typed in
  // the others.
  const type = (field: keyof typeof typed) => (value: string) => setTyped((before) => ({ ...before, [field]: value }));

  async function connect() {
    const voiceId = elevenLabsVoiceIdIn(typed.elevenlabsVoiceId);
    // Stops before anything is saved, but only if something was typed; a blank field is no
    // mistake.
    if (!voiceId && typed.elevenlabsVoiceId.trim()) return onStatus(`“${typed.elevenlabsVoiceId.trim()}” is no voice id. ElevenLabs copies it in the menu beside each voice.`);
    const wanted = { ...typed, elevenlabsApiKey: keyInLine(typed.elevenlabsApiKey), elevenlabsVoiceId: voiceId };
    // Drops blank fields altogether, because an empty text would overwrite the stored value when
    // spread over the settings. If only the address is typed, `given` is just { f5ttsUrl } and a
    // stored key stays.
    const given = Object.fromEntries(Object.entries(wanted).flatMap(([field, value]) => (value.trim() ? [[field, value.trim()]] : []))) as Partial<typeof typed>;
    const { f5ttsUrl, elevenlabsVoiceId } = given;
    const saved = await updateSettings((settings) => ({ ...settings, ...given }));
    // Without saved settings the bot keeps the voice it has.
    if (!saved.ok) return onStatus(saved.error);
    // The key may stand in the settings since another bot got its voice.
    if (elevenlabsVoiceId && loadSettings().elevenlabsApiKey) {
      // ElevenLabs goes first: if a voice id and an address are both given, the address is saved
      // but the bot gets the ElevenLabs voice.
      await botManager.updateBotVoiceProfile(bot.id, { engine: "elevenlabs", elevenlabsVoiceId });
      onStatus("Connected custom 3rd-party Voice API model.");
    } else if (f5ttsUrl) {
      // The profile gets only the engine; the address is in the settings saved above. A key alone,
      // or a voice id without any key, ends in the last branch, and an empty form gives no
      // message.
      await botManager.updateBotVoiceProfile(bot.id, { engine: "f5tts" });
      onStatus(`Connected custom voice endpoint (${f5ttsUrl}).`);
    } else if (Object.keys(given).length > 0) onStatus("Saved. For a voice of ElevenLabs it takes both, a key and a voice id.");
  }

  return (
    <Fold label="A voice service of your own">
      <Form className="grid gap-4 grid-cols-[repeat(auto-fit,minmax(15rem,1fr))]" onSubmit={connect}>
        <Field label="ElevenLabs key"><SecretInput value={typed.elevenlabsApiKey} onChange={type("elevenlabsApiKey")} /></Field>
        <Field label="ElevenLabs voice id"><TextInput value={typed.elevenlabsVoiceId} onChange={type("elevenlabsVoiceId")} /></Field>
        <Field label="F5-TTS address"><TextInput value={typed.f5ttsUrl} onChange={type("f5ttsUrl")} placeholder="http://127.0.0.1:7860" /></Field>
        <div className="flex items-end justify-end"><Button type="submit">Connect</Button></div>
      </Form>
    </Fold>
  );
}
