import { createId } from "#common/ids.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import type { BridgeTranscriptEntry } from "../autopilot-state.ts";
import type { ProjectRecord } from "../project-records.ts";

const mostEntries = 60;
/** As many as the owner's other devices get. With those of forty projects, the page's store would be full after a year. */
const mostWithPayload = 15;
/** The bridge keeps the whole messages. */
const longestPayload = 3000;

type NewEntry = Pick<BridgeTranscriptEntry, "sender" | "summary" | "fullPayload" | "verificationStatus"> &
  Partial<Pick<BridgeTranscriptEntry, "id" | "filesTouched" | "milestoneId">>;

/** The project's transcript with one more hand-off. */
export function withEntry(project: ProjectRecord, entry: NewEntry, now: number): Pick<ProjectRecord, "bridgeTranscript"> {
  const { codingPlatform, turnBaton } = project.workspaceState;
  const added: BridgeTranscriptEntry = {
    id: createId("br", 4),
    projectId: project.id,
    timestamp: now,
    platform: codingPlatform,
    gitHeadHash: turnBaton.lastSyncedGitHead,
    ...entry,
    fullPayload: middleCut(entry.fullPayload, { head: longestPayload / 2, tail: longestPayload / 2 }),
  };
  const entries = [added, ...project.bridgeTranscript].slice(0, mostEntries);
  return { bridgeTranscript: entries.map((one, index) => (index < mostWithPayload || !one.fullPayload ? one : { ...one, fullPayload: "" })) };
}
