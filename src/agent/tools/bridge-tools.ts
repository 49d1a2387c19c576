/*
 * Gives tasks and questions to the coding program of a project, reads the project's plans and
 * opens a public tunnel to an app. Tasks and questions go to the program that programMeant settles
 * on, over the bridge, and the program's answer isn't waited for: it comes into the chat later.
 * Each handler ends in an outcome and a text for the model, and what stems from the project is
 * marked or escaped as outside text before it gets there.
 */
import type { SyncedProjectInfo } from "#common/operations/bridge-operations.ts";
import type { bridgeToolFacts } from "#common/tools/bridge-tools.ts";
import { oneLine } from "#common/text/one-line.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { shorten } from "#common/text/shorten.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { releaseWishIn } from "#projects/director/release/release-intents.ts";
import { runningAppOf } from "#workbench/card-context/running-apps.ts";
import {
  directZerudoravozTask, ensureThreePlansCheckedBeforeTask, postBridgeMessage, startAppTunnel, syncProjectFromZerudoravoz, tunnelTarget,
} from "../ide-bridge/bridge-methods.ts";
import { hasCodingProgram, noCodingProgram, programForTask, programNamed } from "../ide-bridge/bridge-programs.ts";
import type { DockedBrowserAgent } from "../browser/core/contract.ts";
import { triggerLiveServerDeployment } from "../director/release/live-release.ts";
import type { ExtendedTool, HandlersOf } from "./extended-tools.ts";
import { ignoringNothing } from "./ignoring-nothing.ts";
import { asOutsideOutput } from "./outside-output.ts";
import { tellServedFiles } from "./served-files.ts";

/** Whoever writes more wants something changed first. */
const longestOrder = 100;
/**
 * Stands in for an empty query, and is the one question readProject may send.
 */
const usualQuestion = "What project and implementation plan are we currently working on?";

/**
 * A program named in the action counts only while there is a coding program; otherwise the usual
 * choice for a task is made. A string in place of a program is the reason for the failure, which
 * callers hand on as it is.
 */
export function programMeant(action: AgentAction, agent: DockedBrowserAgent): ReturnType<typeof programNamed> {
  const named = actionText(action, "program").trim();
  return named && hasCodingProgram(agent) ? programNamed(agent, named) : programForTask(agent);
}

const directTask: ExtendedTool = async (action, { agent, logActivity, signal }) => {
  const task = actionText(action, "content").trim();
  // Without a title the task itself serves as one, on a single line and cut to 100.
  const title = shorten(oneLine(actionText(action, "title") || task), 100);
  signal.throwIfAborted();
  // A short order to publish goes to the release and not to the coding program. Title and task are
  // checked each by itself, as the wish may stand in either.
  if ([title, task].some((words) => words.length <= longestOrder && releaseWishIn(words) === "push_live_now")) {
    sendWindowEvent("daravor-open-right-dock", { tab: "bridge" });
    return { outcome: "refused", text: await triggerLiveServerDeployment(agent, "", { source: "agent_tool" }) };
  }
  const program = programMeant(action, agent);
  if (typeof program === "string") return { outcome: "failed", text: program };
  const { name, isThere, targetPlatform } = program;
  try {
    // A failure to deliver becomes a failed outcome here, so the log entry and the text of success
    // are never reached.
    await directZerudoravozTask(agent, title, task, { url: actionText(action, "url"), targetPlatform });
  } catch (error) {
    return { outcome: "failed", text: `⚠️ The coding program did not get the task. ${reasonOf(error)}` };
  }
  logActivity(action.tool, `Gave ${name} the task "${title}"`);
  // A program that is running works on the files from now on, so the model is told to keep off
  // them. Otherwise the task waits until the owner starts the program.
  const text = isThere
    ? `✅ ${name} has the task, and works on it alone from now on. Don't change the project's files meanwhile. Do what else he wants, tell him, and end your turn: the report comes by itself.`
    : `✅ The task waits for ${name}, which isn't running at the moment. Tell the owner to start it in the project's folder, and end your turn.`;
  return { outcome: "done", text };
};

