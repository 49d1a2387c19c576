/*
 * Lists the downloads it is given, with the megabytes received and a bar for the share of the
 * whole.
 */
import type { DownloadProgress } from "#common/operations/docked-view-operations.ts";
import { StatusLine } from "../../kit/layout/StatusLine.tsx";
import { ProgressBar } from "../../kit/signs/ProgressBar.tsx";

/** What is being downloaded, along the lower edge of its page. */
export function RunningDownloads({ downloads }: { downloads: readonly DownloadProgress[] }) {
  // 2,500,000 of 10,000,000 bytes show as "2.5 MB" and 0.25. A total of 0 gives the bar null
  // instead of a division by zero.
  return (
    <ul aria-label="Downloads" className="absolute inset-x-0 bottom-0 border-t border-line bg-pane">
      {downloads.map(({ downloadId, name, receivedBytes, totalBytes }) => (
        <li key={downloadId} className="px-3 py-2">
          <StatusLine tone="running" figures={`${(receivedBytes / 1_000_000).toFixed(1)} MB`}>{`Downloading ${name}`}</StatusLine>
          <ProgressBar label={name} value={totalBytes > 0 ? receivedBytes / totalBytes : null} />
        </li>
      ))}
    </ul>
  );
}
