import { z } from "zod";
import { localMinute } from "#common/text/local-day.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { storedList } from "#platform/storage/stored-list.ts";
import { isRecordInCompanyScope } from "../accounts/company-records.ts";
import type { ActivityLogEntry, CoreFields, WritableAgent } from "./contract.ts";

const longestLog = 250;
const longestAnswer = 40;

const entrySchema: z.ZodType<ActivityLogEntry> = z.object({
  id: z.string(),
  timestamp: z.number(),
  actionType: z.string(),
  summary: z.string(),
  url: z.string(),
  details: z.string().optional(),
  status: z.enum(["completed", "blocked", "failed", "denied"]),
  companyEntityId: z.string().optional(),
});

/** What the agent did, newest first, in every window. */
export const activityLog = storedList<ActivityLogEntry>({
  key: "daravor_agent_activity_v1",
  schema: entrySchema,
  idOf: ({ id }) => id,
  compare: (one, other) => other.timestamp - one.timestamp || (one.id < other.id ? 1 : -1),
});

export function addLogEntry(entry: ActivityLogEntry): void {
  activityLog.update((entries) => [entry, ...entries].slice(0, longestLog));
}

/** The owner's no came while the step was at work, which has then written down what it did itself: nothing has come of that. */
export function denyEntriesSince(time: number, actionType: string): void {
  activityLog.update((entries) => entries.map((entry) => (entry.timestamp >= time && entry.actionType === actionType && entry.status === "completed" ? { ...entry, status: "denied" } : entry)));
}

/** Shows the agent the log, also what other windows add. Gives back what ends that. */
export function followActivityLog(agent: WritableAgent<CoreFields>): () => void {
  const show = () => {
    if (agent.activityLog === activityLog.getState()) return;
    agent.activityLog = activityLog.getState();
    agent.emit();
  };
  show();
  return activityLog.subscribe(show);
}

/** What was done for one company. The log holds the names of its customers and pages, which are nothing to another's model. */
export function entriesOfCompany(entries: readonly ActivityLogEntry[], companyEntityId: string): ActivityLogEntry[] {
  return entries.filter((entry) => isRecordInCompanyScope({ recordCompanyEntityId: entry.companyEntityId }, companyEntityId));
}

/** The log as the model reads it. */
export function describeActivityLog(entries: readonly ActivityLogEntry[]): string {
  if (entries.length === 0) return "Activity Log is currently empty.";
  const lines = entries.slice(0, longestAnswer).map(({ timestamp, actionType, status, summary, url }, index) => {
    const address = url && ` | URL: ${url}`;
    return `${index + 1}. [${localMinute(timestamp)}] (${actionType.toUpperCase()} - ${status}) ${summary}${address}`;
  });
  // Titles of pages are among it.
  return ["=== VYRA BOT PERSISTENT ACTIVITY LOG ===", ...lines.map(escapeOutsideText)].join("\n");
}