const askProgram: ExtendedTool = async (action, { agent, logActivity, signal, task }) => {
  // Ends before anything is posted. directTask has no such check, so a task may be left waiting
  // where a question is not.
  if (!hasCodingProgram(agent)) return { outcome: "failed", text: `⚠️ Nobody was asked. ${noCodingProgram}` };
  const program = programMeant(action, agent);
  if (typeof program === "string") return { outcome: "failed", text: program };
  const { name, isThere, targetPlatform } = program;
  const question = actionText(action, "query").trim() || usualQuestion;
  signal.throwIfAborted();
  // The platform is left out altogether if the program has none.
  await postBridgeMessage(agent, {
    sender: "daravor", type: "ask_zerudoravoz", title: actionText(action, "title") || "Question from Vyra Bot to Zerudoravoz", content: question,
    url: agent.currentUrl, status: "open", ...(targetPlatform && { targetPlatform }),
  });
  const project = await syncProjectFromZerudoravoz(agent, question);
  logActivity(action.tool, `Asked Zerudoravoz: "${question}"`);
  const sent = `Sent question to Zerudoravoz over the Bridge: "${question}". Tell the owner that you have asked ${name}: its answer comes into this chat ${isThere ? "by itself" : "once it runs"}.`;
  // The question is on its way even if no project came back, so this still counts as done.
  if (!project) return { outcome: "done", text: sent };
  // An empty excerpt falls through to the master plan as well. With neither, only the project's
  // name and path are told.
  const plan = project.zerudoravozPlanExcerpt || project.masterPlanExcerpt || "";
  const context = `Current Synced Project Context: ${project.projectName} (${project.projectPath})\n${plan}`;
  // Only what comes from the project is marked as outside output; the sentence about the question
  // is the tool's own.
  return { outcome: "done", text: `${sent}\n\n${asOutsideOutput(context, "the project's plans", task)}` };
};

/** Whatever the model writes here stays here: to the program it would be an order, and nobody looks at a tool that only reads. */
const readProject: ExtendedTool = async (action, { agent, logActivity, task }) => {
  // The sync goes without a question here, and the check of the plans is tried only if it brings
  // no project.
  const project = await syncProjectFromZerudoravoz(agent) ?? await ensureThreePlansCheckedBeforeTask(agent);
  if (!project && !hasCodingProgram(agent)) return { outcome: "failed", text: `⚠️ There are no plans of a project to read. ${noCodingProgram}` };
  if (!project) {
    // A fixed question is sent, never the words of the action.
    await syncProjectFromZerudoravoz(agent, usualQuestion);
    logActivity(action.tool, "Sent Project & Plan Handshake request to Zerudoravoz over the Bridge");
    // The first address that is set is told: the remote bridge, then the tunnel, then the local
    // one.
    const address = agent.remoteBridgeUrl || agent.tunnelUrl || agent.bridgeLocalUrl || "http://127.0.0.1:47821";
    return {
      outcome: "done",
      text: `Sent a Project & Plan Handshake request to Zerudoravoz over the Bridge (${address}). Tell the user you have asked Zerudoravoz for the active project and implementation plan, and as soon as Zerudoravoz replies (or if they click "Sync from Zerudoravoz"), you will summarize what we are building.`,
    };
  }
  logActivity(action.tool, `Synced active project "${project.projectName}" and implementation/master plan from Zerudoravoz`);
  // The whole description is marked, because names, routes and excerpts all come out of the
  // project.
  return { outcome: "done", text: asOutsideOutput(describeProject(project), "the project's plans", task) };
};

