/*
 * Renders sentences through Gemini, ElevenLabs, an F5-TTS server or a paired computer, and hands
 * the sound to the engine for playback. Each request passes through one gate that remembers a
 * voice's last failure, so that a reply doesn't try the same voice twice. The abort id given with
 * a sentence is compared with the engine's current one, and a sound whose id has been overtaken
 * isn't played. Failures reach the caller as rejections, except from the paired computer, which
 * answers false. Mood and bot profile are read from the shared engine while a sentence is handled,
 * not passed in.
 */
import { factorOfLevel } from "#common/voice/voice-profile.ts";
import { ProviderError } from "#models/clients/provider-request.ts";
import { deviceSpecMonitor } from "#models/local/device-spec-monitor.ts";
import { leavesNetwork } from "#models/local/leaves-network.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";
import { f5ServerOf, geminiVoiceNameOf, geminiVoiceOf, localVoiceIdOf, personaOf } from "../engine/chosen-voice.ts";
import type { CloudVoiceMethods, VoiceEngine } from "../engine/engine-context.ts";
import { isReplyEnglish } from "../engine/owners-language.ts";
import { geminiPrefetchKey } from "../engine/prefetch-keys.ts";
import { extractExpressionCuesAndCleanText } from "../text/expression-cues.ts";
import { elevenLabsVoiceOf, fetchElevenLabsVoices, renderWithElevenLabs } from "./elevenlabs-voice.ts";
import { createEmotionAudition } from "./emotion-audition.ts";
import { renderWithF5TTS, testF5Server } from "./f5tts-voice.ts";
import { renderWithGemini, type GeminiSpeech } from "./gemini-voice.ts";
import { createLastingVoice, mannerOf } from "./lasting-voice.ts";
import { renderOnPairedComputer } from "./paired-computer-voice.ts";
import { staysOnMachine } from "./personal-data-test.ts";
import { createSpokenReply } from "./spoken-reply.ts";

/** Then the next voice speaks: the owner waits in silence. */
const cloudVoicePatienceMs = 15_000;

type CloudVoice = "gemini" | "elevenlabs" | "f5tts" | "paired computer";

