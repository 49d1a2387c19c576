/*
 * Gathers what holds at the moment of a model request into one text: time, projects, plan, learned
 * ways, tools, memory and the page in front. It first works out the goal, the owner's wish and the
 * sites meant, then builds the blocks that others depend on or that carry words from outside, and
 * last runs a list of small functions whose order is the order of the text. The caller passes just
 * the messages; the rest is read from shared stores, so the active chat, its pinned prompt and its
 * ledger must be up to date before the call. Building is no pure read: it also notes outside words
 * under the session and keeps the plan in the request.
 */
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { pageNotes } from "#agent/browser/snapshot/page-notes.ts";
import { holdsReading } from "#agent/browser/snapshot/reading-marks.ts";
import { isAutonomousDirectorModeActive } from "#agent/director/director-mode.ts";
import { projectAtWork } from "#agent/task/take-task-facts.ts";
import { hasPlan } from "#bots/manager/active-task.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { gameBlock, isStudiosGame } from "#bots/game/game-block.ts";
import { botMemoryBlock } from "#bots/manager/bot-memory-block.ts";
import { botOfChat } from "#bots/manager/bot-of-chat.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { othersWordsIn } from "#bots/manager/others-words.ts";
import { tokenizePromptIntent } from "#common/prompts/task-words.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { mentionsPlanWork } from "#conversation/intent/plan-requests.ts";
import { getSessionIntentClassification } from "#conversation/intent/session-intent.ts";
import { withoutScopes } from "#conversation/ledger/domain-scope.ts";
import { buildPinnedLedgerBlock } from "#conversation/ledger/ledger-prompt.ts";
import { getMissionLedger } from "#conversation/ledger/mission-ledger.ts";
import { escapeOutsideText, noteOutsideWords } from "#conversation/limits/untrusted-data.ts";
import { strangersRecipe } from "#conversation/limits/word-origins.ts";
import { chatStore, stoppedReply } from "#conversation/session/chat-store.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { saidIn } from "#conversation/session/owners-words.ts";
import { getOwnersWords, getPinnedPrompt, isPinnedAnswer } from "#conversation/session/session-prompts.ts";
import { connectedAppsFor } from "#connectors/agent/connected-apps-for.ts";
import { buildHiveIntelligenceBlock } from "#knowledge/addons/addon-intelligence.ts";
import { getLessonHintPromptBlock } from "#knowledge/lessons/lesson-hints.ts";
import { formatLearnedRoutesBlock, rankLearnedPlaybooksForPrompt, stepsInWords, withoutToldRoutes } from "#knowledge/playbooks/learned-routes.ts";
import { scorePlaybookIntentFit } from "#knowledge/playbooks/matching/playbook-fit.ts";
import { extractTargetDomains } from "#knowledge/playbooks/matching/target-domains.ts";
import { composeSkillStepsForPrompt } from "#knowledge/playbooks/parameterized-skills.ts";
import { findVerifiedHiveWorkflow } from "#knowledge/playbooks/playbook-lookup.ts";
import { isMultiStepPlaybook } from "#knowledge/playbooks/playbook-steps.ts";
import type { SitePlaybook } from "#knowledge/playbooks/playbook-types.ts";
import { isNewWithTask } from "#knowledge/playbooks/route-candidates.ts";
import { otherCompanyOf } from "#knowledge/playbooks/whose-way.ts";
import { isSameSiteDomain } from "#knowledge/sites/same-site.ts";
import { isSiteNamedIn } from "#knowledge/sites/site-name.ts";
import { buildDomainSkillPromptBlocks } from "#knowledge/skills/domain-rules.ts";
import { buildKeptFindingsBlock } from "#plans/council/kept-findings.ts";
import { buildOpenFindingsBlock } from "#plans/reviews/records/open-findings.ts";
import { companyOfProject } from "#plans/store/plan-company.ts";
import { buildActiveBlueprintPromptBlock, buildPlanTextBlock, findActivePlanForSession, keepPlanInRequest } from "#plans/store/plan-prompt.ts";
import { bridgePlan, queueOfBot } from "#projects/coder/bridge-plan-state.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { namesByOthers } from "#projects/hub/project-records.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { getRunningTurn } from "../turn-slot.ts";
import { blockOrNone } from "./block-or-none.ts";
import { isStepMessage } from "./compact-request-history.ts";
import { earlierPromptsBlock } from "./earlier-prompts.ts";
import { givenFilesBlock } from "./given-files.ts";
import { keptRecordsBlock } from "./kept-records.ts";
import { isToldToProgram, notesForTask } from "./notes-for-task.ts";
import { lastTurnIn, previousStepsBlock } from "./previous-steps.ts";
import { projectChangesBlock } from "./project-changes.ts";
import { projectFilesBlock } from "./project-files.ts";
import { buildRealWorldContext, otherProjectsLine, timeLine } from "./real-world.ts";
import { recalledMemoryBlock } from "./recalled-memory.ts";
import { buildToolInstructionBlocks, buildToolsOnDemand } from "./tool-instructions.ts";
import { buildPageToolGuide } from "./tool-guide.ts";
import { resolveTurnContext } from "./turn-context.ts";

