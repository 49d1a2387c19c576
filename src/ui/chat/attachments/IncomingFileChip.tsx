/*
 * Shows a file that is still being read or stored, with its progress and a way to leave it out.
 */
import { X } from "lucide-react";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { Spinner } from "../../kit/signs/Spinner.tsx";
import { MediaCard } from "../media/MediaCard.tsx";
import { kindOfFile } from "./file-kind.ts";
import { formatBytes } from "./format-bytes.ts";
import type { IncomingFile } from "./ingest-files.ts";
import { kindIcons } from "./kind-icons.ts";

interface IncomingFileChipProps {
  file: IncomingFile;
  onRemove: () => void;
}

/** A file on its way into the next message. */
export function IncomingFileChip({ file: { file, storedShare, leaveOut }, onRemove }: IncomingFileChipProps) {
  // The abort comes first, as it is what stops the work on the file; onRemove only tells the
  // parent.
  function remove() {
    leaveOut.abort();
    onRemove();
  }

  // At null and at 1 the note says "Reading…". Rounding down shows 0.999 as 99 %, never as 100 %.
  const isBeingStored = storedShare !== null && storedShare < 1;
  return (
    <MediaCard
      icon={kindIcons[kindOfFile(file).kind]}
      title={file.name}
      note={isBeingStored ? `${Math.floor(storedShare * 100)} % of ${formatBytes(file.size)}` : "Reading…"}
    >
      <Spinner />
      <IconButton icon={X} label="Leave out this file" size="small" onClick={remove} />
    </MediaCard>
  );
}
