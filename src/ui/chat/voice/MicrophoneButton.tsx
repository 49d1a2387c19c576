import { Mic, MicOff } from "lucide-react";
import { useEffect, useRef, type MouseEvent, type PointerEvent } from "react";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { isTalkHeld, listenWhileHeld, toggleLiveVoice, type SendText } from "./live-voice.ts";

const holdMs = 320;

interface MicrophoneButtonProps {
  onSend: SendText;
  /** While the studio doesn't listen. */
  hint?: string;
  name?: string;
}

/** A click begins to listen or ends it; held, it listens until it is let go. */
export function MicrophoneButton({ onSend, hint = "Talk (hold for a single message)", name = hint }: MicrophoneButtonProps) {
  const { isLiveSession, isMicMuted } = useServiceState(botVoiceEngine.status, (status) => ({
    isLiveSession: status.isLiveSession,
    isMicMuted: status.isMicMuted,
  }));
  const listening = useServiceState(isTalkHeld) ? "Let go to send" : "Stop listening";
  const holdTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const isHeld = useRef(false);
  // The session outlasts many renderings.
  const send = useRef(onSend);
  useEffect(() => {
    send.current = onSend;
  });
  const sendText: SendText = (...said) => send.current(...said);

  function beginPushToTalkHold({ pointerType, button, pointerId, currentTarget }: PointerEvent<HTMLButtonElement>) {
    isHeld.current = false;
    if (pointerType === "mouse" && button !== 0) return;
    // He may let go beside it.
    currentTarget.setPointerCapture(pointerId);
    clearTimeout(holdTimer.current);
    holdTimer.current = setTimeout(() => (isHeld.current = listenWhileHeld(sendText)), holdMs);
  }

  function release() {
    clearTimeout(holdTimer.current);
    if (isHeld.current) void botVoiceEngine.finishLiveVoiceSession();
  }

  /** The click that follows a hold is none. On a touch screen it may come a while after. Only keys click without a press. */
  function click({ detail }: MouseEvent) {
    if (!isHeld.current || detail === 0) toggleLiveVoice(sendText);
  }

  return (
    <IconButton
      icon={isMicMuted ? MicOff : Mic}
      label={isLiveSession ? listening : hint}
      aria-label={isLiveSession ? listening : name}
      onPointerDown={beginPushToTalkHold}
      onPointerUp={release}
      onPointerCancel={release}
      onContextMenu={(event) => event.preventDefault()}
      // Keeps the focus in the text field.
      onMouseDown={(event) => event.preventDefault()}
      onClick={click}
      className={`touch-none rounded-full! ${isLiveSession ? "bg-accent/12! text-accent!" : ""}`}
    />
  );
}
