/*
 * Stacks the notices about speech. The question and the walkthrough decide for themselves whether
 * to appear, while the live bar and the error note are mounted here.
 */
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { voiceError } from "./live-voice.ts";
import { LiveVoiceBar } from "./LiveVoiceBar.tsx";
import { LocalVoiceQuestion } from "./LocalVoiceQuestion.tsx";
import { VoiceErrorNote } from "./VoiceErrorNote.tsx";
import { WalkthroughBar } from "./WalkthroughBar.tsx";

/** What speech has to tell the owner, above the composer; mostly nothing. */
export function VoiceNotes() {
  // An empty string means no error and is falsy, so no note is rendered for it.
  const error = useServiceState(voiceError);
  const isLive = useServiceState(botVoiceEngine.status, ({ isLiveSession }) => isLiveSession);
  return (
    <>
      <LocalVoiceQuestion />
      <WalkthroughBar />
      {isLive && <LiveVoiceBar />}
      {error && <VoiceErrorNote>{error}</VoiceErrorNote>}
    </>
  );
}
