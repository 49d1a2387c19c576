/*
 * Carries out the tools with which the agent keeps track of its work: checklists, notes,
 * remembered facts, searches of the past, questions to the owner and the end of the task. Each
 * handler reads its fields leniently, since models name them in different ways, and answers with a
 * text for the model, where ⚠️ marks a refusal that says what was wrong. What changes is written
 * through stores that all handlers share, such as the bot manager, the memories and the site
 * rules. Found history and the activity log are passed on as outside output. The table at the end
 * ties each handler to its tool name.
 */
import { z } from "zod";
import { botManager } from "#bots/manager/bot-manager.ts";
import { checklistStepSchema, stepsMeant } from "#bots/manager/checklist.ts";
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { daysMeantIn } from "#common/search/days-meant.ts";
import { searchWords } from "#common/search/search-terms.ts";
import { entriesIn } from "#common/text/entries-in.ts";
import { localDay, localMinute } from "#common/text/local-day.ts";
import { plainLine } from "#common/text/plain-line.ts";
import { plainly } from "#common/text/plainly.ts";
import { withoutQuotes } from "#common/text/without-quotes.ts";
import type { taskToolFacts } from "#common/tools/task-tools.ts";
import { getMissionLedger } from "#conversation/ledger/mission-ledger.ts";
import { escapeOutsideText, getUntrustedInputTaint } from "#conversation/limits/untrusted-data.ts";
import { searchColdHistory as searchArchive } from "#conversation/memory/cold-recall.ts";
import { actionFlag, actionText } from "#conversation/protocol/agent-action.ts";
import { questionIn } from "#conversation/protocol/last-words.ts";
import { findSession, messagesIn } from "#conversation/session/chat-store.ts";
import { findRuleCalled, forgetDomainRules } from "#knowledge/skills/domain-rule-store.ts";
import { projectOfChat } from "#projects/chats/project-of-chat.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { companyNameOf, type ProjectRecord } from "#projects/hub/project-records.ts";
import { describeActivityLog, entriesOfCompany } from "../browser/core/activity-log.ts";
import { forgetMemory, isOfCompany } from "../browser/core/agent-memories.ts";
import type { AgentMemory } from "../browser/core/autonomy-contract.ts";
import type { DockedBrowserAgent } from "../browser/core/contract.ts";
import { textIn } from "./changed-bot.ts";
import type { ExtendedTool, HandlersOf } from "./extended-tools.ts";
import { finishTask } from "./finish-task.ts";
import { outdatedNotes } from "./outdated-notes.ts";
import { asOutsideOutput } from "./outside-output.ts";
import { moveMilestones, tickMilestone } from "./project-milestones.ts";
import { asStep, asStepStatus } from "./step-status.ts";
import { describeOpenSteps, tickPlanStep } from "./tick-plan-step.ts";

/** The turn ends with the question, and the owner's answer begins the next one. */
const askUser: ExtendedTool = async (action, { logActivity }) => {
  const question = questionIn(action);
  // Checked first, so that the task is never paused for a question that the owner can't see.
  if (!question) return '⚠️ ask_user needs a "question".';
  logActivity(action.tool, `Asked: ${plainLine(question).slice(0, 160)}`);
  return botManager.pauseActiveTaskForUser(question);
};

const statusSchema = checklistStepSchema.shape.status;
/**
 * Gives trimmed text, or undefined for blank text and for anything that isn't text, where a plain
 * schema would fail the whole step.
 */
const words = z.string().trim().min(1).optional().catch(undefined);
/** Models write a step as a text, or as a record with one of these names for its text. */
const stepNames = ["title", "label", "text", "name", "task", "content", "description"] as const;
/**
 * The loose object keeps unknown fields, and these arrive in "named". "step" wins; after it the
 * first of stepNames that holds words: { title: "", content: "Pay" } gives "Pay". An unknown
 * status is dropped and its step stays.
 */
const stepSchema = z.union([
  z.string().transform((step) => ({ step })),
  z.looseObject({ id: words, step: words, verification: words, status: statusSchema.optional().catch(undefined) })
    .transform(({ id, step, verification, status, ...named }) => ({
      id, verification, status, step: step ?? stepNames.map((name) => words.parse(named[name])).find(Boolean),
    })),
]);
/**
 * asStep has to run before stepSchema, which would otherwise take "[x] Pay" as mere text and drop
 * "completed" as an unknown status. One entry that fits neither form of stepSchema empties the
 * whole list. Steps without words go last.
 */
