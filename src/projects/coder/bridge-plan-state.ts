import { z } from "zod";
import { entriesByName, entriesOf } from "#common/stored/entries.ts";
import { oneLine } from "#common/text/one-line.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";

const usualFile = "src/App.tsx";
const usualCriterion = "Compile with zero type errors and verify the UI in the right dock's browser.";

const milestoneSchema = z.object({
  id: z.string(),
  title: z.string(),
  targetFiles: z.array(z.string()),
  acceptanceCriteria: z.array(z.string()),
  status: z.enum(["queued_backlog", "in_progress", "verified"]),
  priority: z.string(),
  attempts: z.number(),
  lastError: z.string().optional(),
  verifiedAt: z.string().optional(),
  /** In whose window it was put off. */
  botId: z.string().optional(),
  projectId: z.string().optional(),
});
export type BacklogMilestone = z.infer<typeof milestoneSchema>;

const truthEntrySchema = z.object({
  milestoneId: z.string(),
  gate1CompilerPassed: z.boolean(),
  gate2VisualDomPassed: z.boolean(),
  gate3GitDiffBoundaryPassed: z.boolean(),
  gitGreenTag: z.string(),
  verifiedTimestamp: z.string(),
  executedBy: z.string(),
});

const planStateSchema = z.object({
  masterPlan: entriesOf(milestoneSchema),
  /** What was verified, by the milestone's id. */
  truthPlan: entriesByName(truthEntrySchema),
  turnBatonHolder: z.enum(["idle", "zerudoravoz_bridge"]),
});
type BridgePlanState = z.infer<typeof planStateSchema>;

interface NewFeature {
  featureTitle: string;
  targetFiles?: string[];
  acceptanceCriteria?: string[];
  priority?: string;
  botId?: string;
  projectId?: string | undefined;
}

/** What coding programs still have to do, and what of it is done. */
export const bridgePlan = storedRecord<BridgePlanState>({
  key: "daravor_bridge_plan_state_v1", schema: planStateSchema, initial: { masterPlan: [], truthPlan: {}, turnBatonHolder: "idle" },
});

export function enqueueFeatureIntoMasterPlanBacklog(feature: NewFeature): BacklogMilestone {
  const { featureTitle, targetFiles, acceptanceCriteria, priority = "after_current_milestone", botId, projectId } = feature;
  const milestone: BacklogMilestone = {
    id: newId(),
    title: featureTitle.trim(),
    targetFiles: targetFiles?.length ? targetFiles : [usualFile],
    acceptanceCriteria: acceptanceCriteria?.length ? acceptanceCriteria : [usualCriterion],
    status: "queued_backlog",
    priority,
    attempts: 0,
    ...(botId && { botId }),
    ...(projectId && { projectId }),
  };
  bridgePlan.update((plan) => {
    const current = plan.masterPlan.findIndex((other) => other.status === "in_progress" && isOfProject(other, projectId));
    const place = priority === "after_current_milestone" && current >= 0 ? current + 1 : plan.masterPlan.length;
    return { ...plan, masterPlan: plan.masterPlan.toSpliced(place, 0, milestone) };
  });
  return milestone;
}

/** Several may be queued at once. */
function newId(at = Date.now()): string {
  const id = `ms_queued_${at.toString(36)}`;
  return bridgePlan.getState().masterPlan.some((other) => other.id === id) ? newId(at + 1) : id;
}

/** The only criterion of what was put off in a bot's window. */
export const queuedIn = (botName: string) => `Queued in ${botName} workspace`;

/** What the owner has put off in a bot's window, and is to be done for this project or for none. */
export function queueOfBot({ masterPlan }: BridgePlanState, bot: { id: string; name: string }, projectId?: string): BacklogMilestone[] {
  return masterPlan.filter((milestone) => milestone.status === "queued_backlog" && [undefined, projectId].includes(milestone.projectId)
    // Earlier ones only have the name, which may change.
    && (milestone.botId ? milestone.botId === bot.id : milestone.acceptanceCriteria[0] === queuedIn(bot.name)));
}

