import { createId } from "#common/ids.ts";
import { untestedCode, type BridgeMessage, type BridgeOperations, type NewBridgeMessage, type SyncedProjectInfo } from "#common/operations/bridge-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { someNames } from "#common/text/some-names.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { getTaskAtWork } from "#conversation/limits/task-facts.ts";
import { getOwnersWords } from "#conversation/session/session-prompts.ts";
import { bridgePlan, lastErrorOf, markBacklogMilestoneInProgress, putBackIntoBacklog } from "#projects/coder/bridge-plan-state.ts";
import { withProgramsTurn } from "#projects/coder/programs-turn.ts";
import { resetQaBounceStrikes } from "#projects/coder/qa-bounce-strikes.ts";
import { serverNamed } from "#projects/director/release/server-targets.ts";
import { dropDirectorDirective, giveBackEscalatedBugs, startDirectorDirective } from "#projects/director/report/director-records.ts";
import { projectInFolder } from "#projects/hub/project-in-folder.ts";
import { isSameFolder } from "#projects/hub/project-names.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { runningAppOf } from "#workbench/card-context/running-apps.ts";
import type { DockedBrowserAgent, WritableAgent } from "../browser/core/contract.ts";
import { dropDirectorQaSession } from "../director/director-fields.ts";
import { waitsForDecision } from "../director/found-faults.ts";
import type { BridgeFields } from "./bridge-fields.ts";
import { givesTurnBack } from "./bridge-messages.ts";
import { hasCodingProgram, noCodingProgram, programForTask } from "./bridge-programs.ts";
import { bounceScope, infoOfProject, inspectProject, projectForTask, takeBridgeUpdate, takeProject, takeProjectAtWork } from "./bridge-state.ts";
import { remoteBridge, remoteOriginOf } from "./remote-bridge.ts";

const mostNextTasks = 5;
const usualTask = "Task Directive from Vyra Bot";
const usualAppUrl = "http://127.0.0.1:3000";

/** Answers the messages as they are then, the new one first. */
export function postBridgeMessage(agent: DockedBrowserAgent, message: NewBridgeMessage): Promise<readonly BridgeMessage[]> {
  // Else the program of another project may get it, and mend that or even put it online.
  const projectPath = message.id ? "" : projectForTask(agent)?.path || agent.projectInfo?.projectPath;
  const given = { ...(projectPath && { projectPath }), ...message };
  // Another program that has the project open, too, may come first.
  const targetPlatform = message.sender === "daravor" && !message.targetPlatform ? programForTask(agent, given.projectPath).targetPlatform : "";
  return post(agent, { ...given, ...(targetPlatform && { targetPlatform }) }, agent.remoteBridgeUrl);
}

/** Tells a program what came of its request. */
export async function answerBridgeMessage(agent: DockedBrowserAgent, request: BridgeMessage, answer: NewBridgeMessage): Promise<void> {
  await post(agent, { sender: "daravor", status: "open", inReplyToId: request.id, ...answer }, remoteOriginOf(request));
}

/** It is done with, in every window and browser. */
export async function closeBridgeMessage(agent: DockedBrowserAgent, message: BridgeMessage): Promise<void> {
  await post(agent, { id: message.id, status: "verified" }, remoteOriginOf(message));
}

async function post(agent: DockedBrowserAgent, message: NewBridgeMessage, remoteBridgeUrl: string): Promise<readonly BridgeMessage[]> {
  const postToShell = getShellBridge()?.bridgePostMessage;
  if (postToShell) {
    const messages = await postToShell({ ...message, ...(remoteBridgeUrl && { remoteBridgeUrl }) });
    takeBridgeUpdate(agent, { messages });
    return messages;
  }
  // Two that are posted at once are two messages.
  const now = Math.max(Date.now(), (agent.bridgeMessages[0]?.timestamp ?? 0) + 1);
  const posted: BridgeMessage = {
    id: `br_${now}`, timestamp: now, sender: "daravor", type: "bug_report", title: "Bug Report", content: "", url: agent.currentUrl,
    consoleErrors: [...agent.recentConsoleErrors], status: "open",
    ...agent.bridgeMessages.find(({ id }) => id === message.id), ...message,
  };
  takeBridgeUpdate(agent, { messages: [posted] });
  return agent.bridgeMessages;
}

