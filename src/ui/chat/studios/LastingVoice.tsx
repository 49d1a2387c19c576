/*
 * Offers a button that has Gemini create a voice for a single bot, with a confirmation before any
 * work starts. The job merges the voice in use with traits read from the description, asks the
 * voice engine to mint the result, and passes the new voice id to `onMade`. The text it returns at
 * each end is the outcome for the owner. It renders nothing without a Gemini key, in local-only
 * mode, or where the shell bridge cannot create such voices.
 */
import { AudioWaveform } from "lucide-react";
import { useState } from "react";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { inferCharacterVoiceDnaFromDescription } from "#bots/voices/voice-from-description.ts";
import { voiceInUse } from "#bots/voices/voice-profile.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { useGeminiKey } from "../../bots/use-gemini-key.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { ConfirmDialog } from "../../kit/overlays/ConfirmDialog.tsx";
import type { VoiceToActivate } from "./activate-voice.ts";
import { useStudioWork, workInStudio } from "./use-studio-work.ts";

interface LastingVoiceProps {
  bot: BotRecord;
  description: string;
  /** Gives the bot the voice, and tells whether that has worked. */
  onMade: (voice: VoiceToActivate) => Promise<boolean>;
  onStatus: (status: string) => void;
}

/** Has Gemini make a voice that only this bot has. */
export function LastingVoice({ bot, description, onMade, onStatus }: LastingVoiceProps) {
  const [isAsking, setIsAsking] = useState(false);
  // The bot's id is part of the name, so `useStudioWork` and `workInStudio` below mean the same
  // job, and the busy sign of one bot does not show for another.
  const workName = `voice of ${bot.id}`;
  const isMaking = useStudioWork(workName, onStatus);
  const hasKey = useGeminiKey();
  // This return has to stay below the hooks, since React needs them to run in the same order on
  // each render.
  if (!hasKey || isLocalOnly(loadSettings()) || !getShellBridge()?.createPersistentGeminiVoice) return null;

  const make = () => workInStudio(workName, "Gemini makes the voice…", async () => {
    // Order matters: traits inferred from the description overwrite those of the voice in use, and
    // whatever the description leaves out is kept.
    const profile = { ...voiceInUse(bot, loadSettings()), ...inferCharacterVoiceDnaFromDescription(description.trim()) };
    const made = await botVoiceEngine.mintPersistentCloudVoiceForProfile(profile, { botId: bot.id, botName: bot.name });
    if (!made.ok) return `Gemini has made no voice: ${made.error}`;
    const isActive = await onMade({ engine: "gemini", persistentGeminiVoiceId: made.voiceId });
    return isActive ? `${bot.name} has a voice of its own now.` : `Gemini has made the voice, but ${bot.name} could not get it.`;
  });

  return (
    <>
      <Button icon={AudioWaveform} isBusy={isMaking} disabled={!description.trim()} onClick={() => setIsAsking(true)}>Let Gemini make it…</Button>
      <ConfirmDialog
        isOpen={isAsking}
        title={`A new voice for ${bot.name}?`}
        text="Gemini makes it after your description, and no other bot has it. It stays in your Google account, and your key pays for it."
        confirmLabel="Make it"
        onConfirm={() => void make()}
        onClose={() => setIsAsking(false)}
      />
    </>
  );
}
