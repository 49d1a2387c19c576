import { explainUnknownChat } from "#agent/consult/chat/find-provider.ts";
import { isHumanCheck } from "#common/guards/run/challenge-wall.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { codeToolFacts } from "#common/tools/code-tools.ts";
import { gitToolFacts } from "#common/tools/git-tools.ts";
import { settleQuestions } from "#conversation/limits/settled-questions.ts";
import { escapeOutsideText, noteProjectWork } from "#conversation/limits/untrusted-data.ts";
import { noteWordOrigins, secretOrigin } from "#conversation/limits/word-origins.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { elementNumberIn } from "../page/element-number.ts";
import { locateTarget } from "../page/locate-target.ts";
import { webContentsIdOf } from "../page/script-methods.ts";
import { describeCeasefire, refuseOnChallenge } from "../snapshot/challenge-reading.ts";
import { runInOwnTab } from "../tabs/run-in-own-tab.ts";
import { vaultHandleIn } from "../vault/vault-handle.ts";
import { aimStep } from "./aim-step.ts";
import { enterBrowser, readInBackground, showPageReadInBackground } from "./browser-route.ts";
import { browserTools } from "./browser-tools.ts";
import { describeStep, withoutTypedText } from "./describe-step.ts";
import { pressOf } from "./guards/element-guards.ts";
import { describeMissingParameters } from "./missing-parameters.ts";
import { withoutOwnersFields } from "./owners-fields.ts";
import { runOtherTool } from "./run-other-tool.ts";
import { runWithSendingHeld } from "./hold-sending.ts";
import { factsOf, noElement } from "./guards/step-facts.ts";
import { guardAgentStep, type StepFacts, type StepVerdict } from "./guards/step-guards.ts";
import { noteDone } from "./second-look/deed-of-step.ts";
import { settleDoubts } from "./second-look/settle-doubts.ts";
import { resultOf, type StepResult, type ToolAnswer } from "./step-result.ts";
import type { ToolHandler, ToolStep } from "./tool-step.ts";
import { withUsualNames } from "./usual-names.ts";
import { wantedAddress } from "./guards/wanted-address.ts";

/** Links may have the title of an article. */
const longestCheckName = 60;

const humansTurn = "Left a check for humans to the owner";

/** One step from its guards to its result. Failures may be thrown: they are worded by the caller. */
export async function runAction(wanted: ToolStep): Promise<StepResult> {
  const action = withUsualNames(withoutOwnersFields(wanted.action, wanted.task.ownersWords));
  const step = { ...wanted, action };
  const { agent, task, signal } = step;
  const runInBrowser = browserTools.get(action.tool);
  if (!runInBrowser) {
    const aimed = factsOfTool(action.tool)?.files ? await (await import("#agent/tools/project-file.ts")).aimAtFile(action, task) : { action };
    return "problem" in aimed ? { outcome: "failed", text: aimed.problem } : runPermitted({ ...step, ...aimed }, runOtherTool);
  }

  // What is refused anyway must neither open the dock nor wait.
  const verdict = guardAgentStep(action, factsOf(agent, task, noElement));
  if (verdict.kind === "refuse") return refuse(step, verdict);
  await agent.waitIfUserInControl(signal);
  signal.throwIfAborted();
  if (agent.shouldUseHeadlessBrowser(action)) return runPermitted(step, asActing(readInBackground));
  // On the way into real Chrome, an address is opened already.
  if (wantedAddress(action)) {
    return runPermitted(step, async (permitted) => (await prepareBrowser(permitted)) ?? asActing(runInBrowser)(permitted));
  }
  const arrival = await prepareBrowser(step);
  return arrival === null ? runPermitted(step, asActing(runInBrowser)) : resultOf(arrival);
}

/** Gives what the model reads where nothing is left to do, else null. */
async function prepareBrowser(step: ToolStep): Promise<string | null> {
  const { agent, action, signal } = step;
  const arrival = await enterBrowser(step);
  signal.throwIfAborted();
  if (arrival !== null) return arrival;
  // Real Chrome has its own window.
  if (agent.viewMode !== "chrome" && action.tool !== "open_real_chrome") {
    await agent.ensureScreenVisible();
    await agent.waitIfUserInControl(signal);
    // After a reload of the studio, the dock is still opening the pages of its tabs.
    const isOpening = agent.currentUrl !== "" && webContentsIdOf(agent.getActiveWebview()) === null;
    if (isOpening && !wantedAddress(action)) await agent.waitForNetworkAndDomIdle();
    if (!wantedAddress(action)) await showPageReadInBackground(step);
  }
  return null;
}