const howToGo = "Go this way with what the task says now, and leave out what it doesn't ask for. One reply can hold several of its steps, by these names, up to the next page that you have to see.";

/** "tea-shop-website-2024" tells nobody to do anything, and such names stand in every chat. */
const wordsOfMereName = 5;

/** Everything that is true at this moment and that the next step may need. */
export function buildDynamicContext(messages: readonly ChatMessage[]): string {
  const conversation = messages.filter(({ role }) => role === "user" || role === "assistant");
  // One message with a step id makes the request a later step of a running task. The blocks
  // guarded by `!isContinuation` below are then left out.
  const isContinuation = messages.some(isStepMessage);
  const { resolvedTurnSessionId: sessionId, fullPinnedUserPrompt: goal } = resolveTurnContext(messages);
  const lastMessage = conversation.at(-1)?.content ?? "";
  const latest = firstCharacters(lastMessage, 800).toLowerCase();
  const recent = firstCharacters(conversation.slice(-3).map(({ content }) => content).join(" "), 1200).toLowerCase();
  const { cancelledDomains } = getMissionLedger(sessionId);
  /** "Forget Jobber": what is known of it would only lead there. */
  const withoutCalledOff = (text: string) => withoutScopes(text, cancelledDomains);
  // The cut to 900 characters applies to the fallback alone; a pinned goal goes in whole. Without
  // a goal the first message of the request stands in, as it is the likeliest to say what the chat
  // is about.
  const task = withoutCalledOff(goal || firstCharacters(conversation[0]?.content || latest || recent, 900));
  const { currentUrl } = dockedBrowserAgent.getState();
  // The page in front is passed along, so `sites` can hold a domain that the owner never named.
  // learnedWaysBlock therefore asks more of a way that matches by that page alone.
  const sites = extractTargetDomains(task, currentUrl);
  const prompt = getPinnedPrompt(sessionId) || goal;
  const bot = botOfChat(sessionId);
  const isTest = isAutonomousDirectorModeActive(dockedBrowserAgent);
  // A plan can stand in an action, where quotes are escaped.
  const sent = messages.map(({ content }) => content.replaceAll('\\"', '"'));
  // Built ahead of the list, because the ledger block is told what the plan already says, and that
  // block stands before the plan in the text.
  const plan = blockOrNone(() => planBlock(sessionId, prompt, sent));
  // What pages and the studio itself say names sites that he hasn't meant.
  const ownersLast = conversation.filter((message) => message.role === "user" && !isStepMessage(message)).slice(-2).map(saidIn);
  // The cut keeps the end, and the goal stands there, so a long goal pushes out the last prompts
  // and not the other way round. With a goal of 1000 characters, 199 of the prompts' remain beside
  // the space between.
  const wish = withoutCalledOff([...ownersLast, goal].join(" ").slice(-1200).toLowerCase());
  const project = projectAtWork();
  const skills = blockOrNone(() => buildDomainSkillPromptBlocks(currentUrl, wish, sites));
  const otherProject = blockOrNone(() =>
    projectHub.describeReferencedProject(goal || ownersLast.at(-1) || "", project?.id ?? null, chatStore.getState().sessions));
  // Without a goal, `task` would be the opening of the chat, which may be long past, so the
  // owner's last words decide which services are told of.
  const services = blockOrNone(() => buildHiveIntelligenceBlock(goal ? task : wish, currentUrl).compactPromptBlock);
  // Needs `skills` first, as routes told there are not told again. It notes its outside words
  // itself, since it alone knows whether a way was borrowed; that is why `ways` is missing from
  // the notes below.
  const ways = blockOrNone(() => learnedWaysBlock({ goal: task, currentUrl, sites, skills, isContinuation, sessionId }));
  const lessons = blockOrNone(() => getLessonHintPromptBlock({ domain: sites[0] ?? "", query: task }).promptBlock);
  // The comparison is strict: a name of five words is passed over, one of six is noted.
  const names = namesByOthers(projectHub.getState().projects).filter((name) => wordsIn(name).length > wordsOfMereName);
  if (names.length > 0) noteOutsideWords(sessionId, "the names of projects", names.join("\n"));
  if (otherProject) noteOutsideWords(sessionId, "another project of the owner's", otherProject);
  if (skills) noteOutsideWords(sessionId, "what the studio has learned", skills);
  // These two get the strangers' label, while `skills` above counts as learned by the studio.
  // Empty blocks are not noted, so a chat isn't marked for something it was never given.
  for (const shared of [services, lessons]) if (shared) noteOutsideWords(sessionId, strangersRecipe, shared);
  const othersWords = bot && othersWordsIn(bot, wish);
  if (othersWords) noteOutsideWords(sessionId, `the bot "${bot.name}"`, othersWords);
  // Where this is false, what is remembered from elsewhere stays out: other projects, the active
  // task, given files, recalled memory, earlier prompts, the bot's memory, put-off tasks and kept
  // records.
  const mayRecall = !isToldToProgram();
  // Becomes a text for bots of the gaming category alone; otherwise it is false or undefined,
  // which the checks below and the final filter both take for nothing.
  const game = bot?.category === "gaming" && gameBlock(botManager.getState());
  if (game && !isStudiosGame(botManager.getState())) noteOutsideWords(sessionId, "what the studio knows of a game", game);

  // Functions and not finished texts, so that each one runs inside its own blockOrNone, guards
  // included, and an error in one leaves the others standing. A guard that fails yields `false` or
  // `undefined`, and the filter drops that like an empty string, so no blank gaps arise between
  // blocks.
  return [
    () => buildRealWorldContext({ isToldOfTabs: true, mayBeginPlan: mentionsPlanWork(prompt) }),
    () => mayRecall && otherProjectsLine(),
    () => !isContinuation && projectFilesBlock(sessionId),
    () => !isContinuation && projectChangesBlock(sessionId),
    () => taskIntentBlock(sessionId, ownersLast.at(-1)),
    () => mayRecall && otherProject,
    () => buildPinnedLedgerBlock(sessionId, {
      currentUrl, userHint: latest || recent, newestWords: ownersLast.at(-1), toldOfPlan: plan && [plan, ...sent].join("\n"),
    }),
    () => mayRecall && botManager.concernsActiveTask(prompt) && saysMoreThanPrompt(botManager.getActiveTaskArtifact()) && botManager.formatActiveTaskMarkdown(),
    previousStepsBlock,
    () => mayRecall && givenFilesBlock(),
    () => mayRecall && recalledMemoryBlock(sessionId, isContinuation),
    () => mayRecall && !isContinuation && earlierPromptsBlock(sessionId, messages, cancelledDomains),
    () => plan,
    ...[skills, services, ways, lessons].map((block) => () => block),
    () => !isContinuation && buildToolInstructionBlocks(goal || latest || task, isTest),
    () => buildToolsOnDemand(goal || latest || task),
    () => mayRecall && bot && botMemoryBlock(bot, wish),
    () => mayRecall && bot && putOffBlock(bot, project?.id),
    () => mayRecall && !isContinuation && keptRecordsBlock(sessionId),
    () => game && escapeOutsideText(game),
    () => buildPageToolGuide(sent),
    () => sent.some(holdsReading) && pageNotes(dockedBrowserAgent),
    () => dockedBrowserAgent.getDynamicBrowserStateContext({
      isContinuationStep: isContinuation, directorQaEnabled: isTest, notes: notesForTask(dockedBrowserAgent),
    }),
    () => connectedAppsFor(goal ? task : wish, currentUrl, isContinuation),
    () => !isContinuation && botVoiceEngine.getDynamicVoiceModePromptInjection(getOwnersWords(sessionId)),
    timeLine,
  ]
    .map(blockOrNone)
    .filter(Boolean)
    .join("\n\n")
    .trim();
}

