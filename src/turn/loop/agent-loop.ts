import { hasWorked } from "#agent/browser/actions/press/sent-deeds.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { lastParagraphOf } from "#conversation/ledger/prompt-intents.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { lastWordsIn } from "#conversation/protocol/last-words.ts";
import { parseAssistantStream } from "#conversation/reply/assistant-stream.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { newMessageId } from "#conversation/session/message-id.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { finishTurn, type TurnEnding } from "../ending/finish-turn.ts";
import { findOpenWork, plainEnd } from "../ending/open-work.ts";
import { isAboutPage } from "../prepare/page-in-hand.ts";
import { prepareTurn, showPrompt } from "../prepare/prepare-turn.ts";
import { actionsInReply } from "../replies/actions-in-reply.ts";
import { waitForHost } from "../replies/lost-connection.ts";
import { nextReply } from "../replies/next-reply.ts";
import { isAsking, joinTexts, shownText } from "../replies/shown-text.ts";
import { speakReply } from "../replies/speak-reply.ts";
import { StepModels } from "../replies/step-model.ts";
import type { TurnRun } from "../turn-run.ts";
import { keepPlans } from "./keep-plans.ts";
import { LoopWatch } from "./loop-watch.ts";
import { missingSearch } from "./missing-search.ts";
import { adviser } from "./advise-when-stuck.ts";
import { runActions } from "./run-actions.ts";
import { traceTask } from "./task-trace.ts";

const mostSteps = 120;
const mostFaults = 3;

/** The model speaks and acts, sees what came of it, and goes on, until it has nothing more to do. Gives the reply's text. */
export async function runAgentLoop(run: TurnRun): Promise<string> {
  showPrompt(run);
  traceTask(run);
  let ending: TurnEnding;
  try {
    await waitForHost(run);
    await prepareTurn(run);
    if (!run.isStopped && isAboutPage(run)) await readPage(run);
    ending = await workThroughSteps(run);
  } catch (error) {
    console.error("[DaraVor Turn] broke off", error);
    ending = { text: "", error: `Something went wrong in the studio: ${reasonOf(error)}` };
  }
  const text = await finishTurn(run, ending);
  if (!run.isStopped) speakEnding(run, ending, text);
  return text;
}

/** The first reply was heard as it came, but for what stands in its actions. Of the others, only who talks with the studio hears the last. */
function speakEnding(run: TurnRun, ending: TurnEnding, text: string): void {
  // He may read the answer before he goes on.
  if (run.isOwnersPrompt && botVoiceEngine.isLiveSession) botVoiceEngine.openAttentionWindow();
  const isFirstReply = run.step <= run.firstReplyStep;
  const unheard = isFirstReply ? ending.lastWords || ending.error : ending.text || text;
  // He may have heard the first one say more than was done.
  const isCorrected = ["page", "claims"].some((check) => run.toldAtEnd.has(check)) && !isFirstReply;
  if (unheard && (botVoiceEngine.isLiveSession || isCorrected || (isFirstReply && ending.lastWords))) speakReply(run, isCorrected ? text : unheard, true);
}

