/*
 * Gathers the parts around the text field into groups for the composer: notices above it, chips
 * for the message, menus and speech buttons. The groups hold no state; they pass on the chat's id
 * or the function that sends, and the parts decide for themselves what to show. Left drafts are
 * told of when the chips first appear.
 */
import { useEffect } from "react";
import { answersElsewhere } from "#models/home-base/answers-elsewhere.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { CommandNotices } from "../commands/CommandNotices.tsx";
import { SecureBlock } from "../secure/SecureBlock.tsx";
import { MicrophoneButton } from "../voice/MicrophoneButton.tsx";
import { VoiceModePill } from "../voice/VoiceModePill.tsx";
import { CameraChip } from "./CameraChip.tsx";
import { OwnBranchChip } from "./context/OwnBranchChip.tsx";
import { PickedElementChip } from "./context/PickedElementChip.tsx";
import { tellOfLeftDrafts } from "./left-drafts.ts";
import { AddMenu } from "./menus/AddMenu.tsx";
import { BrainMenu } from "./menus/BrainMenu.tsx";
import { FreedomMenu } from "./menus/FreedomMenu.tsx";
import { RouteTargetChip } from "./menus/RouteTargetChip.tsx";
import { TaskKindChip } from "./menus/TaskKindChip.tsx";

// What comes to the text field a moment later. It can be written in without.
export { DraftAttachments } from "./DraftAttachments.tsx";
export { ComposerSuggestionPopup } from "./suggestions/ComposerSuggestionPopup.tsx";

/** `onSend` sends what stands in the composer, with a note for the model. */
export function NoticesAbove({ onSend }: { onSend: (note: string) => void }) {
  return (
    <>
      <CommandNotices />
      <SecureBlock onSend={onSend} />
    </>
  );
}

/** What goes with the message, or decides who gets it. */
export function DraftChips({ sessionId }: { sessionId: string }) {
  // The empty list makes it run after the first render and not again when `sessionId` changes. As
  // it is handed over as the effect itself, React would take a function it returns for the
  // cleanup.
  useEffect(tellOfLeftDrafts, []);
  return (
    <>
      <RouteTargetChip />
      <TaskKindChip sessionId={sessionId} />
      <OwnBranchChip />
      <PickedElementChip />
      <CameraChip />
    </>
  );
}

/**
 * The brain menu goes away while answers come from elsewhere; the other two menus stay.
 */
export function MessageMenus({ sessionId }: { sessionId: string }) {
  const isAnsweredElsewhere = useServiceState(answersElsewhere);
  return (
    <>
      <AddMenu sessionId={sessionId} />
      {!isAnsweredElsewhere && <BrainMenu />}
      <FreedomMenu />
    </>
  );
}

/**
 * The microphone button hands over the chat's id with the text, so the receiver needn't assume
 * that the words belong to the chat on screen.
 */
export function SpeechButtons({ onSend }: { onSend: (text: string, sessionId: string) => void }) {
  return (
    <>
      <VoiceModePill />
      <MicrophoneButton onSend={onSend} />
    </>
  );
}