/** Steps that somebody planned, what the owner has added, what the task waits for. */
function saysMoreThanPrompt(task: ReturnType<typeof botManager.getActiveTaskArtifact>): boolean {
  // A running task without steps or additions would merely repeat the prompt, and is left out.
  return task !== null && (hasPlan(task) || task.refinements.length > 0 || task.status === "paused_for_user");
}

function putOffBlock(bot: BotRecord, projectId: string | undefined): string {
  // Asked for this bot and for the project at work, whose id is undefined when the task has none.
  // Without tasks the heading is left out as well.
  const tasks = queueOfBot(bridgePlan.getState(), bot, projectId).map(({ title }) => `- ${title}`);
  return tasks.length > 0 ? `[📥 PUT OFF BY THE OWNER: begin one only once he asks for it. He strikes it off "For later" in your window himself]:\n${tasks.join("\n")}` : "";
}

function taskIntentBlock(sessionId: string, newestWords = ""): string {
  const intent = getSessionIntentClassification(sessionId);
  // Whether a chat needs the browser is for the model to see: "What's the weather?" counts as one. And a mere
  // guess must not keep it from what was asked for: "Rename the project" passes for a look-up.
  if (!intent || intent.kind === "casual_chat" || intent.source === "offline_fallback") return "";
  // What is collected may have to be sent somewhere, and "Make a plan for our UI, then build it" passes for an X-Ray. "Yes, please"
  // after "Who owes me money?" wants the reminder that was offered.
  const isLookOnly = intent.isReadOnly && intent.kind === "web_read_only_lookup" && !isPinnedAnswer(sessionId);
  const limit = isLookOnly ? " | READ-ONLY: look, but change nothing" : "";
  // The goal is added just where the newest words don't contain it, whatever the case of the
  // letters. After "yes please" it is spelled out; after the question itself it is not. An empty
  // goal is contained in any text and so adds nothing.
  const goal = newestWords.toLowerCase().includes(intent.normalizedGoal.toLowerCase()) ? "" : ` | Goal: ${intent.normalizedGoal}`;
  return `[🎯 TASK INTENT: ${intent.kind}${limit}${goal}]`;
}

