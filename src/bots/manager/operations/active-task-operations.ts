/*
 * Decides whether what the owner writes belongs to the chat's open task, and keeps that task and
 * its checklist in step with the work. The judgement runs from concernsTaskOf through goesOnWith
 * and answersQuestion to the word tests at the end. The operations read the task from the core,
 * derive the next one with the helpers of active-task.ts, and store it with core.setTask. Steps
 * live twice, in the task and on the bot that botIn finds, so an operation that changes them
 * writes both.
 */
import { ownWordsIn, wishPattern, withoutMessages } from "#common/guards/owner/owners-speech.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { saysWord } from "#common/text/word-forms.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { sitesLeftAlone } from "#conversation/ledger/mission-ledger.ts";
import { bringsOtherTask, concernsQuestion, isContinueWord, isStopOrPivotPrompt, resumeVerb } from "#conversation/ledger/prompt-intents.ts";
import { getTaskAtWork } from "#conversation/limits/task-facts.ts";
import { findSession } from "#conversation/session/chat-store.ts";
import { forgetInflightTask } from "#conversation/session/inflight-task.ts";
import { getPinnedGoal, getPinnedPrompt, getTurnSessionId } from "#conversation/session/session-prompts.ts";
import {
  completedTask, formatActiveTask, isOpen, newActiveTask, pausedTask, refinedTask, withToolStep,
} from "../active-task.ts";
import type { ActiveTaskArtifact } from "../active-task-record.ts";
import { botOrCofounder } from "../../catalogue/official-bot-catalogue.ts";
import type { BotManagerCore } from "../bot-manager-core.ts";
import type { ActiveTaskOperations, BotManager } from "../bot-manager-types.ts";
import { currentStep, stepsMeant } from "../checklist.ts";
import { inferTaskDomainScope } from "../task-domain-scope.ts";

/** "Write to Ana that we proceed" and "the Continue button" speak of something else. */
const opening = "(?<=^|[.!?,;:] ?|(?<!\\w)(?:and|but|just|let's|now|ok|okay|please|so|then|to|you) )";
/**
 * The lookbehind lets a phrase count only at the start, after punctuation, or after one of the
 * listed small words. So "please continue" is a wish, while "the continue button" isn't, as "the"
 * is not among them.
 */
const phraseThatBegins = (...phrases: string[]) => wishPattern(...phrases.map((phrase) => opening + phrase));
const goesOn = phraseThatBegins(
  "continue", "keep going", "go ahead", "proceed", "(?:go|carry) on with", resumeVerb, "it is loaded", "it is fully loaded",
  "finish (?:it|the task|the rest|what you started)", "do the rest", "try (?:it )?again",
);
const addsTo = phraseThatBegins("also,? (?:grab|add|include|check|save|watch|download|get)", "don't forget");
const asksAfterTask = phrasePattern("what are you waiting on", "what are you stuck on", "what happened", "why did you stop");
/**
 * In characters. A longer text is judged by its domain scope alone, in goesOnWith.
 */
const longestRemark = 140;

/** With these the owner himself paused the task; any other pause asks him something. */
const ownersStops = ["Stopped by user", "Paused via UI Stop button"];

