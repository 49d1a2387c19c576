import { getShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { turnBatonSchema, type AutopilotTelemetry, type BridgeTranscriptEntry, type TurnBatonState } from "../autopilot-state.ts";
import { resetQaBounceStrikes } from "../../coder/qa-bounce-strikes.ts";
import type { ProjectRecord, ProjectStatus } from "../project-records.ts";
import type { ProjectStore } from "../project-store.ts";
import { countOn, passOverGap, startAfresh } from "./milestone-clock.ts";
import { uploadAutopilotStatus } from "./status-upload.ts";
import { withEntry } from "./transcript.ts";

interface HandOver {
  projectId?: string;
  directiveId?: string;
  syncedGitHead?: string;
  filesUpdatedByDirector?: string[];
  milestoneId?: string;
  milestoneTitle?: string;
  summary?: string;
  fullPayload?: string;
}

/** What the owner has written to a coding agent himself. */
interface OwnersWords {
  /** The message's. */
  id: string;
  title: string;
  text: string;
}

interface HandBack {
  projectId?: string;
  /** One line of the coding agent's own. */
  summary?: string;
  fullPayload?: string;
}

type Sync = Awaited<ReturnType<NonNullable<ShellBridge["coderSmartGitSync"]>>>;
type Audit = Awaited<ReturnType<NonNullable<ShellBridge["coderAuditGitDiff"]>>>;

export interface HandedBack {
  ok: boolean;
  baton: TurnBatonState;
  smartGitResult?: Sync;
  antiStubAudit?: Extract<Audit, { ok: true }>;
}

/** Only one at a time writes to a project: the studio, or the coding program that it gave a task. */
export function makeBatonMethods(store: ProjectStore, delivering: Set<string>) {
  const find = (projectId?: string) => (projectId ? store.find(projectId) : store.activeProject());
  const batonOf = (projectId?: string) => find(projectId)?.workspaceState.turnBaton ?? turnBatonSchema.parse({});

  /** Changes baton and telemetry as they stand at this moment, and writes down who handed over to whom. */
  async function handOn(projectId: string, change: (project: ProjectRecord, now: number) => {
    baton: Partial<TurnBatonState>;
    telemetry?: Partial<AutopilotTelemetry>;
    status: ProjectStatus;
    entry: Omit<BridgeTranscriptEntry, "id" | "projectId" | "timestamp" | "platform" | "gitHeadHash">;
  }): Promise<TurnBatonState> {
    const now = Date.now();
    store.update(projectId, (project) => {
      const { baton, telemetry, status, entry } = change(project, now);
      const { workspaceState } = project;
      const turnBaton = { ...workspaceState.turnBaton, isWaiting: undefined, ...baton, ownerSince: now };
      const next = { ...workspaceState, turnBaton, telemetry: { ...workspaceState.telemetry, ...telemetry } };
      return { status, workspaceState: next, ...withEntry({ ...project, workspaceState: next }, entry, now) };
    });
    await store.persist(projectId);
    void uploadAutopilotStatus(store.find(projectId));
    return batonOf(projectId);
  }

  async function takeBack(project: ProjectRecord, request: HandBack): Promise<HandedBack> {
    const shell = getShellBridge();
    const { path: cwd, workspaceState } = project;
    // Otherwise the owner has worked here since.
    const sinceTag = workspaceState.turnBaton.activeTurnOwner === "CODING_AGENT" ? workspaceState.turnBaton.checkpointTag : undefined;
    const rest = cwd ? await shell?.coderCheckRepoQuiescence?.({ cwd, waitIfBusy: true }).catch(() => null) : null;
    const audit = cwd ? await shell?.coderAuditGitDiff?.({ cwd, sinceTag }).catch(() => null) : null;
    const antiStubAudit = audit?.ok ? audit : undefined;
    const isUnfinished = antiStubAudit?.passed === false;
    await keepProgramsWork(project);
    const smartGitResult = await (cwd ? shell?.coderSmartGitSync?.({
      cwd, sinceTag, tagGreenCheckpoint: false, message: "chore(autopilot): handoff from coding agent",
    }).catch(() => undefined) : undefined);
    const synced = smartGitResult?.ok ? smartGitResult : undefined;
    // It is green only once it was tested.
    const delivered = isUnfinished ? undefined : await saveCheckpoint(cwd, "Delivered, not tested yet");

    const baton = await handOn(project.id, ({ workspaceState: { turnBaton, telemetry } }, now) => {
      const lastSyncedGitHead = synced?.headHash || turnBaton.lastSyncedGitHead;
      const { ownersWords } = turnBaton;
      const found = !antiStubAudit ? "not checked" : isUnfinished ? `${antiStubAudit.violationCount} violations` : "PASSED";
      return {
        baton: {
          activeTurnOwner: "VYRA_DIRECTOR",
          ownersWords: undefined,
          lastSyncedGitHead,
          repoQuiescent: rest?.quiescent ?? true,
          gitLockPresent: rest?.gitLockPresent ?? false,
          checkpointTag: delivered ?? turnBaton.checkpointTag,
        },
        telemetry: {
          ...(telemetry.currentPhase === "halted_stuck" || ownersWords ? startAfresh(telemetry, now) : passOverGap(telemetry, now)),
          ...(ownersWords && { activeMilestoneId: "milestone_active", activeMilestoneTitle: ownersWords }),
          currentPhase: loadSettings().directorQaEnabled ? "running_playwright_qa" : "idle",
          lastAntiStubPassed: !isUnfinished,
        },
        status: "in_progress",
        entry: {
          sender: "CODING_AGENT",
          milestoneId: telemetry.activeMilestoneId ?? undefined,
          summary: request.summary || `Coding Agent completed turn (HEAD ${lastSyncedGitHead || "synced"} • Anti-Stub: ${found})`,
          fullPayload: request.fullPayload || JSON.stringify({ smartGitResult, antiStubAudit: withoutDiff(antiStubAudit) }, null, 2),
          filesTouched: antiStubAudit?.filesTouched ?? [],
          verificationStatus: isUnfinished ? "failed_retry" : antiStubAudit ? "passed" : "pending",
        },
      };
    });
    return { ok: true, baton, smartGitResult, antiStubAudit };
  }

  return {
    getTurnBatonState: batonOf,
    isVyraWriteBlockedByTurnBaton: (projectId?: string): boolean => batonOf(projectId).activeTurnOwner === "CODING_AGENT",

    /** Before the coding agent hears of its task: what it changes afterwards can be told from the owner's work. */
    async acquireTurnBatonForCodingAgent(request: HandOver): Promise<TurnBatonState> {
      const { milestoneId, milestoneTitle, summary } = request;
      const project = find(request.projectId);
      if (!project) return batonOf(request.projectId);
      const { turnBaton: { activeTurnOwner, checkpointTag: known }, telemetry: { currentPhase } } = project.workspaceState;
      // An agent that is still at work has changed files since: they are its own.
      const checkpointTag = activeTurnOwner === "CODING_AGENT" && known ? known : await saveCheckpoint(project.path, beforeTask);
      if (currentPhase === "halted_stuck") resetQaBounceStrikes(project.id);

      return handOn(project.id, ({ workspaceState }, now) => {
        const { turnBaton, telemetry, codingPlatform } = workspaceState;
        const { activeMilestoneId, activeMilestoneTitle } = telemetry;
        const isSame = milestoneId ? milestoneId === activeMilestoneId : !milestoneTitle || milestoneTitle === activeMilestoneTitle;
        const goesOn = isSame && telemetry.milestoneStartedAt !== null && telemetry.currentPhase !== "halted_stuck";
        return {
          baton: {
            activeTurnOwner: "CODING_AGENT",
            activeDirectiveId: request.directiveId ?? `dir_${now}`,
            ownersWords: undefined,
            lastSyncedGitHead: request.syncedGitHead ?? turnBaton.lastSyncedGitHead,
            lastFilesUpdatedByDirector: request.filesUpdatedByDirector ?? turnBaton.lastFilesUpdatedByDirector,
            checkpointTag,
            rollbackUndoRef: undefined,
          },
          telemetry: {
            ...(goesOn ? passOverGap(telemetry, now) : startAfresh(telemetry, now)),
            activeMilestoneId: milestoneId ?? activeMilestoneId ?? "milestone_active",
            activeMilestoneTitle: milestoneTitle || activeMilestoneTitle || summary || "Active Task",
            currentPhase: "awaiting_coding_agent",
            watchdogTier: "ON_TRACK",
          },
          status: "waiting_zerudoravoz",
          entry: {
            sender: "VYRA_DIRECTOR",
            milestoneId: milestoneId ?? activeMilestoneId ?? undefined,
            summary: summary || `Dispatched task to ${codingPlatform}`,
            fullPayload: request.fullPayload || summary || "",
            filesTouched: request.filesUpdatedByDirector ?? turnBaton.lastFilesUpdatedByDirector,
            verificationStatus: "pending",
          },
        };
      });
    },

    /** A task isn't timed before a program has fetched it: that may be the next morning. What the owner has done until then is his. */
    async setTaskWaiting(projectId: string, isWaiting: boolean): Promise<void> {
      const now = Date.now();
      const { ownerSince } = batonOf(projectId);
      store.update(projectId, ({ workspaceState }) => ({
        workspaceState: {
          ...workspaceState,
          turnBaton: { ...workspaceState.turnBaton, isWaiting },
          telemetry: isWaiting ? countOn(workspaceState, now) : passOverGap(workspaceState.telemetry, now, undefined, true),
        },
      }));
      if (!isWaiting && now - ownerSince >= longestFetchMs) {
        const checkpointTag = await saveCheckpoint(store.find(projectId)?.path ?? "", beforeTask);
        // Without a new one, nothing is taken back: the old one knows none of the owner's work.
        if (batonOf(projectId).ownerSince === ownerSince) {
          store.update(projectId, ({ workspaceState }) => ({ workspaceState: { ...workspaceState, turnBaton: { ...workspaceState.turnBaton, checkpointTag } } }));
        }
      }
      await store.persist(projectId);
    },

    /** The owner has written to a coding agent himself: until it has answered, nobody else writes. His milestones stay as they are, and nobody is timed. */
    async giveTurnForOwnersWords(projectId: string, { id, title, text }: OwnersWords): Promise<void> {
      const isAtWork = () => batonOf(projectId).activeTurnOwner === "CODING_AGENT";
      const project = store.find(projectId);
      if (!project || isAtWork()) return;
      const checkpointTag = await saveCheckpoint(project.path, beforeTask);
      if (isAtWork()) return;
      await handOn(projectId, ({ status }) => ({
        baton: { activeTurnOwner: "CODING_AGENT", activeDirectiveId: id, ownersWords: title, checkpointTag },
        status,
        entry: { sender: "USER_OVERRIDE", summary: title, fullPayload: text, verificationStatus: "pending" },
      }));
    },

    /** The coding agent has answered the owner, and has delivered nothing. */
    async endTurnForOwnersWords(projectId: string): Promise<void> {
      const { activeTurnOwner, ownersWords } = batonOf(projectId);
      if (activeTurnOwner !== "CODING_AGENT" || ownersWords === undefined) return;
      await keepProgramsWork(store.find(projectId));
      await handOn(projectId, ({ status }) => ({
        baton: { activeTurnOwner: "VYRA_DIRECTOR", ownersWords: undefined },
        status,
        entry: { sender: "CODING_AGENT", summary: `Answered: ${ownersWords}`, fullPayload: "", verificationStatus: "pending" },
      }));
    },

    /** The coding agent says that it is done: its work is looked through and committed, and the studio may write again. */
    async completeCodingAgentTurnAndReclaimBaton(request: HandBack): Promise<HandedBack> {
      const project = find(request.projectId);
      if (!project) return { ok: false, baton: batonOf(request.projectId) };
      delivering.add(project.id);
      return takeBack(project, request).finally(() => delivering.delete(project.id));
    },

    /** Takes the turn from whoever has it. */
    async forceReclaimTurnBaton(projectId?: string, reason = "Manual Force Reclaim by User"): Promise<TurnBatonState> {
      const project = find(projectId);
      if (!project) return batonOf(projectId);
      const { path: cwd, workspaceState: { turnBaton: { activeTurnOwner } } } = project;
      // First, so that a program that asks meanwhile doesn't begin or deliver.
      if (activeTurnOwner === "CODING_AGENT") sendWindowEvent("daravor-stop-coding-program", { projectPath: cwd });
      const rest = cwd ? await getShellBridge()?.coderCheckRepoQuiescence?.({ cwd, waitIfBusy: true }).catch(() => null) : null;
      // What the watchdog halts, it takes back itself.
      if (project.workspaceState.telemetry.currentPhase !== "halted_stuck") await keepProgramsWork(project);
      return handOn(project.id, ({ status, workspaceState: { turnBaton, telemetry } }) => ({
        baton: {
          activeTurnOwner: "VYRA_DIRECTOR",
          ownersWords: undefined,
          lastSyncedGitHead: rest?.headHash || turnBaton.lastSyncedGitHead,
          repoQuiescent: true,
          gitLockPresent: false,
        },
        // A halted project waits for the owner until somebody gets its next task.
        status: telemetry.currentPhase === "halted_stuck" || turnBaton.ownersWords !== undefined ? status : "in_progress",
        entry: {
          sender: "USER_OVERRIDE",
          summary: `🔓 Turn Baton Force-Reclaimed to VYRA_DIRECTOR (${reason})`,
          fullPayload: reason,
          verificationStatus: "pending",
        },
      }));
    },
  };
}

const beforeTask = "Before the coding agent";
/** A program that is there has its task within this time. */
const longestFetchMs = 60_000;

/** What the program has changed since it got its task can be taken back, delivered or not. */
async function keepProgramsWork(project: ProjectRecord | null): Promise<void> {
  const { path: cwd, workspaceState } = project ?? {};
  const { activeTurnOwner, activeDirectiveId: request, checkpointTag: tag, ownersWords } = workspaceState?.turnBaton ?? {};
  if (!cwd || !request || !tag || activeTurnOwner !== "CODING_AGENT") return;
  const title = ownersWords || workspaceState?.telemetry.activeMilestoneTitle || "Work of a coding program";
  await getShellBridge()?.changeKeepSince?.({ cwd, tag, request, chat: "", title }).catch(() => {});
}

async function saveCheckpoint(cwd: string, label: string): Promise<string | undefined> {
  const saved = cwd ? await getShellBridge()?.checkpointCreate?.({ cwd, label }).catch(() => null) : null;
  return saved?.ok ? saved.tag : undefined;
}

function withoutDiff(audit: HandedBack["antiStubAudit"]) {
  return audit && { ...audit, diffPreview: undefined };
}
