/*
 * Describes the ways of reading a reply aloud as a table of plain values: how much is heard, how
 * the text is shortened, and its speed, pitch and pauses. The table is a Record over VoiceModeId,
 * so a new id in that type needs an entry here before the code compiles. Two functions turn
 * settings into values: one finds the owner's mode, the other the length of a summary. Both answer
 * with something usable for values outside the expected ones.
 */
import type { AppSettings } from "#settings/app-settings.ts";
import type { VoiceModeId } from "../voice-types.ts";

/**
 * Every field is required, so each mode states all its values and none is silently inherited from
 * the default one.
 */
export interface VoiceDeliveryMode {
  /**
   * Must be the same as the key in the table. The types don't enforce this, and ownersVoiceMode
   * searches by this field and not by the key.
   */
  id: VoiceModeId;
  label: string;
  /**
   * A shorter name than the label, as in "Step Guide" for "Step-by-Step Guide".
   */
  shortBadge: string;
  icon: string;
  /** The most that is heard of one reply. */
  maxSpokenChars: number;
  /** The spoken text isn't cut down to its first sentences. */
  bypassSentenceGuillotine: boolean;
  /**
   * Independent of the sentence limit: Story Mode lifts that limit but has this off, while Reading
   * Aloud has both on.
   */
  preserveHeadersAndSteps: boolean;
  /**
   * A factor, so 1 changes nothing. The modes stay between 0.86 for the whisper and 1.04.
   */
  rateMultiplier: number;
  /**
   * A factor as well, kept even closer to 1: from 0.94 to 1.04.
   */
  pitchMultiplier: number;
  /**
   * In milliseconds, from 25 in the summary to 75 in the step-by-step guide, where the listener
   * has to keep up.
   */
  interSentencePauseMs: number;
  /** Taken for one turn, it ends by itself. */
  autoRevertAfterTurn: boolean;
}

/** The ways in which a reply can be read out, in the order of the menu. */
export const voiceDeliveryModes: Readonly<Record<VoiceModeId, Readonly<VoiceDeliveryMode>>> = {
  concise: {
    id: "concise", label: "Summary (Default)", shortBadge: "Summary", icon: "🎙️", maxSpokenChars: 300, bypassSentenceGuillotine: false, preserveHeadersAndSteps: false,
    rateMultiplier: 1, pitchMultiplier: 1, interSentencePauseMs: 25, autoRevertAfterTurn: false,
  },
  storyteller: {
    id: "storyteller", label: "Story Mode", shortBadge: "Story Mode", icon: "📖", maxSpokenChars: 25_000, bypassSentenceGuillotine: true, preserveHeadersAndSteps: false,
    rateMultiplier: 0.94, pitchMultiplier: 1.02, interSentencePauseMs: 55, autoRevertAfterTurn: true,
  },
  verbatim_reader: {
    id: "verbatim_reader", label: "Reading Aloud", shortBadge: "Reading Aloud", icon: "📘", maxSpokenChars: 25_000, bypassSentenceGuillotine: true, preserveHeadersAndSteps: true,
    rateMultiplier: 0.96, pitchMultiplier: 1, interSentencePauseMs: 45, autoRevertAfterTurn: true,
  },
  instructional: {
    id: "instructional", label: "Step-by-Step Guide", shortBadge: "Step Guide", icon: "🛠️", maxSpokenChars: 25_000, bypassSentenceGuillotine: true, preserveHeadersAndSteps: true,
    rateMultiplier: 0.92, pitchMultiplier: 0.99, interSentencePauseMs: 75, autoRevertAfterTurn: false,
  },
  podcast_host: {
    id: "podcast_host", label: "Deep-Dive Explainer", shortBadge: "Deep Dive", icon: "🎧", maxSpokenChars: 12_000, bypassSentenceGuillotine: true, preserveHeadersAndSteps: false,
    rateMultiplier: 1.02, pitchMultiplier: 1.03, interSentencePauseMs: 45, autoRevertAfterTurn: true,
  },
  brainstorm: {
    id: "brainstorm", label: "Live Jam & Riff", shortBadge: "Brainstorm", icon: "⚡", maxSpokenChars: 950, bypassSentenceGuillotine: true, preserveHeadersAndSteps: false,
    rateMultiplier: 1.04, pitchMultiplier: 1.04, interSentencePauseMs: 35, autoRevertAfterTurn: false,
  },
  whisper_companion: {
    id: "whisper_companion", label: "Whisper / Quiet Mode", shortBadge: "Whisper", icon: "🌙", maxSpokenChars: 520, bypassSentenceGuillotine: false, preserveHeadersAndSteps: false,
    rateMultiplier: 0.86, pitchMultiplier: 0.94, interSentencePauseMs: 70, autoRevertAfterTurn: false,
  },
  tactical_brief: {
    id: "tactical_brief", label: "Executive Briefing", shortBadge: "Briefing", icon: "📋", maxSpokenChars: 1400, bypassSentenceGuillotine: true, preserveHeadersAndSteps: true,
    rateMultiplier: 1.03, pitchMultiplier: 1, interSentencePauseMs: 40, autoRevertAfterTurn: true,
  },
  project_director: {
    id: "project_director", label: "Project Director (Live Sitreps)", shortBadge: "Director", icon: "🎯", maxSpokenChars: 750, bypassSentenceGuillotine: true, preserveHeadersAndSteps: false,
    rateMultiplier: 1.02, pitchMultiplier: 1, interSentencePauseMs: 35, autoRevertAfterTurn: false,
  },
  copilot_silent: {
    id: "copilot_silent", label: "Heads-Up Only (Blockers Only)", shortBadge: "Heads-Up", icon: "🔕", maxSpokenChars: 240, bypassSentenceGuillotine: false, preserveHeadersAndSteps: false,
    rateMultiplier: 1, pitchMultiplier: 1, interSentencePauseMs: 30, autoRevertAfterTurn: false,
  },
  navigator_live: {
    id: "navigator_live", label: "Live Co-Pilot (Landmarks)", shortBadge: "Co-Pilot", icon: "🧭", maxSpokenChars: 140, bypassSentenceGuillotine: false, preserveHeadersAndSteps: false,
    rateMultiplier: 1.04, pitchMultiplier: 1, interSentencePauseMs: 25, autoRevertAfterTurn: false,
  },
  architect_review: {
    id: "architect_review", label: "Plan Walkthrough", shortBadge: "Plan Walk", icon: "🏗️", maxSpokenChars: 650, bypassSentenceGuillotine: true, preserveHeadersAndSteps: true,
    rateMultiplier: 0.98, pitchMultiplier: 1, interSentencePauseMs: 45, autoRevertAfterTurn: false,
  },
};

/** The mode that the owner has chosen, which others only take the place of for a turn. */
export function ownersVoiceMode({ voiceDeliveryMode }: AppSettings): VoiceModeId {
  // The stored setting is compared with the known ids instead of being trusted as a key, so a
  // value that no mode has leads to "concise".
  return Object.values(voiceDeliveryModes).find(({ id }) => id === voiceDeliveryMode)?.id ?? "concise";
}

/** How many characters are heard of a summary, by the owner's choice of 1 to 5. */
export function verbosityCharBudget(level: number): number {
  // Level 2.4 is rounded to 2, which is index 1 and gives 220. Level 5 lies behind the end of the
  // list and gets 700, as does anything higher. Math.max holds 0 and less at the first entry;
  // without it, at(-1) would take the last one and give 520.
  return [120, 220, 350, 520].at(Math.max(1, Math.round(level)) - 1) ?? 700;
}
