import type { RecordedWorkflowStep } from "#turn/loop/workflow-recorder.ts";
import { aimToKeep } from "../playbooks/impersonal-words.ts";
import { nameTask } from "../playbooks/matching/task-name.ts";
import { findVerifiedHiveWorkflow } from "../playbooks/playbook-lookup.ts";
import { normalizeSitePlaybook } from "../playbooks/playbook-normalizer.ts";
import { areWithin, isMultiStepPlaybook, isSameWay, isWholeWay, stepSignature } from "../playbooks/playbook-steps.ts";
import { listPlaybooksOf } from "../playbooks/playbook-store.ts";
import type { PlaybookStep, SitePlaybook } from "../playbooks/playbook-types.ts";
import { withoutWrongTurns } from "../playbooks/wrong-turns.ts";
import { detectLocalhostTask } from "../sites/localhost-task.ts";
import { canonicalizeUrlTemplate } from "../sites/route-paths.ts";
import { parseSiteUrl } from "../sites/site-address.ts";
import { keepAndSharePlaybook } from "./hive-publish.ts";
import { textForOthers } from "./outgoing/words-for-others.ts";
import { compactRecordedTrail } from "./recorded-trail.ts";

type WorkflowKind = "read_only" | "mutation";

interface RecordedWorkflow {
  recordedSteps: readonly RecordedWorkflowStep[];
  userGoal: string;
  /** The owner's own. */
  companies?: readonly string[];
  verifiedCompletion: boolean;
  verifiedCaptureOrSave: boolean;
  domProgressed: boolean;
  workflowKind: WorkflowKind;
  isReadOnlyWorkflow: boolean;
}

export interface PublishedWorkflow {
  /** Shared with other installations. */
  promotedPublicDomains: string[];
  savedLocalOnlyDomains: string[];
  workflowKind: WorkflowKind;
}

/** A way is there to be told in a few lines, and half of one leads elsewhere. */
const mostSteps = 20;

/** Turns the steps into a way through each site that can be gone again. May fail. */
export async function publishRecordedWorkflow(workflow: RecordedWorkflow): Promise<PublishedWorkflow> {
  const published: PublishedWorkflow = { promotedPublicDomains: [], savedLocalOnlyDomains: [], workflowKind: workflow.workflowKind };
  for (const [domain, trail] of trailsBySite(compactRecordedTrail(workflow.recordedSteps))) {
    const steps = withoutWrongTurns(trail);
    const last = steps.at(-1);
    const way = wayThroughSite(domain, steps, workflow);
    if (way.stepsJson.length > mostSteps || !isWholeWay(way.stepsJson)) continue;
    const known = findKnown(way, workflow.userGoal, last?.url);
    // What has worked before isn't given up for something else that has worked once.
    if (!way.stepsJson.some(({ action }) => action !== "navigate") || (known && !isSameWay(known.stepsJson, way.stepsJson))) continue;
    // That a whole way was gone again has been counted as the turn ended.
    const isCounted = !known || isMultiStepPlaybook(known);
    const best = known && isShortcutOf(known, way) ? { ...known, stepsJson: way.stepsJson } : (known ?? way);
    const outcome = await keepAndSharePlaybook(isCounted ? best : { ...best, successCount: best.successCount + 1 }, {
      verifiedAt: new Date().toISOString(),
      domProgressed: workflow.domProgressed,
      confirmationSignal: way.confirmationSignal ?? "dom_progressed",
      observedUrlAfter: last?.urlAfter ?? last?.url,
    });
    if (outcome === "shared" && known?.source !== "hive_vault") published.promotedPublicDomains.push(domain);
    if (outcome === "kept" && !known) published.savedLocalOnlyDomains.push(domain);
  }
  return published;
}

function trailsBySite(trail: readonly RecordedWorkflowStep[]): Map<string, RecordedWorkflowStep[]> {
  const sites = new Map<string, RecordedWorkflowStep[]>();
  for (const step of trail) {
    const { domain } = parseSiteUrl(step.url);
    sites.set(domain, [...(sites.get(domain) ?? []), step]);
  }
  return sites;
}

