/*
 * Speaks a sentence of the owner's with the current settings, and shows the engine's status
 * message as the hint while it does. For that time the voice of the active bot is set aside, and
 * afterwards it is bound again. The button turns into Stop while a bot is speaking.
 */
import { Square, Volume2 } from "lucide-react";
import { useState } from "react";
import { bindActiveBotVoice } from "#bots/voices/active-bot-binding.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { useIsBotSpeaking } from "../../../chat/voice/use-is-bot-speaking.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { TextInput } from "../../../kit/fields/TextInput.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";

/** Lets the owner hear what he has chosen, and tells which voice it is: another one may have to stand in. */
export function TestSentence() {
  const [text, setText] = useState(`Hello, I'm ${BrandConfig.assistantName}. This is how I sound.`);
  const isSpeaking = useIsBotSpeaking();
  // Gives "" as soon as nothing is spoken, so the message of an earlier test doesn't stay under
  // the field.
  const statusMessage = useServiceState(botVoiceEngine.status, (status) => (status.isSpeaking ? status.statusMessage : ""));

  async function speak() {
    // The bot at hand may have a voice of its own.
    botVoiceEngine.setActiveBotVoiceProfile(null);
    // The settings are read at the click, so a voice chosen a moment ago counts. The voice is
    // switched on for this call only and nothing is saved. Binding in finally also gives the bot
    // its voice back when speaking fails.
    await botVoiceEngine.speak(text, { ...loadSettings(), voiceEnabled: true }).finally(bindActiveBotVoice);
  }

  return (
    <Field label="Test sentence" hint={statusMessage || undefined}>
      <span className="flex flex-wrap justify-end gap-2">
        <span className="min-w-48 flex-1">
          <TextInput aria-label="Test sentence" value={text} onChange={setText} />
        </span>
        {isSpeaking ? (
          <Button icon={Square} onClick={() => botVoiceEngine.stopSpeaking()}>Stop</Button>
        ) : (
          <Button icon={Volume2} disabled={!text.trim()} onClick={() => void speak()}>Listen</Button>
        )}
      </span>
    </Field>
  );
}