export function createActiveTaskOperations(core: BotManagerCore, manager: BotManager): ActiveTaskOperations {
  // The default is worked out at each call, so it follows whichever turn is running.
  const getTask = (sessionId = getTurnSessionId()) => core.taskOf(sessionId);
  /** The chat's task, unless its turn has nothing to do with that. */
  const getTurnsTask = (sessionId = getTurnSessionId()) => {
    const task = getTask(sessionId);
    const prompt = getPinnedPrompt(sessionId);
    // Without a pinned prompt nothing speaks against the task, so it is returned whatever its
    // status. With one, a task that isn't open gives null.
    return !prompt || concernsTaskOf(sessionId, prompt) ? task : null;
  };
  // A text that the task already holds as its prompt or a refinement settles the matter before its
  // wording is judged. Otherwise a first prompt that sounds like neither a continuation nor an
  // answer would cut its own turn off from the task.
  const concernsTaskOf = (sessionId: string, message: string) => {
    const task = getTask(sessionId);
    const text = message.trim();
    if (!isOpen(task)) return false;
    const isKnown = text === task.originalPrompt || task.refinements.includes(text);
    return isKnown || goesOnWith(task, text) || answersQuestion(task, text);
  };
  const concernsActiveTask = (message: string) => concernsTaskOf(getTurnSessionId(), message);

  return {
    getActiveTaskArtifact: () => getTask(),
    concernsActiveTask,

    // The plan counts only for a new task; one that is refined keeps what it has. The task is
    // stored first, then its checklist is copied to the bot.
    async startOrRefineActiveTask(prompt, plan = {}) {
      const text = prompt.trim();
      const known = getTask();
      const isKnown = known !== null && concernsActiveTask(text);
      const task = { ...(isKnown ? refinedTask(known, text) : newActiveTask(text, plan)), sessionId: getTurnSessionId() };
      core.setTask(task);
      await manager.updateBotChecklist(botIn(task.sessionId), task.checklist);
      return task;
    },

    // New steps replace the plan; without them the chat's own steps are used, and stepKey with
    // status moves one of them. The outcome goes to the bot first, and then into the chat's task
    // if that is open.
    async updateActiveTaskChecklist(steps = [], stepKey, status) {
      const { id, name, autonomousChecklist = [] } = manager.resolveTargetBot(botIn(getTurnSessionId()));
      const ofChat = getTask()?.checklist ?? [];
      // What the bot has planned for another chat means nothing in this one.
      const isOfOtherChat = ofChat.length === 0 && core.isPlannedInChat(autonomousChecklist);
      if (steps.length === 0 && isOfOtherChat) return { ok: true, botName: name, checklist: [], summary: "" };
      // When neither the call nor the chat has steps, the empty list makes updateBotChecklist fall
      // back on the bot's own checklist.
      const answer = await manager.updateBotChecklist(id, steps.length > 0 ? steps : ofChat, stepKey, status);
      // Whoever ticks its steps goes on with it: "30 boxes, not 20" doesn't say so.
      const known = getTurnsTask() ?? (steps.length === 0 && stepKey && stepsMeant(ofChat, stepKey).length > 0 ? taskTakenUp() : null);
      // New steps in a turn that has nothing to do with the old task start another one, which
      // takes its place. Without a pinned prompt there is none to start, and the steps stay with
      // the bot alone.
      const task = steps.length > 0 && !isOpen(known) ? newTaskOfTurn() : known;
      // The array is copied because updateBotChecklist has put the same one into the bot's record.
      if (isOpen(task)) core.setTask({ ...task, checklist: [...answer.checklist], updatedAt: Date.now() });
      return answer;
    },

    hasIncompleteActiveTask() {
      const task = getTask();
      // Only an active task is asked for its steps. With a paused, completed or absent one the
      // checklist of the active bot decides, which needn't be the bot of this chat.
      return currentStep(task?.status === "active" ? task.checklist : manager.getActiveBot()?.autonomousChecklist ?? []) !== undefined;
    },

    // Wider than concernsActiveTask in that it needs no open task, and narrower in that neither a
    // known prompt nor an answer to a question counts.
    isFollowUpOrMidTaskMessage: (message) => goesOnWith(getTask(), message.trim()),

    async recordActiveTaskToolStep(tool, result = "") {
      const task = getTurnsTask();
      if (!isOpen(task)) return;
      const next = withToolStep(task, tool, result);
      core.setTask(next);
      // Compared by identity: withToolStep must hand back the same array when no step has moved,
      // which spares the bot's record a needless save.
      if (next.checklist !== task.checklist) await manager.updateBotChecklist(botIn(getTurnSessionId()), next.checklist);
    },

    async completeActiveTask(summary = "") {
      const task = getTurnsTask();
      // Forgotten even when the turn's prompt doesn't concern the task, in which case the task
      // itself stays as it is.
      forgetInflightTask(getTurnSessionId());
      if (task) {
        const completed = completedTask(task, summary);
        core.setTask(completed);
        await manager.updateBotChecklist(botIn(getTurnSessionId()), completed.checklist);
      }
      return summary || "Active task marked 100% completed.";
    },

    async pauseActiveTaskForUser(question, sessionId) {
      const task = getTurnsTask(sessionId);
      // Only the task changes; the bot's checklist keeps its steps for when the work goes on.
      if (task) core.setTask(pausedTask(task, question));
      return question;
    },

    async clearActiveTask(sessionId = getTurnSessionId()) {
      forgetInflightTask(sessionId);
      core.clearTask(sessionId);
      // The bot's copy must go too, or hasIncompleteActiveTask could still find open steps there
      // once the task is gone.
      core.changeBot(manager.resolveTargetBot(botIn(sessionId)).id, (bot) => ({ ...bot, autonomousChecklist: [] }));
      await core.save();
    },

    formatActiveTaskMarkdown() {
      const task = getTask();
      if (!isOpen(task)) return "";
      // He may have called it off since.
      const isLeftAlone = sitesLeftAlone(task.sessionId ?? "").includes(task.domainScope);
      // The scope is blanked in a copy for the text alone; the stored task keeps it, and
      // goesOnWith still compares with it.
      return formatActiveTask(isLeftAlone ? { ...task, domainScope: "" } : task);
    },
  };

  // Returns the refined task without storing it; updateActiveTaskChecklist does that, together
  // with the new steps.
  function taskTakenUp(): ActiveTaskArtifact | null {
    const task = getTask();
    return isOpen(task) ? refinedTask(task, getPinnedPrompt(getTurnSessionId())) : null;
  }

  /** Who works on the chat's task. The owner may have turned to another bot meanwhile. */
  function botIn(sessionId: string): string {
    const atWork = getTaskAtWork();
    // A bot at work counts only if it works in this very chat; otherwise the bot the chat belongs
    // to is taken.
    const botId = (atWork?.sessionId === sessionId && atWork.botId) || findSession(sessionId)?.botId;
    // The word "active" makes resolveTargetBot take the active bot.
    return (botId && botOrCofounder(core.getState().bots, botId)?.id) || "active";
  }
}