export const stepsSchema = z.preprocess(entriesIn, z.array(z.preprocess(asStep, stepSchema))).catch([]).transform((steps) => steps.filter(({ step }) => step));

/**
 * Takes either a whole list of steps or the new status of one step. For a single step the open
 * plan is asked first, then the task's checklist, then the project's milestones, and the first
 * that knows the step settles it.
 */
const setTaskChecklist: ExtendedTool = async (action, context) => {
  const { logActivity, signal } = context;
  const steps = stepsSchema.parse(action.steps);
  const stepKey = actionText(action, "stepId", "step", "target").trim();
  // Undefined for a missing or unknown status, so that "stepId" with a status such as "perhaps" is
  // turned away below.
  const status = statusSchema.safeParse(asStepStatus(action.status)).data;
  if (steps.length === 0 && !(stepKey && status)) {
    return '⚠️ set_task_checklist needs "steps", such as ["Open the shop","Order the tea"], or the "stepId" of one and its new "status": "in_progress", "done" or "failed".';
  }
  signal.throwIfAborted();
  // Only a status without steps can tick the plan. An empty answer means that the plan didn't take
  // it, and the checklist is tried.
  const tickedInPlan = steps.length === 0 && status && (await tickPlanStep(stepKey, status, context));
  if (tickedInPlan) return tickedInPlan;
  const { checklist, summary } = await botManager.updateActiveTaskChecklist(steps, stepKey, status);
  // The update itself doesn't say whether it found the step, so this asks the checklist that came
  // back. With a whole list there is no step to look for.
  if (steps.length === 0 && stepsMeant(checklist, stepKey).length === 0) {
    const ticked = status && (await tickMilestone(context.task, stepKey, status));
    return ticked || `⚠️ Nothing was ticked: neither the task nor the open plan has a step "${stepKey}".${await describeOpenSteps(context.task)}`;
  }
  // Whatever went wrong with the milestones is added to the answer; the checklist has been saved
  // by then.
  const problem = await moveMilestones(context.task, checklist);
  logActivity(action.tool, steps.length > 0 ? `Planned ${steps.length} steps` : `${stepKey}: ${status}`);
  return `✅ ${summary}${problem}`;
};

const notKept = "What reads [REDACTED_…] in it is not kept, since notes are stored in the clear: tell the owner that his vault keeps such numbers and keys.";

const updateStateMd: ExtendedTool = async (action, { logActivity, signal, task }) => {
  signal.throwIfAborted();
  const text = textIn(action, "content", "text", "notes", "summary") ?? "";
  const outdated = textIn(action, "replaces")?.trim();
  // Whether this chat has read outside text goes along with both writes below, so that the store
  // learns where the note may come from.
  const { hasReadOutside } = getUntrustedInputTaint(task.sessionId);
  // The old note is taken out before the new one is written, and a wrong "replaces" ends here,
  // before anything has changed. That includes the new note: it isn't added either.
  if (outdated) {
    const { name, stateMarkdown = "" } = botManager.resolveTargetBot(task.botId);
    const { notes, meant } = outdatedNotes(stateMarkdown, outdated);
    // Also reached when the words fit more than one note, since it wouldn't be plain which should
    // go.
    if (meant.length === 0) return `⚠️ Nothing was changed: "replaces" has to be one note of the STATE.md of ${name}, as it stands there.`;
    // With false the text given is the whole of the notes, so the ones to keep are joined again;
    // with true, further down, it is one note to add.
    await botManager.updateBotStateMarkdown(task.botId, notes.filter((note) => !meant.includes(note)).join("\n"), false, hasReadOutside);
    logActivity(action.tool, `Took a note out of the STATE.md of ${name}`);
    if (!text.trim()) return `✅ The note is gone from the STATE.md of ${name}.`;
  }
  const { ok, botName } = await botManager.updateBotStateMarkdown(task.botId, text.trim() && withCompany(text.trim(), task.project), true, hasReadOutside);
  if (!ok) return '⚠️ update_state_md needs "content": the note to keep.';
  logActivity(action.tool, `Noted in the STATE.md of ${botName}`);
  return `✅ Noted in the STATE.md of ${botName}.${scrubSensitiveText(text).redactionCount > 0 ? ` ${notKept}` : ""}`;
};

