import { z } from "zod";
import type { CrossBrowserEngine, MissionRemoteStatus, WorkspaceFacts } from "#common/operations/mission-operations.ts";
import { entriesByName } from "#common/stored/entries.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { observable, type Listener } from "#platform/state/observable.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { withWholeBoxes } from "#plans/blueprint/normalize-plan-markdown.ts";
import { parseBlueprintMarkdown } from "#plans/blueprint/parse-blueprint.ts";
import { findFetchedPlan } from "#plans/store/fetch-plan.ts";
import { planOfFolder } from "#plans/store/plan-of-folder.ts";
import { headOf } from "#plans/store/plan-revision.ts";
import { getPlansWorkspaceSnapshot, plansState } from "#plans/store/plan-store.ts";
import { directorRecords } from "#projects/director/report/director-records.ts";
import { normalizeProjectPath } from "#projects/hub/project-names.ts";
import { currentSettings, loadSettings } from "#settings/settings-store.ts";
import { appAtlas } from "../atlas/app-atlas.ts";
import { atlasModuleStatus } from "../atlas/atlas-modules.ts";
import { writeMissionReport } from "./mission-report.ts";
import { countQa, digestOf, emptySnapshot, type MissionQa, type MissionSnapshot } from "./mission-snapshot.ts";
import type { RemoteClientContext, ReportedContext } from "./remote-client-context.ts";

const refreshMs = 15_000;

/** By folder: when the owner last looked, and how the last run in several browsers ended. */
const kept = storedRecord({
  key: "daravor_mission_v1",
  schema: entriesByName(z.object({ lookedAt: z.number().optional(), verdict: z.enum(["PASS", "FAIL"]).optional() })),
  initial: {},
});

const snapshot = observable<MissionSnapshot>(emptySnapshot);
const remote = observable<MissionRemoteStatus>({});
const clientContext = observable<ReportedContext | null>(null);
let facts: WorkspaceFacts | null = null;
/** Undefined as long as nobody has named one: then it's the project of the settings. */
let workspace: string | undefined;
/** Which folder `facts` and `since` belong to. */
let folder = "";
let since: number | undefined;
/** Of the folder, "" for none: his own file counts where the studio has no plan for the project. */
let masterPlan = "";
let isRead = false;
let followers = 0;
let stopFollowing = () => {};

/** Where the work in the project at hand stands. It rests while no screen shows it. */
export const missionControlService = {
  getSnapshot: snapshot.getState,
  getRemoteStatus: remote.getState,
  subscribeRemoteStatus: remote.subscribe,

  subscribe(listener: Listener<MissionSnapshot>): () => void {
    const stop = snapshot.subscribe(listener);
    followers += 1;
    if (followers === 1) stopFollowing = follow();
    return () => {
      stop();
      followers -= 1;
      if (followers === 0) stopFollowing();
    };
  },

  /** On a phone, its computer tells: there is no folder to read. */
  takeSnapshot(next: MissionSnapshot): void {
    snapshot.update(next);
  },

  /** The owner has seen what has happened in this project: its next digest begins here. */
  markSeen(cwd: string): void {
    keep(cwd, { lookedAt: Date.now() });
    if (cwd === folder) since = undefined;
  },

  /** Null for no folder. */
  syncWorkspace(cwd: string | null, _companyEntityId: string): void {
    if ((cwd ?? "") === workspace) return;
    workspace = cwd ?? "";
    if (followers > 0) void refresh();
    else describe();
  },

  updateRemoteClientContext(context: RemoteClientContext): void {
    clientContext.update(context);
  },

  /** Of the studio's window; one beside it hears it from there. */
  clientContext,

  /** With "" the phone hears nothing any more. */
  async setRelay(url: string): Promise<string | null> {
    const answer = await getShellBridge()?.missionSetRelay?.({ url }).catch(asFailure);
    if (!answer) return "That needs the studio's program on this computer.";
    if (!answer.ok) return answer.error;
    remote.update(answer);
    return null;
  },

  /** Null where the host can't. */
  async runCrossBrowserQa(url: string, engines: CrossBrowserEngine[]) {
    // The owner may turn to another project meanwhile.
    const cwd = folderAtHand();
    const answer = await getShellBridge()?.qaCrossBrowserRun?.({ url, engines });
    // Where no browser gets there, such as to a server that doesn't run, nothing was checked.
    if (answer?.ok && answer.findings.some(({ loaded }) => loaded)) {
      const isClean = answer.findings.every(({ loaded, consoleErrors, failedRequests = [] }) => loaded && consoleErrors.length + failedRequests.length === 0);
      keep(cwd, { verdict: isClean ? "PASS" : "FAIL" });
      describe();
    }
    return answer ?? null;
  },

  exportCombinedReport: () => writeMissionReport(snapshot.getState(), clientContext.getState(), Date.now()),
};