/** Gives a coding program its next task, and with it the turn to write in the project. Throws when the task doesn't get through. */
export async function directZerudoravozTask(
  agent: DockedBrowserAgent, givenTitle: string, payload: string,
  { url = "", project = projectForTask(agent), targetPlatform = "" }: { url?: string; project?: ProjectRecord | null; targetPlatform?: string } = {},
): Promise<void> {
  if (!hasCodingProgram(agent)) throw new Error(noCodingProgram);
  const title = givenTitle.trim() || usualTask;
  const ofProject = project && { projectId: project.id };
  const info = infoOfProject(agent, project);
  const ofItsApp = info?.targetUrl || project?.targetUrl;
  await withProgramsTurn({ ...ofProject, milestoneTitle: title, summary: title, fullPayload: payload }, async () => {
    const [posted] = await postBridgeMessage(agent, {
      sender: "daravor", type: "task_directive", title, content: withFolder(withNextTasks(title, payload, project?.id)), status: "open",
      url: url || ofItsApp || agent.currentUrl, ...(project?.path && { projectPath: project.path }), ...(targetPlatform && { targetPlatform }),
    });
    if (posted) startDirectorDirective(info, { id: posted.id, title });
    markBacklogMilestoneInProgress(title, project?.id);
    if (!isOwnersDecision()) return;
    resetQaBounceStrikes(bounceScope(agent, project));
    giveBackEscalatedBugs(info);
  });
}

/** He knows what has failed so far: from now on, the program has all its tries again. */
function isOwnersDecision(): boolean {
  const task = getTaskAtWork();
  return !task || (getOwnersWords(task.sessionId) !== "" && !waitsForDecision(task));
}

/** A program has the whole project open, and would work there. */
function withFolder(payload: string): string {
  const { activeWorktreePath: path, activeWorktreeBranch: branch } = getTaskAtWork()?.card ?? {};
  if (!path) return payload;
  return `Work in the folder ${path}. It is a working tree of the project${branch ? ` on the branch ${branch}` : ""}, for this part of the app alone: change nothing in the project's own folder.\n\n${payload}`;
}

/** What the owner has planned for later, so that the work leaves room for it. */
function withNextTasks(title: string, payload: string, ofProject: string | undefined): string {
  const next = bridgePlan.getState().masterPlan.filter(({ status, title: other, projectId = ofProject }) =>
    status === "queued_backlog" && other !== title && projectId === ofProject);
  const found = lastErrorOf(title, ofProject);
  const task = found ? `${payload}\n\nWhat the last check of it has found: ${found}` : payload;
  return next.length === 0 ? task : `${task}\n\nNot part of this task, but planned for later: ${someNames(next.map((task) => task.title), mostNextTasks)}`;
}

/** The program hears of it with its next call, and what it delivers of these tasks counts no more. */
export async function stopCodingProgram(agent: DockedBrowserAgent, { projectPath }: { projectPath: string }): Promise<void> {
  dropDirectorDirective(projectPath);
  putBackIntoBacklog(projectInFolder(projectPath)?.id ?? "");
  const message = { id: createId("br"), type: "stop_work", title: "The studio has taken the work back", ...(projectPath && { projectPath }) };
  const stop = () => postBridgeMessage(agent, message);
  // The host may be starting anew.
  await stop().catch(stop).catch((error: unknown) => console.error("[DaraVor Bridge] the coding program could not be told to stop", error));
}

export function setRemoteBridgeUrl(agent: WritableAgent<BridgeFields>, address: string): void {
  const wanted = address.trim();
  if (wanted === agent.remoteBridgeUrl) return;
  remoteBridge.update(() => ({ address: wanted, isKnown: false }));
  agent.remoteBridgeUrl = wanted;
  agent.emit();
}

/** What the coding program says of its project; null where none was ever known. */
export async function syncProjectFromZerudoravoz(agent: DockedBrowserAgent, question?: string): Promise<SyncedProjectInfo | null> {
  // Another window may work for another company, and its program mustn't get this question.
  const projectPath = projectForTask(agent)?.path || undefined;
  const synced = await getShellBridge()?.bridgeSyncProjectFromZerudoravoz?.({ question, projectPath, ...remoteOf(agent) }).catch(() => null);
  if (synced?.messages) takeBridgeUpdate(agent, { messages: synced.messages });
  if (synced?.projectInfo) takeProjectAtWork(agent, synced.projectInfo);
  return agent.projectInfo;
}

