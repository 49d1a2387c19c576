import { ChevronRight, Trash2, Undo2 } from "lucide-react";
import { useState } from "react";
import type { CheckpointFileChange } from "#common/operations/checkpoint-operations.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { Patch } from "../Patch.tsx";
import { checkpointsView, restoreFile } from "./checkpoints-view.ts";

const openAtFirst = 3;
const pageSize = 100;

/** Which files have changed since a checkpoint, and how. */
export function CheckpointDiff({ tag }: { tag: string }) {
  const files = useServiceState(checkpointsView, (view) => view.files);
  const [count, setCount] = useState(pageSize);
  if (files.length === 0) return <p className="pt-1 pb-3 pl-5.5 text-soft">Nothing has changed since.</p>;
  return (
    <div className="flex flex-col gap-1 pt-1 pb-3 pl-5.5">
      <p className="text-soft">{files.length === 1 ? "1 file has changed since." : `${files.length} files have changed since.`}</p>
      <ul className="flex flex-col">
        {files.slice(0, count).map((file, index) => <ChangedFile key={file.filePath} tag={tag} file={file} isOpenAtFirst={index < openAtFirst} />)}
      </ul>
      {files.length > count && <Button size="small" onClick={() => setCount(count + pageSize)} className="self-start">Show more</Button>}
    </div>
  );
}

/** `tag` is the checkpoint from which it can be brought back. */
export function ChangedFile({ tag, file, isOpenAtFirst }: { tag?: string; file: CheckpointFileChange; isOpenAtFirst: boolean }) {
  const { filePath, change, addedLines, removedLines, patch } = file;
  const [isOpen, setIsOpen] = useState(isOpenAtFirst);
  const isBusy = useServiceState(checkpointsView, ({ running }) => running.includes(`${tag}::${filePath}`));
  const isNew = change === "added";
  return (
    <li className="skip-out-of-view relative">
      <details open={isOpen} onToggle={(event) => setIsOpen(event.currentTarget.open)} className="group/file">
        <summary className="flex min-h-control cursor-pointer list-none items-center gap-1.5 rounded-control pr-9 select-none hover:bg-raised [&::-webkit-details-marker]:hidden">
          <ChevronRight aria-hidden className="size-3.5 shrink-0 text-soft transition-transform group-open/file:rotate-90" />
          <span className="min-w-0 flex-1 truncate font-mono text-code" title={filePath}>{filePath}</span>
          {change !== "changed" && <span className="text-label text-soft">{isNew ? "new" : "deleted"}</span>}
          {addedLines !== undefined && (
            <span className="text-label tabular-nums">
              <span className="text-done">{`+${addedLines}`}</span> <span className="text-failed">{`−${removedLines}`}</span>
            </span>
          )}
        </summary>
        {isOpen && <Patch patch={patch} />}
      </details>
      {tag !== undefined && (
        <IconButton
          icon={isNew ? Trash2 : Undo2}
          size="small"
          label={isNew ? `Delete ${filePath}, as it was then` : `Bring back ${filePath}`}
          disabled={isBusy}
          onClick={() => void restoreFile(tag, filePath)}
          className="absolute top-0.5 right-1"
        />
      )}
    </li>
  );
}
