import { botManager } from "#bots/manager/bot-manager.ts";
import { noteHeard } from "#conversation/session/heard-words.ts";
import { onBroadcast } from "#platform/windows/broadcast.ts";
import { botOfWindow } from "#platform/windows/main-window.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import type { TurnRun } from "../turn-run.ts";
import { shownText } from "./shown-text.ts";

/** Several windows may wait for the same speaker: they shall not begin at once. */
const waitAfterSpeaker = { leastMs: 220, spreadMs: 300 };
/** Later, nobody would know what it is about. */
const staleAfterMs = 300_000;
/** A window that crashes doesn't tell that it has ended, and a busy machine may tell it before the turn is free. */
const missedEndMs = 2_000;
const previewLength = 120;

interface WaitingReply {
  run: TurnRun;
  text: string;
  since: number;
  silenceCount: number;
}

/** Whole replies for which somebody else has to finish first, in the order of their questions. */
let waiting: readonly WaitingReply[] = [];
let stopWaiting: (() => void) | null = null;
let heardRun: TurnRun | null = null;

/** Lets the owner hear a reply: again and again while it streams in, and at last whole. */
export function speakReply(run: TurnRun, text: string, isWhole: boolean): void {
  const settings = loadSettings();
  if (run.isStopped || (!settings.autoSpeak && !botVoiceEngine.isLiveSession)) return;
  if (isWhole) noteHeard(run.sessionId, text);
  if (run !== heardRun && botOfWindow() !== null && !document.hasFocus()) {
    if (isWhole && run.maySpeak()) leaveForOwner(text);
    return;
  }
  const isNext = !waiting.some((reply) => canBegin(reply.run));
  if (isNext && canBegin(run)) return read(run, text, isWhole);
  if (!isWhole || !botVoiceEngine.getActiveGlobalSpeaker()) return;
  waiting = [...waiting, { run, text, since: Date.now(), silenceCount: botVoiceEngine.silenceCount }];
  stopWaiting ??= waitForSpeaker();
}

/** The owner has asked something new, and doesn't listen to what he has asked before any more. */
export function makeRoomForQuestion(): void {
  waiting = [];
  if (botVoiceEngine.getStatus().isSpeechUnderWay) botVoiceEngine.stopSpeaking({ makesRoom: true });
}

/** The bot of this window has answered while the owner works elsewhere: it doesn't talk into that, but says it when he comes back. */
function leaveForOwner(reply: string): void {
  const bot = botManager.getActiveBot();
  const text = shownText(reply);
  if (!bot || !text) return;
  void botManager.triggerBotAlert(bot.id, text.slice(0, previewLength), { reason: "finished", pendingSpokenText: reply });
}

/** While the reply before is still being read out, the next one waits. */
function canBegin(run: TurnRun): boolean {
  return run.maySpeak() && (run === heardRun || !botVoiceEngine.getStatus().isSpeechUnderWay);
}

function read(run: TurnRun, text: string, isWhole: boolean): void {
  if (run !== heardRun) {
    heardRun = run;
    botVoiceEngine.resetStreamingSpeech();
    // It may begin like one that was stopped.
    botVoiceEngine.startNewStepSpeech();
  }
  botVoiceEngine.feedStreamingText(text, loadSettings(), isWhole);
}

/** Reads out what waits as soon as nobody speaks, unless somebody wanted silence. */
function waitForSpeaker(): () => void {
  let isSilenceWanted = false;
  let start: ReturnType<typeof setTimeout> | undefined;

  const readNext = () => {
    waiting = waiting.filter(({ run, since, silenceCount }) =>
      !run.isStopped && silenceCount === botVoiceEngine.silenceCount && Date.now() - since < staleAfterMs);
    const next = isSilenceWanted ? undefined : waiting.find(({ run }) => canBegin(run));
    waiting = waiting.filter((reply) => reply !== next);
    if (waiting.length === 0) stop();
    if (next) read(next.run, next.text, true);
  };
  const readSoon = () => {
    clearTimeout(start);
    start = setTimeout(readNext, waitAfterSpeaker.leastMs + Math.random() * waitAfterSpeaker.spreadMs);
  };
  const stopListening = onBroadcast("vyra_swarm_bus", (signal) => {
    if (signal.type !== "swarm:voice-speaking-end") return;
    isSilenceWanted = signal.isStopped === true;
    readSoon();
  });
  const watch = setInterval(readSoon, missedEndMs);
  return stop;

  function stop(): void {
    clearTimeout(start);
    clearInterval(watch);
    stopListening();
    stopWaiting = null;
  }
}
