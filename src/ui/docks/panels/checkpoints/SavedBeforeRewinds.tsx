import type { Checkpoint, CheckpointUndo } from "#common/operations/checkpoint-operations.ts";
import { Fold } from "../../../kit/layout/Fold.tsx";
import { checkpointName } from "./checkpoint-name.ts";
import { CheckpointRow } from "./CheckpointRow.tsx";

/** What stood in the folder each time before something was put back: nobody loses work by a rewind. */
export function SavedBeforeRewinds({ undos, checkpoints }: { undos: readonly CheckpointUndo[]; checkpoints: readonly Checkpoint[] }) {
  const labelOf = (tag: string) => checkpointName(checkpoints.find((checkpoint) => checkpoint.tag === tag)?.label ?? tag);
  return (
    <Fold label="Saved before rewinds">
      <ul className="-mt-3 flex flex-col">
        {undos.map(({ undoRef, restoredFrom, onlyFile, at, isOfUndo }) => {
          const event = onlyFile ? `${onlyFile} was put back` : isOfUndo ? "an undo" : `the rewind to “${labelOf(restoredFrom)}”`;
          return <CheckpointRow key={undoRef} tag={undoRef} label={`Before ${event}`} at={at} />;
        })}
      </ul>
    </Fold>
  );
}
