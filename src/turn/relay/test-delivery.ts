import { dockedBrowserAgent as agent } from "#agent/browser/core/docked-browser-agent.ts";
import { refreshProjectPlanFromDisk, startDirectorQaRun } from "#agent/director/qa/qa-run.ts";
import { pagelessDocumentsIn } from "#agent/director/qa/pageless-work.ts";
import { enforceDirectorTabIsolation } from "#agent/director/release/tab-isolation.ts";
import { startTestServer, testAddress, type TestServer } from "#agent/director/test-server.ts";
import { noteTaken } from "#agent/ide-bridge/bridge-intake.ts";
import { bridgeSenderName, wordsOf } from "#agent/ide-bridge/bridge-messages.ts";
import { ensureThreePlansCheckedBeforeTask } from "#agent/ide-bridge/bridge-methods.ts";
import { infoOfProject, projectForTask } from "#agent/ide-bridge/bridge-state.ts";
import { parseWebAddress } from "#common/net/address.ts";
import { isLocalServerUrl } from "#common/net/local-server.ts";
import { ownersWords } from "#common/operations/bridge-operations.ts";
import { isOwnReport } from "#common/projects/own-reports.ts";
import { oneLine } from "#common/text/one-line.ts";
import { shorten } from "#common/text/shorten.ts";
import { someNames } from "#common/text/some-names.ts";
import { setActiveScopeLock } from "#conversation/limits/url-scope-lock.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { buildE2eQaProtocolPrompt } from "#projects/director/qa/e2e-documents.ts";
import { routesNamed } from "#projects/director/qa/app-paths.ts";
import { qaSignalOf } from "#projects/director/qa/qa-routes.ts";
import { classifyServerEnvironment, resolveProjectServerTargets, serverNamed, type ServerTargets } from "#projects/director/release/server-targets.ts";
import { markDirectorFixReady } from "#projects/director/report/director-records.ts";
import { hasAgreedToPrograms } from "#projects/hub/program-methods.ts";
import { projectInFolder } from "#projects/hub/project-in-folder.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { runChatTurn } from "../run-chat-turn.ts";
import { noteProgramsWords } from "./programs-words.ts";
import { buildSignalPrompt, type Signal } from "./signal-prompt.ts";

const mostFilesNamed = 10;

/** A coding program says that its work is done: the studio tries it out, as its owner would. */
export async function testDelivery(message: Signal, sessionId: string): Promise<void> {
  const isLive = message.type === "live_deploy_ready";
  const project = projectInFolder(message.projectPath) ?? projectForTask(agent);
  const targets = resolveProjectServerTargets(infoOfProject(agent, project), project?.targetUrl);
  const address = parseWebAddress(serverNamed(message.url))?.href ?? "";
  const named = isLocalServerUrl(address) === isLive ? "" : address;
  const files = isLive || named || routesNamed(message.targetRoutes ?? []).length > 0 ? [] : filesDelivered(project);
  const isText = pagelessDocumentsIn(files, true) !== undefined;
  // Nobody has asked for this: it runs only what the owner has agreed to.
  const mayStart = project !== null && hasAgreedToPrograms(project) && !agent.isSafeModeInForce(sessionId);
  const server = isLive || isText ? null : await startTestServer(project?.path, { named, usual: targets.testServerUrl }, mayStart);
  const pagelessDocuments = pagelessDocumentsIn(files, !server?.hasNothingToServe);
  const targetUrl = isLive ? liveAddress(named, targets) : testAddress(named, server) || targets.testServerUrl;
  const task = isLive ? liveTask(targetUrl) : pagelessDocuments ? pagelessTask(files) : testTask(targetUrl, server);

  await runChatTurn(buildSignalPrompt(message, [...task, ...taskGiven(message), ...protocol(message, { project, targetUrl, hasPages: !isLive && !pagelessDocuments })]), undefined, {
    sessionId,
    compactDisplayLabel: `${isLive ? "🌍 Checking the live site" : "🔎 Trying out what is new"}: ${message.title || bridgeSenderName(message)}`,
    bridgeTaskId: message.id,
    bridgeTaskTitle: message.title,
    async preparePage(signal) {
      setActiveScopeLock(null);
      noteProgramsWords(sessionId, message);
      await ensureThreePlansCheckedBeforeTask(agent);
      markDirectorFixReady(agent.projectInfo, { isLiveDeploy: isLive, title: message.title });
      enforceDirectorTabIsolation(agent, isLive ? "live_server" : "test_server");
      await refreshProjectPlanFromDisk(agent);
      // By now, another turn may have the browser.
      if (signal.aborted) return;
      agent.clearConsoleErrors();
      noteTaken([message]);
      startDirectorQaRun(agent, { ...qaSignalOf(message, { untitled: "Fix ready", targetUrl }), isFixReadyQaSession: true, pagelessDocuments });
    },
  });
}