/** The bot has one memory for all of the owner's companies. */
function withCompany(note: string, project: ProjectRecord | null): string {
  const company = project ? companyNameOf(project) : "";
  // A note that already names the company, or is written without a project, stays as it is. For
  // Oak, "- Delivery costs 5 €" becomes "Oak: Delivery costs 5 €", without its dash, so that the
  // name comes first.
  return plainly(note).includes(plainly(company)) ? note : `${company}: ${note.replace(/^[-•]\s*/, "")}`;
}

/** What he once pasted isn't his word. */
function speakerOf({ sessionId, messageId, role }: { sessionId: string; messageId: string; role: string }): string {
  // The finds are read by the model, so "you" is the agent itself.
  if (role !== "user") return "you";
  const { pasted = [] } = messagesIn(sessionId).find(({ id }) => id === messageId) ?? {};
  return pasted.length > 0 ? "owner, with a text that he had pasted and others may have written" : "owner";
}

const searchHistory: ExtendedTool = async (action, { logActivity, task }) => {
  const query = actionText(action, "query", "text", "target").trim();
  const dates = { dateFrom: actionText(action, "dateFrom"), dateTo: actionText(action, "dateTo") };
  const { spans: [days], rest } = daysMeantIn(query);
  // "What did we do yesterday?" But "last month's invoices" may have come up today.
  const isOnlyAboutDays = days && searchWords(rest).length === 0 && !dates.dateFrom && !dates.dateTo;
  // When only days are asked for, the query is left out: otherwise chats would have to contain a
  // word like "yesterday". The span ends just before days.to, so one less keeps a span that ends
  // at midnight from taking in the next day.
  const { chatMatches, projectMatches } = await projectHub.searchHistory({
    ...(isOnlyAboutDays ? { dateFrom: localDay(days.from), dateTo: localDay(days.to - 1) } : { query, ...dates }),
    projectId: actionText(action, "projectId"),
  });
  logActivity(action.tool, `Searched the chats and plans for "${query}"`);
  // The question itself is no find.
  const thisChat = messagesIn(task.sessionId);
  // Covers the owner's last message and everything after it, such as the agent's own words on this
  // search. Without any message of the owner, the index is -1 and only the last message is left
  // out.
  const asking = new Set(thisChat.slice(thisChat.findLastIndex(({ role }) => role === "user")).map(({ id }) => id));
  const said = chatMatches.filter(({ sessionId, messageId }) => sessionId !== task.sessionId || !asking.has(messageId));
  if (said.length + projectMatches.length === 0) return `Nothing found for "${query}" in the chats and plans.`;
  // A chat gets its heading where the match before came from another chat. This relies on the
  // matches of one chat standing together; otherwise its heading is repeated.
  const matches = [
    ...said.flatMap(({ sessionId, messageId, timestamp, role, snippet }, index) => [
      ...(said[index - 1]?.sessionId === sessionId ? [] : [chatHeading(sessionId)]),
      `- ${localMinute(timestamp)}, ${speakerOf({ sessionId, messageId, role })}: ${snippet}`,
    ]),
    ...projectMatches.map(({ projectName, file, excerpt }) => `- ${file} of ${projectName}: ${excerpt}`),
  ];
  return asOutsideOutput(matches.join("\n"), "earlier chats and plans", task);
};

/** What was said there seldom names the project that it is about. */
function chatHeading(sessionId: string): string {
  const chat = findSession(sessionId);
  const project = chat && projectOfChat(chat, projectHub.getState().projects);
  return `In "${chat?.title ?? ""}"${project ? `, about ${companyNameOf(project)}` : ""}:`;
}

const saveMemory: ExtendedTool = async (action, { agent, logActivity, saveMemory: save, signal, task }) => {
  const content = actionText(action, "content", "text", "notes", "summary").trim();
  if (!content) return '⚠️ save_memory needs a "content", and a short "title" under which it is found again.';
  // Without a title, the first 60 characters of the content's first line serve as one.
  const title = actionText(action, "title", "target", "name").trim() || content.split("\n", 1)[0]?.slice(0, 60) || content;
  const category = actionText(action, "category").trim();
  signal.throwIfAborted();
  // Has to be read before the save, as it is the only place where the replaced content can still
  // be found.
  const before = agent.memories;
  // Both optional fields are left out when they don't apply, and aren't stored as empty or false.
  const [saved] = save({ title, content, ...(category && { category }), ...(getUntrustedInputTaint(task.sessionId).hasReadOutside && { hasReadOutside: true }) }, { isPersonal: actionFlag(action, "isPersonal") });
  logActivity(action.tool, `Saved memory "${title}"`);
  return [`✅ Saved the memory "${title}" for ${saved?.companyName || "all companies"}.`, ...(saved ? lossesWith(saved, before) : [])].join(" ");
};

