/*
 * Lets the owner write a note and send the kept findings to his coding program, then shows where
 * the handoff lies. The note is stored with the council notes of this place, next to the rejected
 * ids and the pinned answers. Sending gathers all three from there, so the form itself holds only
 * the state of the sending and its last success.
 */
import { useState } from "react";
import type { CouncilRun } from "#plans/council/council-types.ts";
import { keptFindings } from "#plans/council/kept-findings.ts";
import { describeReader, sendIdeHandoff } from "#plans/council/papers/ide-handoff.ts";
import { SavedText } from "../../../docks/settings/SavedText.tsx";
import { Button } from "../../../kit/controls/Button.tsx";
import { useCopyFeedback } from "../../../kit/controls/use-copy-feedback.ts";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import { pinnedNotesOf } from "./ask-follow-up.ts";
import { changeCouncilNotes, getCouncilNotes, useCouncilNotes, type CouncilPlace } from "./council-notes.ts";

interface HandoffFormProps {
  place: CouncilPlace;
  run: CouncilRun;
}

/** Hands the findings that the owner keeps to the coding program that has the project open. */
export function HandoffForm({ place, run }: HandoffFormProps) {
  const councilNotes = useCouncilNotes(place);
  const [isWriting, setIsWriting] = useState(false);
  // Only the successful half of the result type is kept, so path, prompt and reader can be read
  // below without checking `ok` again. It stays null until a first handoff succeeds.
  const [handoff, setHandoff] = useState<Extract<Awaited<ReturnType<typeof sendIdeHandoff>>, { ok: true }> | null>(null);
  const { hasCopied, copy } = useCopyFeedback();
  // Gives the button its count: with five findings of which two are rejected, it reads "(3/5)".
  const keptCount = keptFindings(run, councilNotes).length;

  async function write() {
    // Reads the notes at the click and not from the last render, so ids, note and pinned answers
    // all come from the same, newest state.
    const notes = getCouncilNotes(place);
    const checkedIds = keptFindings(run, notes).map(({ id }) => id);
    setIsWriting(true);
    const sent = await sendIdeHandoff({ run, checkedIds, ownerNote: notes.ownerNote, pinnedFollowUpNotes: pinnedNotesOf(notes.followUps) });
    setIsWriting(false);
    // A failure shows as a toast and leaves an earlier handoff on screen. After a success, the
    // prompt to copy is offered only if no reader was reported.
    if (sent.ok) setHandoff(sent);
    else showToast(sent.error, { tone: "failed" });
  }

  return (
    <div className="flex flex-col gap-2 border-t border-line pt-3">
      <SavedText
        label="Your note for the coding program"
        placeholder="Your note for the coding program"
        value={councilNotes.ownerNote}
        onSave={(text) => changeCouncilNotes(place, () => ({ ownerNote: text }))}
      />
      <Button className="self-end" isBusy={isWriting} onClick={() => void write()}>
        {`Send IDE Handoff (${keptCount}/${run.findings.length})`}
      </Button>
      {handoff && (
        <div className="flex items-center gap-3">
          <p className="min-w-0 flex-1 wrap-anywhere">
            It lies in <code className="font-mono text-code">{handoff.path}</code>. {describeReader(handoff.reader)}
          </p>
          {!handoff.reader && <Button onClick={() => void copy(handoff.idePointerPrompt)}>{hasCopied ? "Copied" : "Copy prompt"}</Button>}
        </div>
      )}
    </div>
  );
}