/** The program may not send the test to any other site than the project's own. */
function liveAddress(named: string, targets: ServerTargets): string {
  return named && (!targets.liveServerUrl || classifyServerEnvironment(named, targets) === "live_server") ? named : targets.liveServerUrl;
}

function testTask(targetUrl: string, server: TestServer | null): string[] {
  const isMissing = server && !(server.ok && (server.url || server.running));
  const start = 'The app isn\'t running: start it with "manage_qa_dev_server". If it doesn\'t come up, that is what is wrong. Then open it at the address that it names, and at no other';
  return [
    "A coding program has finished its work on the project. Try out what is new, as the owner would.",
    `- ${isMissing ? start : `Open the app at ${targetUrl}`}, go to what has changed and use it. "inspect_devtools" shows the page's errors.`,
    '- Something is wrong: "send_bug_report" with the address, your steps, what you expected and what came instead. The program then mends it.',
    '- All works: "mark_bug_verified".',
    "- At the end, tell the owner, in his language and in one or two sentences, what is new and whether it works.",
  ];
}

/** What the program has changed since it got its task. */
function filesDelivered(project: ProjectRecord | null): string[] {
  const [last] = project?.bridgeTranscript ?? [];
  return last?.sender === "CODING_AGENT" ? (last.filesTouched ?? []).filter((file) => !isOwnReport(file)) : [];
}

function pagelessTask(files: readonly string[]): string[] {
  return [
    "A coding program has finished its work on the project. It shows in no page, so there is none to open.",
    `- It has changed ${escapeOutsideText(someNames(files, mostFilesNamed))}. Read that, and check it against the task. Where the project has tests for it, run them with "run_local_script".`,
    '- Something is wrong: "send_bug_report" with the file, what you expected and what stands there instead. The program then mends it.',
    '- All is as it should be: "mark_bug_verified".',
    "- At the end, tell the owner, in his language and in one or two sentences, what is new and whether it is right.",
  ];
}

/** What the studio has asked for, and how that shows: the report often leaves it out, and the chat no longer holds it. */
function taskGiven({ inReplyToId, projectPath, timestamp }: Signal): string[] {
  const tasks = agent.bridgeMessages.filter(({ type }) => type === "task_directive");
  const named = agent.bridgeMessages.find(({ id, type }) => id === inReplyToId && (type === "task_directive" || type === ownersWords));
  const given = named ?? tasks.find((task) => task.projectPath === projectPath && task.timestamp < timestamp);
  if (!given) return [];
  return [`- It was to do this: “${escapeOutsideText(shorten(oneLine(wordsOf(given)), 800))}”`];
}

function liveTask(targetUrl: string): string[] {
  return [
    "A coding program has put the project's new version on its live server, where its customers are.",
    `- Open ${targetUrl || "the project's live site"} and look at what has changed. Read and click through it as a visitor would; enter, order and change nothing.`,
    '- Something is wrong: "send_bug_report" with the address, your steps, what you expected and what came instead. All works: "mark_bug_verified".',
    "- At the end, tell the owner, in his language and in one or two sentences, whether the new version is live and works.",
  ];
}

/** Where the owner wants more than a look at the pages. */
function protocol(message: Signal, { project, targetUrl, hasPages }: { project: ProjectRecord | null; targetUrl: string; hasPages: boolean }): string[] {
  if (!hasPages || loadSettings().directorQaMode !== "e2e_functional") return [];
  return ["", buildE2eQaProtocolPrompt({
    testServerUrl: new URL(targetUrl).origin,
    targetRoutes: routesNamed(message.targetRoutes ?? []).filter((route) => /^\/[\w./?=&%:-]*$/.test(route)),
    milestoneTitle: project?.workspaceState.telemetry.activeMilestoneTitle ?? undefined,
    scope: "milestone",
    signalId: message.id,
  })];
}
