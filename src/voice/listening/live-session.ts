/*
 * Keeps at most one listening session and turns what the owner says into messages. It chooses a
 * way to recognise speech and opens an ear for it. An utterance from the microphone ear passes the
 * attention gate twice, before recognition and again with its words; the browser's words pass only
 * the second time. Meanwhile adapt(), called by a timer and by the setters, opens and closes the
 * ear for muting and for speaking bots. Work that resumes after a wait compares its session with
 * the current one, so an ended session sends no more messages.
 */
import { reasonOf } from "#common/text/reason-of.ts";
import { sampleRate } from "#common/voice/speech-models.ts";
import { outlastHost } from "#platform/shell/when-host-is-there.ts";
import { isCloudGatewayConnected } from "#settings/brand-config.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";
import { loadSettings } from "#settings/settings-store.ts";
import type { ListeningMethods, VoiceEngine } from "../engine/engine-context.ts";
import type { LiveSessionOptions } from "../voice-types.ts";
import { ListeningAttentionGate } from "./attention-gate.ts";
import { findBrowserRecogniser, openBrowserEar } from "./browser-ear.ts";
import { transcribeAudioViaCloudGateway } from "./cloud-transcription.ts";
import type { Ear, Heard } from "./ear.ts";
import { hasLocalRecogniser, isStrongEnough, transcribeLocally } from "./local-recogniser.ts";
import { playRecorded } from "./last-recording.ts";
import { openMicrophoneEar } from "./microphone-ear.ts";
import { needsRecogniserText, tooWeakText } from "./why-nobody-listens.ts";
import { obeySpokenCommand } from "./spoken-commands.ts";
import type { Utterance } from "./utterances.ts";
import { hasVoiceprint, isOwnersVoice } from "./voiceprint.ts";
import { waitsForName } from "./waits-for-name.ts";

type LiveMethods = Pick<
  ListeningMethods,
  "startLiveVoiceSession" | "stopLiveVoiceSession" | "finishLiveVoiceSession" | "setMicMuted" | "setMicPausedForBotSpeech" | "isOwnerTalking" | "openAttentionWindow" | "playLastRecordedMicAudio"
>;

/** What turns speech into text: this machine, the browser's recogniser, or the gateway. */
type Way = "local" | "browser" | "gateway";

interface Session {
  options: LiveSessionOptions;
  way: Way;
  /**
   * Null until the ear has been opened. What changes before that is kept in isOpen and handed over
   * by listen().
   */
  ear: Ear | null;
  isOpen: boolean;
  /**
   * Asked once at the start; a voiceprint enrolled later counts from the next session on.
   */
  knowsOwner: boolean;
  lastRecorded: Float32Array | null;
  watch: ReturnType<typeof setInterval>;
  /** Lets go of the lock that one window has while it listens. */
  release(): void;
}

const pausedText = "Listening had paused. Press the microphone, and say it again.";
const watchMs = 250;
const levelMs = 125;

