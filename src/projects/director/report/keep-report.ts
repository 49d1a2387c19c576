import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DirectorProjectRecord } from "./director-record.ts";
import { directorRecords } from "./director-records.ts";
import { renderDirectorLiveReport } from "./live-report.ts";

/** A page that is read changes the record several times. */
const restMs = 1000;

/** Keeps DIRECTOR_REPORT.md in each project's folder up to date. To run in one window; gives back what ends it. */
export function keepDirectorReport(): () => void {
  const waiting = new Map<string, ReturnType<typeof setTimeout>>();
  let known = directorRecords.getState();
  const stop = directorRecords.subscribe((records) => {
    const changed = records.filter((record) => record.projectPath && !known.includes(record));
    known = records;
    for (const record of changed) {
      clearTimeout(waiting.get(record.projectKey));
      waiting.set(record.projectKey, setTimeout(() => void writeReport(record), restMs));
    }
  });
  return () => {
    stop();
    for (const timer of waiting.values()) clearTimeout(timer);
  };
}

async function writeReport(record: DirectorProjectRecord): Promise<void> {
  const content = renderDirectorLiveReport(record);
  const request = { projectPath: record.projectPath, relativePath: "DIRECTOR_REPORT.md", content };
  const written = await getShellBridge()?.projectsWriteFile?.(request).catch((error: unknown) => ({ ok: false as const, error }));
  if (written && !written.ok) console.warn("[DaraVor Director] DIRECTOR_REPORT.md was not written", written.error);
}
