import { botVoiceEngine } from "#voice/voice-engine.ts";

let playing: HTMLMediaElement | null = null;
/** It goes on when the bot has spoken. */
let isHeldBack = false;
let followsVoice = false;

/** What played before stops, and so does a bot that speaks: two voices at once help nobody. */
export function playAlone(media: HTMLMediaElement): void {
  if (playing !== media) playing?.pause();
  playing = media;
  isHeldBack = false;
  if (botVoiceEngine.getStatus().isSpeaking) botVoiceEngine.stopSpeaking();
  if (!followsVoice) botVoiceEngine.subscribe(({ isSpeaking }) => makeRoom(isSpeaking));
  followsVoice = true;
}

function makeRoom(isSpeaking: boolean): void {
  if (isSpeaking && playing?.paused === false) {
    playing.pause();
    isHeldBack = true;
  } else if (!isSpeaking && isHeldBack) {
    isHeldBack = false;
    if (playing?.isConnected) void playing.play().catch(() => {});
  }
}
