/*
 * Stacks the plan mode note, the waiting prompts and the voice notes of a chat above the composer;
 * the voice notes load later, and the Suspense around them alone lets the others show meanwhile.
 */
import { Suspense } from "react";
import { lazyPart } from "../../kit/lazy-part.ts";
import { PlanModeNote } from "./PlanModeNote.tsx";
import type { SendMessage } from "./sending/send-composer-contents.ts";
import { WaitingPrompts } from "./WaitingPrompts.tsx";

const VoiceNotes = lazyPart(() => import("../voice/VoiceNotes.tsx").then((module) => module.VoiceNotes));

export function NotesAboveComposer({ sessionId, onSend }: { sessionId: string; onSend: SendMessage }) {
  return (
    <>
      <PlanModeNote sessionId={sessionId} onSend={onSend} />
      <WaitingPrompts sessionId={sessionId} />
      <Suspense>
        <VoiceNotes />
      </Suspense>
    </>
  );
}
