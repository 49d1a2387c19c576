/**
 * Turns what a stream's host says or shows into a decision: which OBS scene, action and overlay
 * effect should follow. Nothing here talks to OBS; performStreamCue takes the decision and carries
 * it out. The rules are tried in order and the first match wins, by phrase or by gesture.
 */
export interface StreamCueDecision {
  matched: boolean;
  obsScene?: string;
  /** What OBS is to be asked for. */
  obsAction?: string;
  /**
   * With an effect but no obsScene, performStreamCue only tells the overlay and passes no
   * obsAction on.
   */
  overlayEffect?: string;
  /** The scene comes by itself when the replay is over. */
  sceneAfterReplay?: string;
  summary: string;
}

interface Rule extends Omit<StreamCueDecision, "matched"> {
  phrases?: RegExp;
  gesture?: string;
}

/**
 * Shared, so that a replay returns to the very scene that the pack cue opens.
 */
const packScene = "Overhead Pack-Rip Cam (Macro 4K)";

export const obsAddress = "ws://127.0.0.1:4455";

/**
 * Order matters: a transcript with both "instant replay" and "pack cam" gets the pack scene. Keep
 * the g flag off the phrases, since test() would then remember its position between calls.
 */
const rules: readonly Rule[] = [
  {
    phrases: /time to open a pack|let['’]?s rip this|switch to overhead|pack cam|close up cam/i, gesture: "peace_sign",
    obsScene: packScene, obsAction: "SetCurrentProgramScene", overlayEffect: "pack_rip_mode",
    summary: `🎥 Switched OBS (\`${obsAddress}\`) to **Overhead Pack-Rip Cam** + Enabled Live Card Price Scanner!`,
  },
  {
    phrases: /let['’]?s get a replay|instant replay|clip that pull|run that back/i, gesture: "closed_fist",
    obsScene: "60s Instant Replay Scene", obsAction: "SaveReplayBuffer", overlayEffect: "instant_replay_banner", sceneAfterReplay: packScene,
    summary: "⏪ Triggered OBS `SaveReplayBuffer` + Switched to **60s Instant Replay Scene** (Auto-returns to Pack-Rip Cam)!",
  },
  {
    phrases: /back to face cam|main cam|talk to chat/i,
    obsScene: "Main Host Face Cam", obsAction: "SetCurrentProgramScene", overlayEffect: "clear_card",
    summary: "🎙️ Switched OBS back to **Main Host Face Cam**.",
  },
  {
    gesture: "open_palm", obsScene: "BRB Privacy Screen", obsAction: "SetInputMute", overlayEffect: "brb_banner",
    summary: "✋ Hand Gesture (`Open Palm`): Muted Mic & Switched OBS to **BRB Privacy Screen**.",
  },
  {
    gesture: "thumbs_up", obsAction: "TriggerWinnerBanner", overlayEffect: "tier_3_heavy_hitter",
    summary: "👍 Hand Gesture (`Thumbs Up`): Flashed **SOLD / WINNER CELEBRATION BANNER** on stream overlay!",
  },
];

/** What the stream's host means by what he says or shows. */
export function evaluateStreamVoiceOrGestureTrigger({ voiceTranscript = "", gesture }: { voiceTranscript?: string | undefined; gesture?: string | undefined }): StreamCueDecision {
  // "Thumbs Up" and "thumbs-up" both become "thumbs_up", the form used in the rules.
  const shown = gesture?.trim().toLowerCase().replace(/[\s-]+/g, "_");
  // Without the check for undefined, a call with no gesture would match the first rule that has
  // none.
  const rule = rules.find((known) => known.phrases?.test(voiceTranscript) || (shown !== undefined && known.gesture === shown));
  if (!rule) return { matched: false, summary: "No stream voice cue or gesture matched." };
  const { phrases: _phrases, gesture: _gesture, ...decision } = rule;
  return { matched: true, ...decision };
}
