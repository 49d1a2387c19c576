import { anySignal } from "#common/any-signal.ts";
import { parseAddress } from "#common/net/address.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { locateTarget, type HitTarget } from "../page/locate-target.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { noteAnswer } from "./approvals.ts";
import { cardOfStep } from "./card-of-step.ts";
import { wrongAccountOf } from "./guards/account-guard.ts";
import { spokenQuestionOf } from "./guards/element-guards.ts";
import type { Question, StepFacts } from "./guards/step-guards.ts";
import { answersLeftQuestion, leaveQuestion } from "./left-question.ts";
import { noteAllowed } from "./press/owners-answers.ts";
import { followOwnersPress } from "./press/owners-press.ts";
import { pressOf, signIns } from "./press/press-of-step.ts";
import { noteSoFar } from "./step-so-far.ts";
import type { ToolStep } from "./tool-step.ts";

/** Asks before anything has happened. He may also press the button in the page himself: then nothing is left to do. */
export async function askBeforeStep(step: ToolStep, facts: StepFacts, question: Question): Promise<"yes" | "no" | "done by him"> {
  const { agent, action, signal } = step;
  const found = await pointAtTarget(agent, action);
  const page = action.tool === "click" && found?.frame.length === 0 ? agent.getActiveWebview() : null;
  const done = new AbortController();
  const stopFollowing = page && followOwnersPress(page, () => done.abort());
  const isApproved = await askOwner(step, facts, question, done.signal).finally(() => stopFollowing?.());
  signal.throwIfAborted();
  return done.signal.aborted ? "done by him" : isApproved ? "yes" : "no";
}

/**
 * The one way in which a step asks the owner. `text` says what it is about to do, and what speaks against it. False as well when `isSettled` ends the
 * question. After a press, the pointer rests at its button, and a page whose form waits to be sent runs no script: nothing here may ask the page.
 */
export async function askOwner({ agent, action, signal, task }: ToolStep, facts: StepFacts, question: Question, isSettled?: AbortSignal): Promise<boolean> {
  signal.throwIfAborted();
  const { text, reason, more = "" } = question;
  if (answersLeftQuestion(task, question, facts)) {
    noteAllowed(task, question);
    noteAnswer(agent, action, text, true);
    return true;
  }
  noteSoFar(task, { isAsked: true });
  const card = cardOfStep(action, facts, question, task.project?.name);
  // Who asks from his phone isn't where this computer speaks.
  const hush = task.isForOtherDevice ? () => {} : sayAloud([`${card.headline.replace(/[.!?]+$/, "")}?`, spokenQuestionOf(action, facts)].filter(Boolean).join(" "));
  // By a name, it may be for another site than the one in front.
  const signsInAt = signIns.has(action.tool) ? parseAddress(facts.signInAddress)?.host : undefined;
  const isApproved = await agent.requestMandatoryApproval(action, text, anySignal(signal, isSettled), { reason: [reason, more].filter(Boolean).join("\n"), card, ...(signsInAt && { site: signsInAt }) }).finally(hush);
  if (signal.aborted) leaveQuestion(task, question, facts, card.headline);
  signal.throwIfAborted();
  noteSoFar(task, { isAsked: false });
  // What exactly may run is judged by itself.
  if (isApproved && !question.programs) noteAllowed(task, question);
  // He has read whose account it is.
  if (isApproved && wrongAccountOf(action, facts)) task.unknownAccount = "";
  return isApproved;
}

/** The owner sees in the page what he is asked about: many a list has a "Delete" in every row. */
async function pointAtTarget(agent: DockedBrowserAgent, action: AgentAction): Promise<HitTarget | null> {
  const isAimed = action.tool !== "press_key" && pressOf(action) !== null;
  const target = isAimed ? actionText(action, "target") : "";
  // Real Chrome has its own window.
  if (!target || agent.viewMode === "chrome") return null;
  const found = await locateTarget(agent, target);
  if ("problem" in found) return null;
  agent.showWork({ cursor: { tabId: agent.activeTabId, x: found.x, y: found.y } });
  return found;
}

/** Gives back what ends it: an answer is not to be asked for any more once it is there. */
function sayAloud(text: string): () => void {
  const settings = currentSettings.getState();
  // Without the studio's name, a word in the room could come from a film.
  const question = text.replace('say "approve"', `say "Hey ${BrandConfig.assistantName}, approve"`);
  let speechId: number | null = null;
  let isAnswered = false;
  const hush = () => {
    isAnswered = true;
    const isStillSaid = speechId === botVoiceEngine.speechAbortId && botVoiceEngine.getStatus().isSpeechUnderWay;
    if (isStillSaid) botVoiceEngine.stopSpeaking({ makesRoom: true });
  };
  // It doesn't begin while he talks, and that may be his answer.
  const onStart = () => {
    speechId = botVoiceEngine.speechAbortId;
    if (isAnswered) hush();
  };
  if (settings.autoSpeak || botVoiceEngine.getStatus().isLiveSession) botVoiceEngine.speak(question, settings, { onStart });
  return hush;
}
