import { detectWhisperHallucination, isWakePhrase } from "./heard-words.ts";

/** The level from which a sound counts as speech near the microphone. */
const floorsDbfs = { strict: -30, balanced: -38, relaxed: -44 };
export type GateSensitivity = keyof typeof floorsDbfs;
/** A click is loud, and a murmur steady: speech is both. */
const leastPeak = 0.012;

export interface NearFieldGateResult {
  passed: boolean;
  rms: number;
  dbfs: number;
  peakAbs: number;
  floorDbfs: number;
  reason: "empty_audio_frame" | "near_field_speech_detected" | "below_near_field_dbfs_floor";
}

/** Whether somebody speaks close to the microphone. */
export function evaluateNearFieldGate(
  samples: Float32Array | null | undefined, options: { sensitivity?: GateSensitivity; customFloorDbfs?: number } = {},
): NearFieldGateResult {
  const floorDbfs = options.customFloorDbfs ?? floorsDbfs[options.sensitivity ?? "balanced"];
  if (!samples?.length) return { passed: false, rms: 0, dbfs: -120, peakAbs: 0, floorDbfs, reason: "empty_audio_frame" };
  let [squares, peak] = [0, 0];
  for (const read of samples) {
    const sample = Number.isNaN(read) ? 0 : read;
    squares += sample * sample;
    peak = Math.max(peak, Math.abs(sample));
  }
  const rms = Math.sqrt(squares / samples.length);
  const level = 20 * Math.log10(Math.max(0.000001, rms));
  const passed = level >= floorDbfs && peak >= leastPeak;
  return {
    passed,
    rms,
    dbfs: Math.round(level * 10) / 10,
    peakAbs: Math.round(peak * 10_000) / 10_000,
    floorDbfs,
    reason: passed ? "near_field_speech_detected" : "below_near_field_dbfs_floor",
  };
}

export type ListeningMode = "smart_attention" | "always_listening" | "push_to_talk";

export interface UtteranceFacts {
  nowMs?: number;
  pushToTalkHeld?: boolean;
  nearFieldPassed: boolean;
  /** Absent when the voice wasn't compared. */
  ownerVoiceprintMatched?: boolean;
  wakeWordTriggered?: boolean;
}

export interface AttentionDecision {
  invokeWhisper: boolean;
  reason: string;
}

export interface TranscriptTurnDecision {
  accepted: boolean;
  reason: string;
  /** "" when it isn't accepted. */
  cleanedTranscript: string;
}

/** He may read the answer before he goes on. */
const defaultWindowMs = 30_000;
const shortestWindowMs = 3_000;
const longestWindowMs = 60_000;
/** So often in a row the studio answers whom it doesn't know. A film would go on for its whole length. */
const mostStrangersTurns = 5;

/** Decides what is worth understanding, and what of it is meant for the studio. */
export class ListeningAttentionGate {
  #mode: ListeningMode;
  #windowMs = defaultWindowMs;
  #activeUntilMs = 0;
  #strangersTurns = 0;

  constructor({ mode = "smart_attention", windowMs = 0 }: { mode?: ListeningMode; windowMs?: number } = {}) {
    this.#mode = mode;
    if (windowMs >= shortestWindowMs) this.setWindowMs(windowMs);
  }

  setMode(mode: ListeningMode): void {
    this.#mode = mode;
  }

  setWindowMs(ms: number): void {
    this.#windowMs = Math.min(longestWindowMs, Math.max(shortestWindowMs, Math.round(ms)));
  }

  /** The studio has answered: for a while the owner needs no wake phrase. */
  openAttentionWindow(now = Date.now()): void {
    if (this.#strangersTurns < mostStrangersTurns) this.#activeUntilMs = now + this.#windowMs;
  }

  /** He has called the studio, or touched it. */
  welcomeOwner(now = Date.now()): void {
    this.#strangersTurns = 0;
    this.openAttentionWindow(now);
  }

  isAttentionWindowOpen(now = Date.now()): boolean {
    return this.#mode === "always_listening" || (this.#mode === "smart_attention" && now < this.#activeUntilMs);
  }

  shouldInvokeWhisperForUtterance(facts: UtteranceFacts): AttentionDecision {
    const { nowMs = Date.now(), pushToTalkHeld, nearFieldPassed, ownerVoiceprintMatched, wakeWordTriggered } = facts;
    const run = (reason: string) => ({ invokeWhisper: true, reason });
    const skip = (reason: string) => ({ invokeWhisper: false, reason });
    if (this.#mode === "push_to_talk") return pushToTalkHeld ? run("push_to_talk_active") : skip("push_to_talk_not_held");
    if (!nearFieldPassed) return skip("blocked_far_field_dbfs_gate");
    if (ownerVoiceprintMatched === false) return skip("blocked_non_owner_voiceprint");
    if (this.#mode === "always_listening") return run("always_listening_near_field_ok");
    if (this.isAttentionWindowOpen(nowMs)) return run("smart_attention_window_open");
    if (wakeWordTriggered) {
      this.welcomeOwner(nowMs);
      return run("wake_phrase_opened_window");
    }
    return ownerVoiceprintMatched ? run("standby_owner_voiceprint_wake_check") : skip("zero_whisper_idle_standby");
  }

  evaluateTranscriptTurn(
    transcript: string, { nowMs = Date.now(), pushToTalkHeld = false, ownerVoiceprintMatched }: Partial<UtteranceFacts> = {},
  ): TranscriptTurnDecision {
    const accept = (reason: string) => ({ accepted: true, reason, cleanedTranscript: transcript.trim() });
    const reject = (reason: string) => ({ accepted: false, reason, cleanedTranscript: "" });
    const { isHallucination, reason = "" } = detectWhisperHallucination(transcript);
    if (isHallucination) return reject(reason);
    if (this.#mode === "push_to_talk") return pushToTalkHeld ? accept("push_to_talk_turn") : reject("push_to_talk_released");
    if (this.#mode === "always_listening") return accept("always_listening_turn");
    if (isWakePhrase(transcript)) {
      this.welcomeOwner(nowMs);
      return accept("wake_phrase_matched");
    }
    if (!this.isAttentionWindowOpen(nowMs)) return reject("standby_no_wake_phrase");
    this.#strangersTurns = ownerVoiceprintMatched ? 0 : this.#strangersTurns + 1;
    return accept("followup_within_attention_window");
  }
}
