import { dockedBrowserAgent as agent } from "#agent/browser/core/docked-browser-agent.ts";
import { refreshProjectPlanFromDisk, startDirectorQaRun } from "#agent/director/qa/qa-run.ts";
import { enforceDirectorTabIsolation } from "#agent/director/release/tab-isolation.ts";
import { noteTaken } from "#agent/ide-bridge/bridge-intake.ts";
import { bridgeSenderName } from "#agent/ide-bridge/bridge-messages.ts";
import { ensureThreePlansCheckedBeforeTask } from "#agent/ide-bridge/bridge-methods.ts";
import { projectForTask, projectInFolder } from "#agent/ide-bridge/bridge-state.ts";
import { parseWebAddress } from "#common/net/address.ts";
import { isLocalServerUrl } from "#common/net/local-server.ts";
import type { DevServerReply } from "#common/operations/coder-operations.ts";
import { setActiveScopeLock } from "#conversation/limits/url-scope-lock.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { buildE2eQaProtocolPrompt } from "#projects/director/qa/e2e-documents.ts";
import { resolveProjectServerTargets } from "#projects/director/release/server-targets.ts";
import { markDirectorFixReady } from "#projects/director/report/director-records.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { runChatTurn } from "../run-chat-turn.ts";
import { noteProgramsWords } from "./programs-words.ts";
import { buildSignalPrompt, type Signal } from "./signal-prompt.ts";

type TestServer = Pick<DevServerReply, "ok" | "url" | "running" | "error">;

/** A coding program says that its work is done: the studio tries it out, as its owner would. */
export async function testDelivery(message: Signal, sessionId: string): Promise<void> {
  const isLive = message.type === "live_deploy_ready";
  const project = projectInFolder(message.projectPath) ?? projectForTask(agent);
  const { testServerUrl, liveServerUrl } = resolveProjectServerTargets(agent.projectInfo, project?.targetUrl);
  const named = parseWebAddress(message.url)?.href ?? "";
  const server = isLive ? null : await startTestServer(project, isLocalServerUrl(named) ? named : testServerUrl, sessionId);
  const targetUrl = isLive ? named || liveServerUrl : (isLocalServerUrl(named) && named) || server?.url || testServerUrl;
  const task = isLive ? liveTask(targetUrl) : testTask(targetUrl, server);

  await runChatTurn(buildSignalPrompt(message, [...task, ...protocol(message, { project, targetUrl, isLive })]), undefined, {
    sessionId,
    compactDisplayLabel: `${isLive ? "🌍 Checking the live site" : "🔎 Trying out what is new"}: ${message.title || bridgeSenderName(message)}`,
    bridgeTaskId: message.id,
    bridgeTaskTitle: message.title,
    async prepareBrowser() {
      setActiveScopeLock(null);
      noteProgramsWords(sessionId, message);
      await ensureThreePlansCheckedBeforeTask(agent);
      markDirectorFixReady(agent.projectInfo, { isLiveDeploy: isLive, title: message.title });
      enforceDirectorTabIsolation(agent, isLive ? "live_server" : "test_server");
      await refreshProjectPlanFromDisk(agent);
      agent.clearConsoleErrors();
      noteTaken([message]);
      startDirectorQaRun(agent, {
        signalId: message.id,
        signalTitle: message.title || "Fix ready",
        milestoneId: message.milestoneId || message.targetMilestone,
        targetUrl,
        targetRoutes: message.targetRoutes,
        signalContent: message.content,
        isFixReadyQaSession: true,
      });
    },
  });
}

/** In safe mode the owner decides whether it starts: the model's own tool asks him. */
async function startTestServer(project: ProjectRecord | null, address: string, sessionId: string): Promise<TestServer | null> {
  const manage = getShellBridge()?.qaManageDevServer;
  if (!manage || !project?.path) return null;
  const port = Number(parseWebAddress(address)?.port);
  const action = agent.isSafeModeInForce(sessionId) ? "status" : "start";
  return manage({ action, cwd: project.path, ...(port && { portHint: port }) }).catch(asFailure);
}

function testTask(targetUrl: string, server: TestServer | null): string[] {
  const isMissing = server && !(server.ok && (server.url || server.running));
  return [
    "A coding program has finished its work on the project. Try out what is new, as the owner would.",
    `- ${isMissing ? 'The app isn\'t running: start it with "manage_qa_dev_server". Then open it' : "Open the app"} at ${targetUrl}, go to what has changed and use it. "inspect_devtools" shows the page's errors.`,
    '- Something is wrong: "send_bug_report" with the address, your steps, what you expected and what came instead. The program then mends it.',
    '- All works: "mark_bug_verified".',
    "- At the end, tell the owner in one or two sentences what is new and whether it works.",
  ];
}

function liveTask(targetUrl: string): string[] {
  return [
    "A coding program has put the project's new version on its live server, where its customers are.",
    `- Open ${targetUrl} and look at what has changed. Read and click through it as a visitor would; enter, order and change nothing.`,
    '- Something is wrong: "send_bug_report" with the address, your steps, what you expected and what came instead. All works: "mark_bug_verified".',
    "- At the end, tell the owner in one or two sentences whether the new version is live and works.",
  ];
}

/** Where the owner wants more than a look at the pages. */
function protocol(message: Signal, { project, targetUrl, isLive }: { project: ProjectRecord | null; targetUrl: string; isLive: boolean }): string[] {
  if (isLive || loadSettings().directorQaMode !== "e2e_functional") return [];
  return ["", buildE2eQaProtocolPrompt({
    testServerUrl: new URL(targetUrl).origin,
    targetRoutes: message.targetRoutes?.filter((route) => /^\/[\w./?=&%:-]*$/.test(route)),
    milestoneTitle: project?.workspaceState.telemetry.activeMilestoneTitle ?? undefined,
    scope: "milestone",
    signalId: message.id,
  })];
}