/** As the model reads it. */
function describeProject(project: SyncedProjectInfo): string {
  const { publicAppTunnelUrl, routes, testAccounts = [], keyFiles } = project;
  // Another app may have its usual port.
  const targetUrl = runningAppOf(project.projectPath) || project.targetUrl;
  // The site names an account, or else its role: a role "admin" with the user "eva" and no site
  // gives "admin (eva)". Nothing but the user name is taken from the login itself.
  const accounts = testAccounts.map(({ siteName, role, username }) => `${siteName || role || "Test User"} (${username})`).join(", ");
  // Addresses and accounts that are missing drop out as empty entries, while the files, routes and
  // docs keep their line and say "None".
  const lines = [
    "=== ACTIVE PROJECT SYNCED FROM ZERUDORAVOZ ===",
    `PROJECT NAME: ${project.projectName}`,
    `PROJECT LOCATION / SOURCE: ${project.projectPath} (Synced via: ${project.syncedFrom || "Zerudoravoz"})`,
    targetUrl && `DETECTED APP DEV URL: ${targetUrl}`,
    publicAppTunnelUrl && `PUBLIC CLOUDFLARE APP TUNNEL URL: ${publicAppTunnelUrl}`,
    `MASTER PLAN FILE: ${project.masterPlanFile || "None"}`,
    `ARCHITECTURAL PLAN FILE: ${project.architecturePlanFile || "None"}`,
    `TRUTH PLAN FILE: ${project.truthPlanFile || "None"}`,
    `ZERUDORAVOZ SESSION PLAN FILE: ${project.zerudoravozPlanFile || "None"}`,
    `DISCOVERED APP ROUTES (${routes.length}): ${routes.join(", ") || "None detected yet"}`,
    accounts && `SYNCED TEST LOGIN ACCOUNTS IN VAULT: ${accounts}`,
    `KEY PROJECT DOCS: ${keyFiles.join(", ") || "None"}`,
  ].filter(Boolean);
  const plans = [
    ["ZERUDORAVOZ LIVE IMPLEMENTATION PLAN & TASKS", project.zerudoravozPlanExcerpt],
    [`1. MASTER PLAN (${project.masterPlanFile})`, project.masterPlanExcerpt],
    [`2. ARCHITECTURAL PLAN (${project.architecturePlanFile})`, project.architecturePlanExcerpt],
    [`3. TRUTH PLAN (${project.truthPlanFile})`, project.truthPlanExcerpt],
  ];
  // A plan with an excerpt adds a blank line, its heading and the text; one without adds nothing,
  // not even the heading.
  return [...lines, ...plans.flatMap(([heading, excerpt]) => (excerpt ? ["", `--- ${heading} ---`, excerpt] : []))].join("\n");
}

const openTunnel: ExtendedTool = async (action, { agent, logActivity, signal }) => {
  const target = tunnelTarget(agent, actionText(action, "url"));
  // The last chance to stop before the app can be reached from outside.
  signal.throwIfAborted();
  const started = await startAppTunnel(agent, target);
  if (!started.ok) return { outcome: "failed", text: `Could not start Cloudflare App Tunnel for ${target}: ${started.error || "Unknown error"}` };
  logActivity(action.tool, `Started Cloudflare App Tunnel for ${target} -> ${started.url}`, { url: started.url });
  // Asked only once the tunnel stands, to warn of what can be read through it. An empty answer
  // adds no sentence.
  const files = await tellServedFiles(target);
  return { outcome: "done", text: `Started Cloudflare Tunnel for ${target}. Public HTTPS App URL: ${started.url}${files && `\nAnybody with that address can now read ${escapeOutsideText(files)}.`}` };
};

/**
 * Two names share directTask, and two share readProject. Although "ask_zerudoravoz_project" sounds
 * like a question, it only reads and passes on no words of the model.
 */
export const bridgeTools: HandlersOf<typeof bridgeToolFacts> = {
  direct_zerudoravoz: ignoringNothing(directTask),
  coding_agent_direct_task: ignoringNothing(directTask),
  ask_zerudoravoz: ignoringNothing(askProgram),
  ask_zerudoravoz_project: readProject,
  read_project_plan: readProject,
  start_app_tunnel: openTunnel,
};
