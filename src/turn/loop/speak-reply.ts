import { onBroadcast } from "#platform/windows/broadcast.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import type { TurnRun } from "../turn-run.ts";

/** Several windows may wait for the same speaker: they shall not begin at once. */
const waitAfterSpeaker = { leastMs: 220, spreadMs: 300 };
/** Later, nobody would know what it is about. */
const staleAfterMs = 120_000;
/** A window that crashes doesn't tell that it has ended, and a busy machine may tell it before the turn is free. */
const missedEndMs = 2_000;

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
  let isSilenceWanted = false;
  let start: ReturnType<typeof setTimeout> | undefined;

  const speak = () => {
    const isWanted = speechAbortId === botVoiceEngine.speechAbortId && Date.now() - waitsSince < staleAfterMs;
    if (!isWanted) stop();
    else if (run.maySpeak()) speakReply(run, text, true);
  };
  const speakSoon = () => {
    clearTimeout(start);
    if (!isSilenceWanted) start = setTimeout(speak, waitAfterSpeaker.leastMs + Math.random() * waitAfterSpeaker.spreadMs);
  };
  const stopListening = onBroadcast("vyra_swarm_bus", (signal) => {
    if (signal.type !== "swarm:voice-speaking-end") return;
    isSilenceWanted = signal.isStopped === true;
    speakSoon();
  });
  const watch = setInterval(speakSoon, missedEndMs);
  return stop;

  function stop(): void {
    clearTimeout(start);
    clearInterval(watch);
    stopListening();
  }
}