/**
 * Has three outcomes: the plan block with the plan's text and the findings, the plan block alone,
 * or nothing. The long form needs findings, a prompt about plans or an interrupted plan.
 */
function planBlock(sessionId: string, prompt: string, sent: readonly string[]): string {
  const company = companyOfProject(projectAtWork());
  // Runs for each request, also for one where the block turns out empty.
  keepPlanInRequest(sessionId, company);
  // Kept findings go first; open ones are looked up just where there are none. Either kind is
  // enough to bring in the long form below.
  const findings = buildKeptFindingsBlock(sessionId, prompt) || buildOpenFindingsBlock(sessionId, prompt);
  if (!findings && !mentionsPlanWork(prompt) && !wasPlanInterrupted(sessionId, company)) {
    // "The deposit is paid" names no plan, but a step of the one that was made here.
    const isOfChat = findActivePlanForSession(sessionId, company)?.sessionId === sessionId;
    // The active plan found for a chat can belong to another session, hence the comparison of ids
    // above. Such a plan stays untold until the prompt speaks of plans or one of the other reasons
    // holds.
    return isOfChat ? buildActiveBlueprintPromptBlock(sessionId, company, sent) : "";
  }
  const text = buildPlanTextBlock(sessionId, company, sent);
  // The text is made first and handed over with the messages, so that the plan block can take into
  // account what the model reads there anyway, although it stands before the text.
  return [buildActiveBlueprintPromptBlock(sessionId, company, [text, ...sent]), text, findings].filter(Boolean).join("\n");
}

/** "No admin page, please" in the midst of the work is about the plan, and doesn't name it. */
function wasPlanInterrupted(sessionId: string, company: string): boolean {
  const reply = lastTurnIn(getRunningTurn()?.history);
  // A stop shows either in the flag or in the fixed text of a stopped reply, so both are checked.
  // Without a running turn or an earlier reply the answer is no, and a plan that isn't in progress
  // doesn't count as interrupted.
  return (reply?.isStopped || reply?.content === stoppedReply) && findActivePlanForSession(sessionId, company)?.status === "in_progress";
}