async function workThroughSteps(run: TurnRun): Promise<TurnEnding> {
  const watch = new LoopWatch();
  const models = new StepModels(run.task.model);
  const advise = adviser(run, watch, models);
  let faults = 0;
  for (; run.step <= mostSteps; run.step++) {
    if (run.isStopped) return { text: "" };
    const { ok, text, error, isCutShort } = await nextReply(run, models, watch.stallsInARow);
    if (run.isStopped) return { text: shownText(text) };
    const { rest, note, isWaiting } = await keepPlans(run, text);
    const written = joinTexts(shownText(rest), note);
    const hasOnlyToTidyUp = run.stepMessages.at(-1)?.id.endsWith("_gate_obs");
    if (!ok) return { text: written, ...(!hasOnlyToTidyUp && { error: error ?? "The model did not answer." }) };
    if (isWaiting) return { text: written, isUnfinished: true, ...(isCutShort && { error: cutShort }) };

    const { actions, fault } = actionsInReply(rest);
    if (fault && actions.length === 0) {
      if (++faults === mostFaults) return { text: written, error: isCutShort ? tooLong(run) : "Three times, the model sent an action that broke off or could not be read." };
      addStep(run, { reply: text, observation: fault, kind: "retry_obs" });
      continue;
    }
    if (actions.length === 0) actions.push(...missingSearch(run, written));
    const question = onlyAsks(run, actions);
    if (question) actions.pop();
    const said = joinTexts(written, question);
    const isReminded = run.stepMessages.at(-1)?.id.endsWith("_retry_obs") ?? false;
    if (actions.length === 0) {
      // Who was reminded of an announced step only adds to the last reply; any other answer takes its place.
      if (said && (!isReminded || run.doubt)) run.answer = "";
      run.doubt = "";
      const open = await findOpenWork(plainEnd(run, said));
      if (!open) return { text: said, ...(question && { lastWords: question }), ...(isCutShort && { error: cutShort }) };
      run.answer = joinTexts(run.answer, said);
      addStep(run, { reply: text, observation: open.text, kind: open.isForMore ? "retry_obs" : "gate_obs" });
      continue;
    }

    const letsAnswerStand = isReminded && !said && actions.every((action) => action.tool === "finish_task" && !lastWordsIn(action));
    if ((isReminded && !letsAnswerStand) || run.doubt) run.answer = "";
    run.doubt = "";
    const { observation, notes, closing } = await runActions(run, actions.map((action) => withAnswer(action, said)), watch);
    if (closing) return { ...closing, text: joinTexts(said, closing.text) || (run.answer || !hasTakenSteps(run) ? "" : "Done."), lastWords: said.includes(closing.text) ? "" : closing.text };
    addStep(run, { reply: text, observation: joinTexts(observation, fault), notes, kind: "obs" });
    await advise();
  }
  return { text: `I stopped after ${mostSteps} steps. Say "continue" and I go on from here.`, isUnfinished: true };
}

/** With the action that ends a task, some models ask the owner what he means: that ends none. "" for any other reply. */
function onlyAsks({ task }: TurnRun, [action, ...more]: readonly AgentAction[]): string {
  const words = action?.tool === "finish_task" && more.length === 0 ? lastWordsIn(action) : "";
  return isAsking(lastParagraphOf(words)) && !hasWorked(task) ? words : "";
}

function hasTakenSteps({ stepLog }: TurnRun): boolean {
  return stepLog.some((step) => !step.startsWith("finish_task"));
}

/** Some models write their answer beside the action that ends the task, and leave that empty. */
function withAnswer(action: AgentAction, said: string): AgentAction {
  return said && action.tool === "finish_task" && !lastWordsIn(action) ? { ...action, summary: said } : action;
}

/** The model would ask for it first, and pay for a request that does nothing else. */
async function readPage(run: TurnRun): Promise<void> {
  const action = { tool: "read_page" };
  const { observation, notes } = await runActions(run, [action], new LoopWatch());
  addStep(run, { reply: `<vyra_action>${JSON.stringify(action)}</vyra_action>`, observation, notes, kind: "obs" });
  run.firstReplyStep = ++run.step;
}

const cutShort = 'The reply has reached the longest length that the model allows. Say "continue" to get the rest.';

function tooLong({ task }: TurnRun): string {
  const more = task.model.provider === "claude" ? ' "Longest reply of Claude" in the settings allows it more.' : "";
  return `Three times, the model had more to write in one step than a reply may hold.${more}`;
}

interface StepRecord {
  reply: string;
  observation: string;
  notes?: string[];
  kind: "obs" | "retry_obs" | "gate_obs";
}

/** What the model reads in the next step, and what the owner finds under the reply's thoughts. */
function addStep(run: TurnRun, { reply, observation, notes = [], kind }: StepRecord): void {
  const timestamp = Date.now();
  run.stepMessages.push(
    { id: newMessageId(`step_${run.step}_a`), role: "assistant", content: reply, timestamp, executedActions: notes },
    { id: newMessageId(`step_${run.step}_${kind}`), role: "user", content: observation, ownersWords: "", timestamp },
  );
  const thoughts = parseAssistantStream(reply, run.startedAt).reasoningTimeline[0];
  const said = kind === "gate_obs" ? "" : shownText(reply);
  run.timeline.push({ ...thoughts, ...(said && { focus: said }), stepIndex: run.step, isDone: true });
  chatStore.patchMessage(run.sessionId, run.replyId, { reasoningTimeline: [...run.timeline] });
}