export function removeFromBacklog(milestoneId: string): void {
  bridgePlan.update((plan) => ({ ...plan, masterPlan: plan.masterPlan.filter(({ id }) => id !== milestoneId) }));
}

/** With its bot goes the only place where the owner sees what is queued there. What a program has begun goes on. */
export function removeQueueOfBot(deletedId: string): void {
  bridgePlan.update((plan) => ({ ...plan, masterPlan: plan.masterPlan.filter(({ status, botId }) => status !== "queued_backlog" || botId !== deletedId) }));
}

/** A coding program gets a task: from now on its verdicts are about the milestone of that title, if there is one. */
export function markBacklogMilestoneInProgress(title: string, projectId?: string): void {
  bridgePlan.update((plan) => {
    const meant = plan.masterPlan.find(isOpenAs(title, projectId));
    return {
      ...plan,
      turnBatonHolder: "zerudoravoz_bridge",
      masterPlan: plan.masterPlan.map((milestone) => {
        if (milestone === meant) return { ...milestone, status: "in_progress", attempts: milestone.attempts + 1 };
        return milestone.status === "in_progress" && isOfProject(milestone, projectId) ? { ...milestone, status: "queued_backlog" } : milestone;
      }),
    };
  });
}

/** Its task was taken back: it waits again where the owner has put it off. */
export function putBackIntoBacklog(projectId: string): void {
  const isMeant = (milestone: BacklogMilestone) => milestone.status === "in_progress" && isOfProject(milestone, projectId);
  bridgePlan.update((plan) => ({
    ...plan,
    turnBatonHolder: "idle",
    masterPlan: plan.masterPlan.map((milestone) => (isMeant(milestone) ? { ...milestone, status: "queued_backlog" } : milestone)),
  }));
}

/** What the last check of a milestone has found; "" where it has found nothing, or there is no such milestone. */
export function lastErrorOf(title: string, projectId?: string): string {
  return bridgePlan.getState().masterPlan.find(isOpenAs(title, projectId))?.lastError ?? "";
}

/** Without an id, the verdict is about the milestone in progress. Either way the program's turn is over. */
export function recordBridgeMilestoneVerdict(
  { milestoneId, projectId, verified, summary }: { milestoneId?: string | undefined; projectId?: string | undefined; verified: boolean; summary?: string },
): BacklogMilestone | null {
  const now = new Date().toISOString();
  let judged: BacklogMilestone | null = null;
  bridgePlan.update((plan) => {
    const { masterPlan, truthPlan } = plan;
    const meant = masterPlan.find(({ id }) => id === milestoneId) ?? masterPlan.find((milestone) => milestone.status === "in_progress" && isOfProject(milestone, projectId));
    if (!meant) return plan.turnBatonHolder === "idle" ? plan : { ...plan, turnBatonHolder: "idle" };
    const milestone: BacklogMilestone = verified
      ? { ...meant, status: "verified", verifiedAt: now }
      : { ...meant, lastError: summary || meant.lastError };
    judged = milestone;
    return {
      masterPlan: masterPlan.map((one) => (one === meant ? milestone : one)),
      truthPlan: verified ? { ...truthPlan, [meant.id]: truthEntryOf(meant.id, now) } : truthPlan,
      turnBatonHolder: "idle",
    };
  });
  return judged;
}

function isOpenAs(title: string, projectId: string | undefined) {
  return (milestone: BacklogMilestone) => isOfProject(milestone, projectId) && milestone.status !== "verified" && plain(milestone.title) === plain(title);
}

/** Two companies' programs may be at work at the same time. */
function isOfProject(milestone: BacklogMilestone, projectId = milestone.projectId): boolean {
  return !milestone.projectId || milestone.projectId === projectId;
}

function truthEntryOf(milestoneId: string, verifiedTimestamp: string): z.infer<typeof truthEntrySchema> {
  return {
    milestoneId, gate1CompilerPassed: true, gate2VisualDomPassed: true, gate3GitDiffBoundaryPassed: true,
    gitGreenTag: `vyra-green-${milestoneId}`, verifiedTimestamp, executedBy: "zerudoravoz-bridge",
  };
}

function plain(title: string): string {
  return oneLine(title).toLowerCase();
}