/** Voices that are rendered elsewhere. */
export function createCloudVoices(engine: VoiceEngine): CloudVoiceMethods {
  // Holds the latest failure of each voice; a newer one replaces it. The abort id in it says which
  // reply it belongs to, so old entries do no harm and needn't be cleared.
  const failures = new Map<CloudVoice, { abortId: number; error: unknown }>();
  // Ids of Gemini voices that were refused. They are skipped for as long as this set of methods
  // lives.
  const lostVoices = new Set<string>();

  return {
    ...createEmotionAudition(engine),
    ...createSpokenReply(engine),
    ...createLastingVoice(engine),
    fetchElevenLabsVoices,
    testF5Server,

    async speakWithGemini(sentence, settings, abortId) {
      const voiceName = geminiVoiceNameOf(engine, settings);
      tellVoice(`Speaking with Vyra Studio HD (${voiceName} • ${emotion()})...`);
      const key = geminiPrefetchKey(geminiVoiceOf(engine, settings), sentence);
      // The entry is taken out before it is awaited, so a prefetched sound is used once. It is a
      // promise that may still be running; if it yields nothing, the sentence is rendered now, and
      // if it rejects, that counts as a failure of Gemini in this reply.
      const prefetched = engine.prefetchedAudioMap.get(key);
      engine.prefetchedAudioMap.delete(key);
      const blob = await ask("gemini", abortId, async () => (await prefetched) ?? engine.synthesizeGeminiWavBlob(sentence, settings, abortId));
      if (!blob || isStale(abortId)) return;
      // Comes before playing, which is awaited: placed after it, the next rendering could begin
      // only when this sentence has ended.
      engine.triggerLookaheadPrefetch(settings, abortId);
      await play(blob, sentence, abortId);
    },

    async synthesizeGeminiWavBlob(sentence, settings, abortId) {
      if (isStale(abortId)) return null;
      const { spokenText, primaryVocalGesture, wantsWhisper } = extractExpressionCuesAndCleanText(sentence, emotion());
      // Gemini is told in words how to speak. Entries that don't apply are empty, false or
      // undefined and are filtered out below, so the rest join without stray semicolons. The mood
      // "flirty_pro" becomes "mood: flirty pro".
      const style = [
        engine.activeBotVoiceProfile?.voicePersonaPrompt || personaOf(engine, settings).stylePrompt,
        ...mannerOf(engine.activeBotVoiceProfile ?? {}),
        shareOf("speed", engine.activeBotVoiceProfile?.speed),
        shareOf("pitch", engine.activeBotVoiceProfile?.pitch),
        `mood: ${emotion().replaceAll("_", " ")}`,
        primaryVocalGesture && `with a ${primaryVocalGesture}`,
        wantsWhisper && "whispered",
      ];
      const voiceName = geminiVoiceNameOf(engine, settings);
      const speech = { text: spokenText, voiceName, style: `${style.filter(Boolean).join("; ")}.` };
      return ask("gemini", abortId, () => {
        // Inside the rendering on purpose: a refusal is then remembered like any failure, and the
        // rest of the reply doesn't return to this voice. It also comes before the counter, which
        // thus leaves refused sentences out.
        keepPrivate(sentence, settings);
        engine.uncachedCloudCallsInCurrentTurn++;
        return renderInOwnVoice(speech, engine.activeBotVoiceProfile?.persistentGeminiVoiceId, settings);
      });
    },

    async speakWithElevenLabs(text, settings, abortId) {
      const voiceId = elevenLabsVoiceOf(engine.activeBotVoiceProfile?.elevenlabsVoiceId, settings);
      tellVoice(`Speaking with ElevenLabs (${voiceId})...`);
      const blob = await ask("elevenlabs", abortId, () => {
        keepPrivate(text, settings);
        return renderWithElevenLabs({ text, voiceId, emotion: emotion(), isEnglish: isReplyEnglish(engine) }, settings, cloudVoicePatienceMs);
      });
      await play(blob, text, abortId);
    },

    async speakWithF5TTS(text, settings, abortId) {
      tellVoice("Synthesizing with F5-TTS Zero-Shot Clone...");
      const { rate } = engine.getEmotionalVoiceParams(settings);
      const clip = engine.activeBotVoiceProfile?.referenceAudioUrl;
      const blob = await ask("f5tts", abortId, () => {
        // A server for which this test is false gets the sentence without the privacy check.
        if (leavesNetwork(f5ServerOf(settings.f5ttsUrl), "")) keepPrivate(text, settings);
        return renderWithF5TTS(text, rate, clip, settings, () => !isStale(abortId));
      });
      // Null means that the reply was overtaken between two attempts, which is no failure.
      if (blob) await play(blob, text, abortId);
    },

    // False tells the caller that nothing was played here and another voice may speak. True means
    // that a sound came back, even if the reply was overtaken meanwhile and it stayed silent.
    async speakThroughPairedComputer(sentence, settings, abortId) {
      const address = settings.remoteBridgeUrl?.trim();
      // That computer may speak with a cloud voice itself.
      if (!address || !deviceSpecMonitor.getSpec().isMobileOrTablet || isLocalOnly(settings)) return false;
      const { geminiVoiceName: voiceName } = personaOf(engine, settings);
      const { exaggeration, cfgWeight } = engine.activeBotVoiceProfile ?? {};
      const { spokenText, wantsWhisper: isWhisper = false } = extractExpressionCuesAndCleanText(sentence, emotion());
      const local = { text: spokenText, isWhisper, ...engine.getLockedKokoroParams(settings, localVoiceIdOf(engine, settings)) };
      // Carries the sentence twice: whole, with its cues, and cleaned under "local" together with
      // the settings for the local voice.
      const speech = { text: sentence, voiceName, emotion: emotion(), exaggeration, cfgWeight, local };
      // The failure is noted before it is turned into null, so the next sentences of the same
      // reply get false without another request.
      const blob = await ask("paired computer", abortId, () => renderOnPairedComputer(address, speech)).catch(() => null);
      if (!blob) return false;
      tellVoice(`Streaming Master PC Studio Voice (${voiceName} • 0 MB Tablet RAM)...`);
      await play(blob, sentence, abortId);
      return true;
    },
  };

  /**
   * Who has failed, or may not have a sentence, isn't asked again in the same reply: the owner would wait once more, and hear the voice change back.
   * While nothing is spoken here, each rendering is for another device, and a reply of its own.
   */
  async function ask<Sound>(voice: CloudVoice, abortId: number, render: () => Promise<Sound>): Promise<Sound> {
    const failure = failures.get(voice);
    // If Gemini fails in reply 7, its next sentence gets the same error at once while speech is
    // under way; reply 8 has another abort id and asks afresh.
    if (failure?.abortId === abortId && engine.getStatus().isSpeechUnderWay) throw failure.error;
    try {
      return await render();
    } catch (error) {
      failures.set(voice, { abortId, error });
      throw error;
    }
  }

  /** The bot's own voice may be gone, or in another account than today's key. Then the one speaks that it was made from. */
  async function renderInOwnVoice(speech: GeminiSpeech, lastingVoiceId: string | undefined, settings: AppSettings): Promise<Blob> {
    const render = (voiceId?: string) => renderWithGemini({ ...speech, lastingVoiceId: voiceId }, settings, cloudVoicePatienceMs);
    if (!lastingVoiceId || lostVoices.has(lastingVoiceId)) return render();
    try {
      return await render(lastingVoiceId);
    } catch (error) {
      // Only these answers are taken to concern the voice itself. A timeout, a 429 or a 500 is
      // passed on, as the lasting voice may well work next time.
      const isRefused = error instanceof ProviderError && [400, 403, 404].includes(error.facts.status ?? 0);
      if (!isRefused) throw error;
      const sound = await render();
      // Noted only after the voice it was made from has spoken. If that fails as well, the cause
      // may be the text or the key, and the lasting voice mustn't be written off for it.
      lostVoices.add(lastingVoiceId);
      return sound;
    }
  }

  function emotion(): string {
    return (engine.activeSpokenEmotion || "flirty_pro").toLowerCase();
  }

  function isStale(abortId: number): boolean {
    return abortId !== engine.speechAbortId;
  }

  async function play(blob: Blob, sentence: string, abortId: number): Promise<void> {
    // Checked again here because rendering takes time, and a newer reply may have begun since the
    // request.
    if (!isStale(abortId)) await engine.playAudioBlob(blob, abortId, 1, emotion(), extractExpressionCuesAndCleanText(sentence, emotion()).wantsGrin);
  }

  function tellVoice(statusMessage: string): void {
    if (engine.pendingPlaybackMeta) engine.pendingPlaybackMeta.statusMessage = statusMessage;
  }
}

/**
 * Throws instead of answering, so the request that follows it is never reached.
 */
function keepPrivate(text: string, settings: AppSettings): void {
  if (staysOnMachine(text, settings)) throw new Error("The sentence is for the voices of this machine only.");
}

/** For a voice that goes by words alone. */
function shareOf(name: string, level?: number): string {
  // A factor of 1.1 for "speed" gives "at 110% of its usual speed"; exactly 1 gives an empty
  // string, which the style list drops.
  const factor = factorOfLevel(level);
  return factor === 1 ? "" : `at ${Math.round(100 * factor)}% of its usual ${name}`;
}
