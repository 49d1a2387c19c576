import { onBroadcast } from "#platform/windows/broadcast.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import type { TurnRun } from "../turn-run.ts";

/** Several windows may wait for the same speaker: they shall not begin at once. */
const waitAfterSpeaker = { leastMs: 220, spreadMs: 300 };
/** Later, nobody would know what it is about. */
const staleAfterMs = 120_000;

let stopWaiting = () => {};

/** Lets the owner hear a reply: again and again while it streams in, and at last whole. */
export function speakReply(run: TurnRun, text: string, isWhole: boolean): void {
  stopWaiting();
  const settings = loadSettings();
  if (run.isStopped || (!settings.autoSpeak && !botVoiceEngine.isLiveSession)) return;
  if (run.maySpeak()) botVoiceEngine.feedStreamingText(text, settings, isWhole);
  else if (isWhole && botVoiceEngine.getActiveGlobalSpeaker()) stopWaiting = speakNext(run, text);
}

/** Waits for the end of who is speaking, unless the owner wants silence or something else is spoken here. */
function speakNext(run: TurnRun, text: string): () => void {
  const { speechAbortId } = botVoiceEngine;
  const waitsSince = Date.now();
  return onBroadcast("vyra_swarm_bus", (signal) => {
    if (signal.type !== "swarm:voice-speaking-end" || signal.isStopped) return;
    const speak = () => {
      const isWanted = speechAbortId === botVoiceEngine.speechAbortId && Date.now() - waitsSince < staleAfterMs;
      if (isWanted && run.maySpeak()) speakReply(run, text, true);
    };
    setTimeout(speak, waitAfterSpeaker.leastMs + Math.random() * waitAfterSpeaker.spreadMs);
  });
}