/** Runs the step once every rule allows it, and the owner, where one of them asks him. */
async function runPermitted(
  step: ToolStep,
  run: (step: ToolStep, isApproved: boolean) => Promise<ToolAnswer>,
): Promise<StepResult> {
  const { agent, task, signal } = step;
  const isInBrowser = browserTools.has(step.action.tool);
  let { action } = step;
  let approved = "";
  let isSecondTry = false;
  for (;;) {
    if (isInBrowser) await agent.waitIfUserInControl(signal);
    signal.throwIfAborted();
    const ceasefire = isInBrowser ? await refuseOnChallenge(agent, action) : null;
    if (ceasefire) return refuse(step, { kind: "refuse", text: ceasefire, summary: humansTurn });
    const aimed = await aimStep({ ...step, action });
    signal.throwIfAborted();
    // The owner has taken over meanwhile.
    if (isInBrowser && agent.controlMode === "user") continue;
    if ("problem" in aimed) return { outcome: "failed", text: aimed.problem };
    const { element } = aimed;
    action = aimed.action;
    const facts = factsOf(agent, task, element);
    // What goes into a field belongs to the field, whatever sends it.
    const isFilledIn = action.tool === "type" || action.tool === "select";
    const target = isFilledIn ? element.label : element.button || element.label;
    if (target.length < longestCheckName && isHumanCheck(target)) {
      return { ...refuse(step, { kind: "refuse", text: await describeCeasefire(agent), summary: humansTurn }), target };
    }
    const ruling = guardAgentStep(action, facts);
    if (ruling.kind === "refuse") return { ...refuse(step, ruling), target };
    // What the page has become while the owner was thinking, he has not approved.
    const seen = isInBrowser ? JSON.stringify([facts.currentUrl, element.label, element.button]) : "no page";
    const isSettled = seen === approved || isMissing(action);
    const lack = describeMissingParameters(action, element);
    const verdict = isSettled || (lack && ruling.kind === "ask") ? ruling : await settleDoubts({ ...step, action }, facts, ruling);
    // The owner has taken over during the look.
    if (isInBrowser && agent.controlMode === "user") continue;
    if (verdict.kind !== "ask" || isSettled) {
      if (verdict.kind === "navigate") action = { ...action, url: verdict.url };
      if (isAtProject(action, facts)) noteProjectWork(task.sessionId);
      if (action.tool === "type" && !vaultHandleIn(action)) {
        noteWordOrigins(task.sessionId, element.isSecretField ? secretOrigin : facts.currentUrl, actionText(action, "text"));
      }
      const goOn = () => run({ ...step, action }, approved !== "");
      const result = isInBrowser ? await runWithSendingHeld({ ...step, action }, facts, goOn, approved !== "") : resultOf(await goOn());
      if (isInBrowser && result.outcome === "done") noteDone(task, action, facts);
      if (result.lesson && !(approved && facts.errand === "look")) agent.learnFromStep(result.lesson);
      const isNamedByWords = elementNumberIn(actionText(step.action, "target", "text")) === "";
      // What the owner has approved was the element that is gone.
      if (!result.hasLostTarget || !isNamedByWords || isSecondTry || approved) return { ...result, target, label: element.isSecretField ? "" : element.label };
      // The page was drawn anew just now, and the words still hold.
      isSecondTry = true;
      action = step.action;
      agent.forgetVisibleText();
      continue;
    }
    const problem = lack || (await foreseeProblem({ ...step, action }));
    if (problem) return { outcome: "failed", text: problem, target };
    await pointAtTarget(agent, action);
    signal.throwIfAborted();
    if (verdict.spoken) sayAloud(verdict.spoken);
    const isApproved = await agent.requestMandatoryApproval(action, verdict.text, signal);
    signal.throwIfAborted();
    if (!isApproved) return { ...noteDenial({ ...step, action }, describeStep(action, facts), facts.safeMode), target };
    approved = seen;
    settleQuestions(task.sessionId, verdict.settles);
  }
}

/** Reading begins such work only before anything from outside can have led there. */
function isAtProject({ tool }: AgentAction, { hasReadSinceAsked }: StepFacts): boolean {
  const { effect, reach } = factsOfTool(tool) ?? {};
  const isWork = effect === "changes" && (reach === "code" || reach === "computer");
  return isWork || (!hasReadSinceAsked && (tool in codeToolFacts || tool in gitToolFacts));
}

/** Nobody is asked about what the studio can't do yet. */
function isMissing({ tool }: AgentAction): boolean {
  return "waitsFor" in (factsOfTool(tool) ?? {});
}

/** What can't be done anyway, so that nobody is asked about it. */
async function foreseeProblem({ action, task }: ToolStep): Promise<string> {
  if (action.tool === "consult_web_ai") return explainUnknownChat(actionText(action, "siteName"));
  if (!factsOfTool(action.tool)?.files) return "";
  const { foreseeProblem: foreseeFileProblem } = await import("#agent/tools/file-changes.ts");
  return foreseeFileProblem(action, { getShellBridge, task });
}

/** The owner sees in the page what he is asked about: many a list has a "Delete" in every row. */
async function pointAtTarget(agent: DockedBrowserAgent, action: AgentAction): Promise<void> {
  const isAimed = action.tool !== "press_key" && pressOf(action) !== null;
  const target = isAimed ? actionText(action, "target") : "";
  // Real Chrome has its own window.
  if (!target || agent.viewMode === "chrome") return;
  const found = await locateTarget(agent, target);
  if (!("problem" in found)) agent.agentCursorOverlay = { tabId: agent.activeTabId, x: found.x, y: found.y };
}

function asActing(run: ToolHandler): ToolHandler {
  return (step) => {
    step.agent.isAgentActing = true;
    step.agent.emit();
    return runInOwnTab(step, run);
  };
}

function sayAloud(text: string): void {
  const settings = currentSettings.getState();
  if (settings.autoSpeak || botVoiceEngine.getStatus().isLiveSession) botVoiceEngine.speak(text, settings);
}

function refuse({ agent, action }: ToolStep, { text, summary = text }: Extract<StepVerdict, { kind: "refuse" }>): StepResult {
  agent.logActivity(action.tool, summary, { status: "blocked" });
  return { outcome: "refused", text };
}

/** Why the owner was asked is written for him, so the model isn't told. */
function noteDenial({ agent, action }: ToolStep, description: string, isSafeMode: boolean): StepResult {
  agent.logActivity(action.tool, `User denied action: ${withoutTypedText(action, description)}`, { status: "denied" });
  const where = isSafeMode ? " in Safe Mode" : "";
  const text = `User denied permission for action (${escapeOutsideText(description)})${where}. Ask the user how they would like to proceed.`;
  return { outcome: "denied", text };
}