/**
 * The pinned goal begins the task and the present prompt refines it, so both are kept. Null
 * without a prompt.
 */
function newTaskOfTurn(): ActiveTaskArtifact | null {
  const sessionId = getTurnSessionId();
  const prompt = getPinnedPrompt(sessionId);
  return prompt ? { ...refinedTask(newActiveTask(getPinnedGoal(sessionId), {}), prompt), sessionId } : null;
}

/**
 * A wish to stop or turn elsewhere wins over all else. A short remark is then judged by its words,
 * and a text of any length by its scope.
 */
function goesOnWith(task: ActiveTaskArtifact | null, text: string): boolean {
  if (!text || isStopOrPivotPrompt(text)) return false;
  const said = withoutMessages(ownWordsIn(text));
  if (text.length <= longestRemark && (isContinueWord(text) || takesUp(task, said) || asksAfter(task, said))) return true;
  const scope = inferTaskDomainScope(text);
  // An empty scope means that none was recognized. Without that test, an unrecognized text would
  // match a task that has no scope either.
  return isOpen(task) && scope !== "" && scope === task.domainScope;
}

/** "Continue with the newsletter" and "Go ahead and order pizza" leave the task where it is, and so does "Also check my mail" one that he has stopped. */
function takesUp(task: ActiveTaskArtifact | null, text: string): boolean {
  const isStopped = task?.status === "paused_for_user" && ownersStops.includes(task.pausedQuestion ?? "");
  if (!isStopped && addsTo.test(text)) return true;
  const wish = goesOn.exec(text);
  if (!wish) return false;
  // What follows the wish is read up to the next punctuation mark. "continue with the newsletter"
  // leaves " with the newsletter", so the link is "with" and "the newsletter" must occur in the
  // task. In "go ahead and order pizza" the link is "and", and bringsOtherTask judges "order
  // pizza". Without a link word nothing is named, and the wish counts.
  const [rest = ""] = text.slice(wish.index + wish[0].length).split(/[.!?;,\n]/);
  const [, link = "", named = ""] = /^ (and|with|the|my|our) (.+)/i.exec(rest) ?? [];
  return /and/i.test(link) ? !bringsOtherTask(named) : namesNothingElse(task, named);
}

/** "What happened in Rome yesterday?" */
function asksAfter(task: ActiveTaskArtifact | null, text: string): boolean {
  // Here " in Rome yesterday" is left, so the question is about the task only if its texts mention
  // Rome or yesterday.
  return asksAfterTask.test(text) && namesNothingElse(task, text.replace(asksAfterTask, ""));
}

/**
 * Words that name no subject. Those of up to three letters needn't be listed, since
 * namesNothingElse drops them by length.
 */
const ofAnyTask = new Set("from have last more next ones other others rest same step steps task that them then there these they this those until what when where with work your".split(" "));

/**
 * True if the text names no subject at all, or if at least one of its words occurs in the task's
 * title, prompts or steps. One hit is enough, even beside unknown words.
 */
function namesNothingElse(task: ActiveTaskArtifact | null, text: string): boolean {
  const subject = wordsIn(text).filter((word) => word.length > 3 && !ofAnyTask.has(word));
  const known = task ? [task.title, task.originalPrompt, ...task.refinements, ...task.checklist.map(({ step }) => step)].join("\n") : "";
  return subject.length === 0 || subject.some((word) => saysWord(known, word));
}

/**
 * Applies only while the task waits for an answer; after the owner's own stop the stored text is
 * no question.
 */
function answersQuestion({ status, pausedQuestion = "" }: ActiveTaskArtifact, text: string): boolean {
  return status === "paused_for_user" && !ownersStops.includes(pausedQuestion) && concernsQuestion(text, pausedQuestion);
}