/** Reads the project's plans as they are now. */
export async function ensureThreePlansCheckedBeforeTask(agent: DockedBrowserAgent): Promise<SyncedProjectInfo | null> {
  const folder = projectForTask(agent)?.path || agent.activeProjectPath;
  if (folder) await inspectProject(agent, folder);
  return agent.projectInfo ?? syncProjectFromZerudoravoz(agent);
}

type OpenedProject = Awaited<ReturnType<BridgeOperations["bridgeOpenProject"]>>;

/** Opens a project, by its folder or name, in the coding program. Where the owner hasn't asked for just that, only in an editor that he has connected. */
export async function openProjectInZerudoravoz(
  agent: DockedBrowserAgent, query: string, { instructions, isAskedFor = true }: { instructions?: string; isAskedFor?: boolean } = {},
): Promise<OpenedProject> {
  const open = getShellBridge()?.bridgeOpenProject;
  if (!open) return { ok: false, error: "Opening a project in a coding program needs the studio's program on this computer." };
  try {
    const opened = await open({ query, instructions, launchInIde: true, isOwnIdeOnly: !isAskedFor, ...remoteOf(agent) });
    if (opened.ok && opened.message) takeBridgeUpdate(agent, { messages: [opened.message] });
    // Meanwhile the owner may have gone on to the next one.
    if (opened.ok && opened.projectInfo) (isAskedFor ? takeProject : takeProjectAtWork)(agent, opened.projectInfo);
    return opened;
  } catch (error) {
    return { ok: false, error: reasonOf(error, "Failed to open project") };
  }
}

/** No fix of the project waits for its test any more; without a folder, none at all. Gives how many did. */
export async function archivePendingBridgeFixes(agent: WritableAgent<BridgeFields>, folder = ""): Promise<number> {
  dropDirectorQaSession(agent);
  const pending = agent.bridgeMessages.filter((message) =>
    (message.status === "fixed_pending_retest" || (givesTurnBack(message) && message.status !== "verified"))
      && (!folder || !message.projectPath || isSameFolder(message.projectPath, folder)));
  const archive = getShellBridge()?.bridgeArchivePendingFixes;
  if (archive) {
    const { messages, archivedCount } = await archive(folder ? { ids: pending.map(({ id }) => id) } : {});
    takeBridgeUpdate(agent, { messages });
    return archivedCount;
  }
  agent.bridgeMessages = agent.bridgeMessages.map((message) => (pending.includes(message) ? { ...message, status: "verified", code: untestedCode } : message));
  agent.emit();
  return pending.length;
}

type StartedTunnel = Awaited<ReturnType<BridgeOperations["bridgeStartAppTunnel"]>>;

/** The app that is to be made public. */
export function tunnelTarget(agent: Pick<DockedBrowserAgent, "projectInfo">, address = "", project = projectForTask(agent)): string {
  return serverNamed(address) || runningAppOf(project?.path) || infoOfProject(agent, project)?.targetUrl || usualAppUrl;
}

/** Makes the app under development public. The host tells every window what is public, this one too. */
export async function startAppTunnel(agent: DockedBrowserAgent, address?: string): Promise<StartedTunnel> {
  const start = getShellBridge()?.bridgeStartAppTunnel;
  if (!start) return { ok: false, error: "A public address for the app needs the studio's program and the program cloudflared on this computer." };
  return start(tunnelTarget(agent, address));
}

export async function stopAppTunnel(): Promise<void> {
  await getShellBridge()?.bridgeStopAppTunnel?.();
}

/** The handler gets every message that asks the studio for something. Gives back what ends that. */
export function onZerudoravozFixReady(agent: WritableAgent<BridgeFields>, handler: (message: BridgeMessage) => void): () => void {
  agent.zerudoravozFixHandler = handler;
  return () => {
    if (agent.zerudoravozFixHandler === handler) agent.zerudoravozFixHandler = null;
  };
}

function remoteOf({ remoteBridgeUrl }: DockedBrowserAgent): { remoteBridgeUrl?: string } {
  return remoteBridgeUrl ? { remoteBridgeUrl } : {};
}