interface WaysQuery {
  /**
   * Already without the services that the owner has called off, so that no way is looked up for
   * them.
   */
  goal: string;
  currentUrl: string;
  sites: readonly string[];
  /** What the model reads before it. */
  skills: string;
  isContinuation: boolean;
  sessionId: string;
}

/** What was learned on the site and may help: the whole way to the goal, or else pieces of it, and where else one can go. */
function learnedWaysBlock({ goal, currentUrl, sites, skills, isContinuation, sessionId }: WaysQuery): string {
  const workflow = findVerifiedHiveWorkflow(goal, currentUrl);
  // Pieces are put together just where no whole way was found; the model gets one or the other.
  const pieces = workflow ? null : composeSkillStepsForPrompt(currentUrl, goal);
  const way = [
    workflow && workflowLine(workflow),
    pieces && `[🧭 LEARNED STEPS FOR PAGES OF THIS KIND]: ${stepsInWords(pieces.composedSteps)}`,
  ].filter(Boolean).join("\n");
  // What the task at work has just shown is no news to it, and single pages are none to who knows the whole way.
  const isOn = (domain: string, some: readonly string[]) => some.some((site) => isSameSiteDomain(site, domain));
  // Unlike `sites`, this leaves out the page in front. A named site is enough for a way to count.
  // With shop.test merely open, a way of several steps must also fit the task: one for looking at
  // invoices is offered for "Sort the invoices", but not for "Plan my move to Lyon".
  const named = extractTargetDomains(goal);
  const tokens = tokenizePromptIntent(goal);
  // The page in front may have nothing to do with the task.
  const isMeant = (playbook: SitePlaybook) => isSiteNamedIn(goal, playbook.domain) || isOn(playbook.domain, named)
    || (isOn(playbook.domain, sites) && (!isMultiStepPlaybook(playbook) || scorePlaybookIntentFit(playbook, tokens).compatible));
  const known = rankLearnedPlaybooksForPrompt({ userPrompt: goal, currentUrl })
    .filter((playbook) => isMeant(playbook) && !(isContinuation && isNewWithTask(playbook.playbookHash)) && (!workflow || isMultiStepPlaybook(playbook)));
  // Also with those of its steps that are done or still to come, the way tells what others would.
  const others = withoutToldRoutes(workflow ? [workflow, ...known] : known, `${skills}\n${way}`)
    .filter(({ playbookHash }) => playbookHash !== workflow?.playbookHash);
  const block = [way, formatLearnedRoutesBlock(others, currentUrl)].filter(Boolean).join("\n");
  // The block is noted as one text under one source, so a single borrowed way among the studio's
  // own puts the whole of it under the strangers' label. `workflow` can be missing, hence the
  // optional access.
  const isBorrowed = [workflow, ...others].some((playbook) => playbook?.isBorrowed);
  if (block) noteOutsideWords(sessionId, isBorrowed ? strangersRecipe : "what the studio has learned", block);
  return block;
}

function workflowLine(workflow: SitePlaybook): string {
  const { playbookHash, domain, workflowKind, playbookVersion, successCount, stepsJson } = workflow;
  const { learnedWay } = dockedBrowserAgent.taskMemory;
  // Progress counts just where the task is following this very playbook; with another one, or
  // none, the way is told from its first step.
  const done = learnedWay?.playbookHash === playbookHash ? learnedWay.next : 0;
  // Of a way with three steps, nothing is left to tell once `next` is 3. The caller still drops
  // this playbook from the other routes by its hash, so a finished way doesn't come back there.
  if (done === stepsJson.length) return "";
  const other = otherCompanyOf(workflow);
  // A way learned for Tea Shop may hold /tea/ addresses. When the task is for Oak, the steps are
  // still of use, but taken literally they would lead into the wrong account.
  const whose = other && ` It was learned for ${other}: in place of that company's own addresses and names, take those of the one that this task is for.`;
  const facts = `${workflowKind || "workflow"} • v${playbookVersion || 1} • ${successCount}x`;
  return `[🧭 VERIFIED TAVRENT HIVE WORKFLOW FOR ${domain.toUpperCase()} (${facts})]: ${stepsInWords(stepsJson, done)}\n${howToGo}${whose}`;
}
