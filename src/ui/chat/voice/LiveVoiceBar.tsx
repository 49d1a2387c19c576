/*
 * Shows the state of a live listening session in words, with a level meter while the microphone is
 * open. The wording and buttons follow the engine's status through React state, whereas the meter
 * subscribes to the same status and writes to its element directly. A bot that speaks takes
 * precedence over the listening state in the text, and hides the button that resumes bookmarked
 * speech.
 */
import { useEffect, useRef } from "react";
import { BrandConfig } from "#settings/brand-config.ts";
import { waitsForName } from "#voice/listening/waits-for-name.ts";
import type { VoiceStatus } from "#voice/voice-types.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { useChatBot } from "../../frame/use-chat-bot.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { StatusLine } from "../../kit/layout/StatusLine.tsx";
import { isTalkHeld } from "./live-voice.ts";
import { audibly } from "./speech-switch.ts";
import { useIsBotSpeaking } from "./use-is-bot-speaking.ts";

/** While the studio listens: whether it hears the owner, and what he can do about it. */
export function LiveVoiceBar() {
  // Leaves out `audioLevel`, which changes far too often to be rendered; `MicrophoneLevel` follows
  // it by itself.
  const status = useServiceState(botVoiceEngine.status, ({ isMicMuted, isListening, isTranscribing, statusMessage, hasBookmarkedSpeech }) => ({
    isMicMuted, isListening, isTranscribing, statusMessage, hasBookmarkedSpeech,
  }));
  const botName = useChatBot()?.name ?? BrandConfig.assistantName;
  const isBotSpeaking = useIsBotSpeaking();
  // While the button is held there is no Mute button: letting go ends the message anyway.
  const isHolding = useServiceState(isTalkHeld);
  const isCallNeeded = useServiceState(waitsForName);
  const { isMicMuted, isListening, hasBookmarkedSpeech } = status;
  return (
    <div className="flex items-center gap-1 rounded-control border border-line bg-raised py-1 pr-1.5 pl-3">
      <div className="mr-1 min-w-0 flex-1">
        <StatusLine tone={isListening ? "running" : "neutral"}>{isBotSpeaking ? `Waiting while ${botName} speaks` : wordState(status, isCallNeeded)}</StatusLine>
      </div>
      {isListening && <MicrophoneLevel />}
      {hasBookmarkedSpeech && !isBotSpeaking && (
        <Button size="small" kind="quiet" onClick={() => botVoiceEngine.resumeBookmarkedSpeech(audibly())}>
          Keep reading
        </Button>
      )}
      {!isHolding && (
        <Button size="small" kind={isMicMuted ? "secondary" : "quiet"} onClick={() => botVoiceEngine.setMicMuted(!isMicMuted)}>
          {isMicMuted ? "Unmute" : "Mute"}
        </Button>
      )}
    </div>
  );
}

type ListeningStatus = Pick<VoiceStatus, "isMicMuted" | "isListening" | "isTranscribing" | "statusMessage">;

/**
 * The order decides where several flags are set: muted while a sentence is still being transcribed
 * reads as muted.
 */
function wordState({ isMicMuted, isListening, isTranscribing, statusMessage }: ListeningStatus, isCallNeeded: boolean): string {
  if (isMicMuted) return "The microphone is muted";
  if (isTranscribing) return "Understanding what you said";
  // The call by name is asked for only once the microphone is open; before that, the engine's own
  // message is shown.
  if (isListening && isCallNeeded) return `Say “Hey ${BrandConfig.assistantName}” to go on`;
  // The microphone still opens, or a bot speaks in another window.
  return isListening ? "Listening" : statusMessage;
}

/** Moves with the owner's voice, many times a second: past React. */
function MicrophoneLevel() {
  const bar = useRef<HTMLSpanElement>(null);
  // The arrow function returns what `subscribe` returns, so React runs it as the cleanup on
  // unmount.
  useEffect(() => botVoiceEngine.status.subscribe(({ audioLevel }) => {
    // Scales the width only and caps it at full: a level of 0.4 gives "0.4 1", and 1.7 gives "1
    // 1".
    if (bar.current) bar.current.style.scale = `${Math.min(1, audioLevel)} 1`;
  }), []);
  return (
    <span aria-hidden className="h-1 w-10 shrink-0 overflow-hidden rounded-full bg-press">
      <span ref={bar} className="block h-full origin-left scale-x-0 rounded-full bg-accent transition-[scale] duration-120" />
    </span>
  );
}