/** Among what is known of the company at work, and of the owner himself. */
export function memoryCalled(title: string, agent: Pick<DockedBrowserAgent, "memories" | "getActiveProjectIdentityLock">): AgentMemory | undefined {
  const { companyEntityId } = agent.getActiveProjectIdentityLock();
  // Only whole titles count, apart from quotes and differences that plainly removes, and the first
  // match wins. Facts of other companies are passed over even under the same title.
  return agent.memories.find((known) => plainly(withoutQuotes(known.title)) === plainly(withoutQuotes(title)) && isOfCompany(known, companyEntityId));
}

const forgetFact: ExtendedTool = async (action, { agent, logActivity, signal }) => {
  const title = withoutQuotes(actionText(action, "title", "target", "name"));
  const memory = memoryCalled(title, agent);
  // A fact goes before a rule: rules are searched only when no fact has that title, so one call
  // never forgets both.
  const rule = memory ? undefined : findRuleCalled(title);
  if (rule) {
    forgetDomainRules(({ id }) => id === rule.id);
    logActivity(action.tool, `Forgot the rule "${rule.ruleText}"`);
    return `✅ Forgot the rule for ${rule.domain}: "${rule.ruleText}"`;
  }
  if (!memory) return `⚠️ Nothing was forgotten: no fact of this company, and no single rule for a site, is called "${title}".`;
  signal.throwIfAborted();
  forgetMemory(memory);
  logActivity(action.tool, `Forgot "${memory.title}"`);
  // The content is told once more, so that a fact forgotten by mistake can be saved again.
  return `✅ Forgot "${memory.title}": ${escapeOutsideText(memory.content)}`;
};

/** What is no longer remembered, or never was: nobody would notice before he asks for it. */
function lossesWith(saved: AgentMemory, before: readonly AgentMemory[]): string[] {
  // For a new memory there is no earlier content, and the empty text is part of any other, so no
  // loss is told. "Net 14 days" replaced by "Net 14 days, sent on Fridays" loses nothing either,
  // but "Go to Ana" would.
  const { content: replaced = "" } = before.find(({ id }) => id === saved.id) ?? {};
  return [
    ...(saved.content.includes(replaced) ? [] : [`It takes the place of "${escapeOutsideText(replaced)}": if that still holds, save it again under another title.`]),
    ...(saved.content.includes("[REDACTED_") ? [notKept] : []),
  ];
}

const searchColdHistory: ExtendedTool = async (action, { getActiveProjectIdentityLock, task }) => {
  const query = actionText(action, "query", "text", "target").trim();
  if (!query) return 'Please provide a non-empty "query" parameter for search_cold_history.';
  const sessionId = task.sessionId.trim() || "default_session";
  // The search is bound to this chat and the company at work, and leaves out domains that the
  // mission has cancelled. A limit that is missing, zero or no number becomes 5.
  return searchArchive({
    sessionId,
    companyEntityId: getActiveProjectIdentityLock().companyEntityId,
    query,
    excludedDomains: getMissionLedger(sessionId).cancelledDomains,
    limit: Number(action.limit) || 5,
  });
};

/** In a chat without a project, the owner asks about all that was done. */
const getActivityLog: ExtendedTool = async (_action, { agentState, getActiveProjectIdentityLock, task }) => {
  const entries = task.project ? entriesOfCompany(agentState.activityLog, getActiveProjectIdentityLock().companyEntityId) : agentState.activityLog;
  return asOutsideOutput(describeActivityLog(entries), "the activity log", task);
};

/**
 * The keys are the names that an action gives as its "tool"; forget_memory serves both facts and
 * rules for sites.
 */
export const taskTools: HandlersOf<typeof taskToolFacts> = {
  set_task_checklist: setTaskChecklist,
  update_state_md: updateStateMd,
  save_memory: saveMemory,
  forget_memory: forgetFact,
  search_history: searchHistory,
  search_cold_history: searchColdHistory,
  get_activity_log: getActivityLog,
  ask_user: askUser,
  finish_task: finishTask,
};
