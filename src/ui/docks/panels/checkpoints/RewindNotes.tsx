import { useState } from "react";
import { Button } from "../../../kit/controls/Button.tsx";
import { dayAndClock } from "../../../kit/dates.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { Banner } from "../../../kit/layout/Banner.tsx";
import { checkpointsView, dismissStatus, rewindTo } from "./checkpoints-view.ts";

/** How the last thing went, and the way back from the last rewind. */
export function RewindNotes() {
  const { list, status, running } = useServiceState(checkpointsView);
  const [dismissed, setDismissed] = useState("");
  const lastUndo = list?.lastUndo;
  // Once a newer checkpoint stands, the folder has gone on from there.
  const isOpen = lastUndo && ![status?.undoRef, dismissed].includes(lastUndo.undoRef) && lastUndo.at >= (list.checkpoints[0]?.createdAt ?? 0);
  const undoButton = (undoRef: string) => <Button size="small" isBusy={running.includes(undoRef)} onClick={() => void rewindTo(undoRef, true)}>Undo</Button>;
  return (
    <>
      {status && (
        <Banner tone={status.tone === "ok" ? "done" : "waiting"} action={status.undoRef && undoButton(status.undoRef)} onDismiss={dismissStatus}>
          {status.text}
        </Banner>
      )}
      {isOpen && (
        <Banner tone="neutral" action={undoButton(lastUndo.undoRef)} onDismiss={() => setDismissed(lastUndo.undoRef)}>
          {`${lastUndo.onlyFile ?? "The folder"} was put back to ${lastUndo.restoredFrom}: ${dayAndClock.format(lastUndo.at)}.`}
        </Banner>
      )}
    </>
  );
}