const folderAtHand = () => workspace ?? loadSettings().activeProjectPath ?? "";

/** What is known of another project doesn't count here. */
function turnToFolderAtHand(): string {
  if (folder !== folderAtHand()) [folder, facts, since, masterPlan, isRead] = [folderAtHand(), null, undefined, "", false];
  return folder;
}

function follow(): () => void {
  if (isPairedPhone()) return () => {};
  const refreshInSight = () => void (document.hidden || refresh());
  const timer = setInterval(refreshInSight, refreshMs);
  document.addEventListener("visibilitychange", refreshInSight);
  const followSettings = () => void (folder !== folderAtHand() && refresh());
  const stops = [currentSettings.subscribe(followSettings), directorRecords.subscribe(describe), plansState.subscribe(describe), appAtlas.subscribe(describe)];
  void refresh();
  void getShellBridge()?.missionGetRemoteStatus?.().then(remote.update, () => {});
  return () => {
    clearInterval(timer);
    document.removeEventListener("visibilitychange", refreshInSight);
    stops.forEach((stop) => stop());
  };
}

async function refresh(): Promise<void> {
  const cwd = turnToFolderAtHand();
  since ??= kept.getState()[cwd]?.lookedAt;
  const bridge = cwd ? getShellBridge() : null;
  const [answer, files] = await Promise.all([
    bridge?.missionGetWorkspaceFacts?.({ cwd, since }).catch(() => null), bridge?.atlasReadFourPlans?.({ cwd }).catch(() => null),
  ]);
  if (cwd !== folderAtHand()) return;
  if (answer?.ok) facts = answer;
  if (files?.ok) masterPlan = files.plans.find(({ key }) => key === "master")?.content ?? "";
  isRead = true;
  describe();
}

function describe(): void {
  const workspacePath = turnToFolderAtHand();
  const plan = planOfFolder(getPlansWorkspaceSnapshot(), workspacePath);
  const record = directorRecords.getState().find(({ projectKey }) => workspacePath && projectKey === normalizeProjectPath(workspacePath));
  const { index, assignments, cwd } = appAtlas.getState();
  const verdict: MissionQa["overallVerdict"] = kept.getState()[workspacePath]?.verdict ?? "IDLE";
  const next: MissionSnapshot = {
    workspacePath,
    isRead,
    reportTail: { branchName: facts?.branchName ?? null },
    progress: {
      build: {
        pausedAtReviewBeforeLive: record?.activeStage === "awaiting_live_approval",
        ...(plan ? { doneSteps: plan.completedSteps, totalSteps: plan.totalSteps } : countSteps(masterPlan)),
      },
      qa: countQa(record?.pageAudits ?? [], verdict),
    },
    catchUpDigest: digestOf(facts?.commitsSince ?? [], since && plan ? stepsFinishedSince(plan.planId, since) : []),
    recentDiffs: facts?.recentDiffs ?? [],
    atlasModules: cwd === workspacePath ? (index?.sections ?? []).map((section) => atlasModuleStatus(section, assignments)) : [],
  };
  if (JSON.stringify(next) !== JSON.stringify(snapshot.getState())) snapshot.update(next);
}

function countSteps(markdown: string): { doneSteps: number; totalSteps: number } {
  const { checklist } = parseBlueprintMarkdown(withWholeBoxes(markdown));
  return { doneSteps: checklist.filter(({ status }) => status === "done").length, totalSteps: checklist.length };
}

function stepsFinishedSince(planId: string, time: number): string[] {
  const steps = headOf(findFetchedPlan(planId))?.checklist ?? [];
  return steps.filter(({ status, changedAt = 0 }) => status === "done" && changedAt >= time).map(({ label }) => label);
}

function keep(cwd: string, change: { lookedAt?: number; verdict?: "PASS" | "FAIL" }): void {
  if (cwd) kept.update((current) => ({ ...current, [cwd]: { ...current[cwd], ...change } }));
}
