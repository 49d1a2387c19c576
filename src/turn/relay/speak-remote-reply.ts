import { doorPathOf, spokenReplySchema } from "#common/fleet/door-protocol.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { headersForHome, isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { request } from "#platform/http/request.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { playRecording } from "#voice/playback/play-recording.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";

const longestSpeech = 280;
/** What is longer never comes as a recording: four seconds of sound are too large to send, and would be paid for all the same. */
const longestRecorded = 60;
const recordingPatienceMs = 6000;

/** A phone lets its computer say a short reply, in the voice that the bot has there. */
export async function speakRemoteReply(reply: string, settings: AppSettings): Promise<void> {
  const { speechAbortId } = botVoiceEngine;
  const sound = isPairedPhone() && reply.length <= longestRecorded ? await recordedAtHome(reply) : null;
  if (speechAbortId !== botVoiceEngine.speechAbortId) return;
  if (!sound) return botVoiceEngine.speak(firstCharacters(reply, longestSpeech), settings);
  botVoiceEngine.stopSpeaking();
  await playRecording(botVoiceEngine, { sound, text: reply, emotion: botVoiceEngine.activeSpokenEmotion, statusMessage: "Speaking with your computer's voice..." });
}

async function recordedAtHome(text: string): Promise<Blob | null> {
  const answer = await request(doorPathOf("spoken-reply"), {
    method: "POST", headers: { "Content-Type": "application/json", ...headersForHome(location.origin) }, body: JSON.stringify({ text }),
    firstByteMs: recordingPatienceMs, silenceMs: recordingPatienceMs,
  });
  const { data: spoken } = spokenReplySchema.safeParse(answer.ok ? await answer.response.json().catch(() => null) : null);
  const sound = spoken ? await request(spoken.dataUrl) : null;
  return sound?.ok ? sound.response.blob().catch(() => null) : null;
}