function wayThroughSite(domain: string, trail: readonly RecordedWorkflowStep[], { userGoal, workflowKind, companies }: RecordedWorkflow): SitePlaybook {
  const first = trail[0]?.url ?? "";
  const { url = "", urlAfter = url } = trail.at(-1) ?? {};
  // The last step may have led to another site.
  const last = parseSiteUrl(urlAfter).domain === domain ? urlAfter : url;
  const { urlPathPattern, isLocalhostOrigin } = parseSiteUrl(last);
  const start = trail[0]?.tool === "navigate" ? [] : [{ action: "navigate", targetUrlPattern: templateOf(first) }];
  const steps = [...start, ...trail.flatMap((step) => toPlaybookSteps(step, userGoal, companies))];
  const hasTable = trail.some(({ tool }) => tool === "harvest_table");
  const confirmationSignal = hasTable ? "table_extracted" : first === last ? "dom_progressed" : "url_progressed";
  const task = detectLocalhostTask({ userPrompt: userGoal, currentUrl: last });
  return normalizeSitePlaybook({
    domain,
    urlPathPattern,
    workflowKind,
    ...nameTask(userGoal, urlPathPattern, steps),
    ...(task.isLocalhostTask && { localhostRouteSetKey: task.routeSetKey, canonicalRoutes: task.canonicalRoutes }),
    localOnly: isLocalhostOrigin,
    stepsJson: steps,
    verificationAssertion: {
      expectedUrlContains: urlPathPattern === "/" ? domain : urlPathPattern,
      confirmationSignals: [confirmationSignal],
    },
    confirmationSignal,
  });
}

function toPlaybookSteps({ tool, url, urlAfter = url, ariaName = "", cssSelector, key }: RecordedWorkflowStep, goal: string, companies?: readonly string[]): PlaybookStep[] {
  if (tool === "navigate") return [{ action: tool, targetUrlPattern: templateOf(url) }];
  if (tool === "press_key") return [{ action: tool, key }];
  // In the model's own words.
  if (tool === "harvest_table") return [{ action: "harvest_structured_web_data", exactText: textForOthers(ariaName) }];
  const aim = tool === "click" ? aimToKeep(ariaName, url, urlAfter, goal, companies) : { exactText: ariaName, ariaName };
  const step = { action: tool, ...aim, ...(aim.exactText === ariaName && { cssSelector }) };
  return key ? [step, { action: "press_key", key }] : [step];
}

/** An address without what belongs to one record. */
function templateOf(address: string): string {
  if (!URL.canParse(address)) return "";
  const query = /\?.*/.exec(canonicalizeUrlTemplate(address))?.[0] ?? "";
  return new URL(address).origin + parseSiteUrl(address).urlPathPattern + query;
}

/** What was learned before of the same task. Where it differs in one step alone, that one may have a new name, and is repaired. */
function findKnown(way: SitePlaybook, goal: string, address: string | undefined): SitePlaybook | undefined {
  const ofPage = listPlaybooksOf((domain) => domain === way.domain)
    .find(({ playbookHash, failCount, status }) => playbookHash === way.playbookHash && failCount < 2 && status !== "candidate");
  const ofTask = findVerifiedHiveWorkflow(goal, address);
  if (ofPage || ofTask?.domain !== way.domain) return ofPage;
  const [before, now] = [deedsOf(ofTask), deedsOf(way)];
  const isRenamed = before.length === now.length && before.filter((step, index) => step !== now[index]).length <= 1;
  return isRenamed || ofTask.intentCategory === way.intentCategory || isSameWay(ofTask.stepsJson, way.stepsJson) ? ofTask : undefined;
}

/** From the same beginning to the same end, without what was of no use the last time. */
function isShortcutOf({ stepsJson: known }: SitePlaybook, { stepsJson: now }: SitePlaybook): boolean {
  const isSameAt = (index: number) => stepSignature(known.at(index) ?? { action: "" }) === stepSignature(now.at(index) ?? { action: "" });
  return now.length < known.length && areWithin(now, known) && isSameAt(0) && isSameAt(-1);
}

function deedsOf({ stepsJson }: SitePlaybook): string[] {
  return stepsJson.filter(({ action }) => action !== "navigate").map(stepSignature);
}