/** The microphone stays open, and what the owner says to the studio becomes messages. */
export function createLiveSession(engine: VoiceEngine): LiveMethods {
  const attention = new ListeningAttentionGate();
  let session: Session | null = null;
  let isBotSpeaking = false;
  let levelToldAt = 0;

  return {
    async startLiveVoiceSession(options) {
      if (session) return;
      // He wants to speak himself, and can have the rest read to him later.
      if (engine.getStatus().isSpeaking) engine.bookmarkCurrentSpeechQueue();
      const current: Session = {
        options, way: "local", ear: null, isOpen: true, knowsOwner: false, lastRecorded: null, watch: setInterval(() => adapt(current), watchMs), release() {},
      };
      // Set before the first await, so that a second start returns at once and a stop during the
      // opening is noticed.
      session = current;
      // Two windows would send the same sentence twice.
      const listening = new Promise<void>((resolve) => (current.release = resolve));
      // The lock is held until release() resolves the promise. Because of steal, a newer window
      // takes it over, the request here rejects, and this session ends.
      navigator.locks?.request("daravor_listening", { steal: true }, () => listening).catch(() => end(current, "Another window listens now."));
      isBotSpeaking = false;
      attention.setMode(options.isPushToTalk ? "push_to_talk" : "smart_attention");
      // Starting counts as a call: the first sentence needs no name, and the strangers' turns are
      // counted from zero.
      attention.welcomeOwner();
      engine.emitStatus({ isLiveSession: true, isMicMuted: false, statusMessage: "Opening the microphone..." });
      current.knowsOwner = await hasVoiceprint();
      await listen(current, await findWays(current));
    },

    stopLiveVoiceSession() {
      if (session) end(session);
    },

    async finishLiveVoiceSession() {
      const current = session;
      if (!current) return;
      // The watch stops first, or adapt() could close the ear and drop the last words while they
      // are still being understood.
      clearInterval(current.watch);
      await current.ear?.finish();
      if (session === current) end(current);
    },

    setMicMuted(isMuted) {
      if (!isMuted) attention.welcomeOwner();
      // This has to come before adapt(), which reads from the engine whether the microphone is
      // muted.
      engine.emitStatus({ isMicMuted: isMuted, ...(isMuted && { audioLevel: 0, liveInterimText: "" }) });
      if (session) adapt(session);
      // It may have been closed already, for a bot that speaks.
      if (session?.ear) tellState(session);
      return isMuted;
    },

    setMicPausedForBotSpeech(isPaused) {
      isBotSpeaking = isPaused;
      if (session) adapt(session);
    },

    isOwnerTalking: () => engine.isRecording || Boolean(session?.isOpen && session.ear?.isHearing()),

    openAttentionWindow: () => attention.openAttentionWindow(),

    async playLastRecordedMicAudio() {
      if (session?.lastRecorded) await playRecorded(engine, session.lastRecorded);
    },
  };

  async function findWays({ knowsOwner }: Session): Promise<Way[]> {
    // The first way is used and the rest are what to try next. The local one has no successor, so
    // its failure doesn't send speech elsewhere.
    if (await hasLocalRecogniser(engine)) return ["local"];
    // Without any way, listen() ends the session and says what is lacking.
    if (isLocalOnly(loadSettings())) return [];
    // The browser's recogniser can't be told to hear the owner alone.
    const hasBrowser = findBrowserRecogniser() !== null && !knowsOwner;
    return [...(hasBrowser ? ["browser" as const] : []), ...(isCloudGatewayConnected() ? ["gateway" as const] : [])];
  }

  async function listen(current: Session, [way, ...others]: Way[]): Promise<void> {
    if (session !== current) return;
    if (!way) return end(current, (await isStrongEnough(engine)) ? needsRecogniserText : tooWeakText);
    current.way = way;
    try {
      const ear = await openEar(current, others);
      // The session was ended while the ear was being opened. end() couldn't close it yet, so that
      // is done here.
      if (session !== current) return ear.close();
      current.ear = ear;
      ear.setOpen(current.isOpen);
      tellState(current);
    } catch (error) {
      end(current, reasonOf(error));
    }
  }

  async function openEar(current: Session, others: Way[]): Promise<Ear> {
    const { options, way } = current;
    const onWords = (heard: Heard) => takeWords(current, heard);
    const onLost = (reason: string) => end(current, reason);
    const Recogniser = way === "browser" && findBrowserRecogniser();
    if (Recogniser) {
      return openBrowserEar(Recogniser, {
        onWords, onLost,
        onInterimWords: (liveInterimText) => engine.emitStatus({ liveInterimText }),
        // The browser's ear has closed itself before it calls this, so two ears don't listen at
        // once.
        onUnreachable: () => void listen(current, others),
      });
    }
    const isFree = way === "local";
    // It loads while the owner still speaks his first sentence.
    if (isFree) transcribeLocally(new Float32Array(sampleRate)).catch(() => {});
    return openMicrophoneEar({
      deviceId: options.selectedMicId, isPushToTalk: Boolean(options.isPushToTalk), isFree, onWords, onLost, onLevel: tellLevel,
      // What the owner has said isn't lost with the host.
      recognise: (utterance) => outlastHost(() => recognise(current, utterance)),
      onTranscribing: (isTranscribing) => engine.emitStatus({ isTranscribing }),
    });
  }

  async function recognise(current: Session, { samples, startedAt }: Utterance): Promise<Heard> {
    // The host came back after he had turned the microphone off.
    if (session !== current) throw new Error(pausedText);
    const { way, knowsOwner } = current;
    // Kept before the gate decides, so that he can also play back what wasn't understood.
    current.lastRecorded = samples;
    const isMatched = knowsOwner ? await isOwnersVoice(samples) : undefined;
    // Closeness and the held button are given as met, which leaves the mode, the voice and the
    // window to decide. Without a voiceprint the match is undefined, which isn't taken for a
    // stranger; only false blocks.
    const { invokeWhisper, reason } = attention.shouldInvokeWhisperForUtterance({
      nowMs: startedAt, nearFieldPassed: true, pushToTalkHeld: true, ownerVoiceprintMatched: isMatched,
    });
    // Only its words tell whether it calls the studio. Until that is certain, it doesn't leave this machine.
    const mayBeCall = reason === "zero_whisper_idle_standby";
    // This happens when the window is closed and no voice was compared. Another way than the local
    // one would send out speech that may not be meant for the studio, so the session pauses
    // instead.
    if (mayBeCall && way !== "local") throw new Error(pausedText);
    const transcribe = way === "local" ? transcribeLocally : transcribeAudioViaCloudGateway;
    // What the gate has blocked gets empty words, and takeWords() then rejects them as an empty
    // transcript.
    return { words: invokeWhisper || mayBeCall ? await transcribe(samples) : "", startedAt, isOwnersVoice: isMatched };
  }

  function takeWords(current: Session, { words: heard, startedAt, isOwnersVoice: isMatched }: Heard): void {
    if (session !== current) return;
    // The button counts as held even here, since finish() delivers the words after it was let go.
    const { accepted, reason, cleanedTranscript: words } = attention.evaluateTranscriptTurn(heard, {
      nowMs: startedAt, pushToTalkHeld: true, ownerVoiceprintMatched: isMatched,
    });
    // The studio's mood goes by his words, which then stand in the chat.
    if (accepted) engine.emitStatus({ liveInterimText: words });
    engine.emitStatus({ liveInterimText: "" });
    if (!accepted) return;
    if (obeySpokenCommand(engine, words)) return;
    // It began while he was being understood.
    if (engine.getStatus().isSpeaking) engine.bookmarkCurrentSpeechQueue();
    // The second value tells whether this is surely for the studio: a matched voice, a wake phrase
    // or the held button make it true, a follow-up without a match makes it false.
    current.options.onLiveSentence(words, isMatched || reason !== "followup_within_attention_window", startedAt);
  }

  /** Hears nothing while muted, or while a bot speaks in any window; but who holds the button is heard, whoever speaks. */
  function adapt(current: Session): void {
    // The setting can change during a session. From then on nothing may leave the machine, so the
    // session ends.
    if (current.way !== "local" && isLocalOnly(loadSettings())) return end(current, needsRecogniserText);
    const isQuiet = !isBotSpeaking && engine.getActiveGlobalSpeaker() === null;
    const isOpen = !engine.isMicMuted && (isQuiet || Boolean(current.options.isPushToTalk));
    // The watch comes here four times a second, so only a change may count: each setOpen(true)
    // opens the attention window anew, and it would never run out.
    if (isOpen !== current.isOpen) setOpen(current, isOpen);
    // The gateway hears nothing that may not be meant for it, and so no name.
    const canBeCalled = isOpen && !current.options.isPushToTalk && current.way !== "gateway";
    waitsForName.update(canBeCalled && !attention.isAttentionWindowOpen());
  }

  function setOpen(current: Session, isOpen: boolean): void {
    current.isOpen = isOpen;
    // The ear mostly opens again after a bot has spoken, and a reply to that needs no name.
    if (isOpen) attention.openAttentionWindow();
    current.ear?.setOpen(isOpen);
    if (current.ear) tellState(current);
  }

  function tellState({ isOpen }: Session): void {
    const statusMessage = engine.isMicMuted
      ? "Microphone muted — click Unmute Mic in the top bar to resume speaking"
      : isOpen ? "Listening — speak naturally..." : "Vyra Bot is speaking...";
    engine.emitStatus({ isListening: isOpen, audioLevel: isOpen ? 0.05 : 0, statusMessage });
  }

  function tellLevel(audioLevel: number): void {
    // Frames come faster than a display needs them; at most eight levels a second go out.
    if (Date.now() - levelToldAt < levelMs) return;
    levelToldAt = Date.now();
    engine.emitStatus({ audioLevel });
  }

  function end(current: Session, reason?: string): void {
    // A stop, a lost lock and a failing ear may all end the same session; only the first one does
    // anything.
    if (session !== current) return;
    // Cleared before the rest, so that words which closing the ear may still bring find no
    // session.
    session = null;
    clearInterval(current.watch);
    current.release();
    current.ear?.close();
    waitsForName.update(false);
    engine.emitStatus({
      isLiveSession: false, isMicMuted: false, isListening: false, isTranscribing: false, audioLevel: 0, liveInterimText: "", statusMessage: "",
    });
    // Told last, when everything is reset, so that a new session can be started from within
    // onError.
    if (reason) current.options.onError(reason);
  }
}
