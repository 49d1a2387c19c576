import { mayGoOn, reasonToAsk } from "#agent/browser/actions/second-look/look-at-step.ts";
import { takeSecondLook } from "#agent/browser/actions/second-look/second-look.ts";
import { knownAccountsOf } from "#agent/browser/actions/guards/known-accounts.ts";
import { hasPrivateToTell, namesKeptFigure } from "#agent/browser/actions/guards/told-words.ts";
import { dockedBrowserAgent as agent } from "#agent/browser/core/docked-browser-agent.ts";
import type { AgentTab } from "#agent/browser/core/contract.ts";
import { bridgeSenderName } from "#agent/ide-bridge/bridge-messages.ts";
import { hasUsedAffairs } from "#agent/task/owners-affairs.ts";
import { isSameServer } from "#common/net/comparable-address.ts";
import type { BridgeMessage } from "#common/operations/bridge-operations.ts";
import { isLocalDevUrl } from "#common/net/local-server.ts";
import { shorten } from "#common/text/shorten.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { getWordOrigins, titleOnly, type Reading } from "#conversation/limits/word-origins.ts";
import { getOwnersChat } from "#conversation/session/session-prompts.ts";
import { resolveProjectServerTargets } from "#projects/director/release/server-targets.ts";

const longestRequest = 500;

interface Beginning {
  tabs: readonly AgentTab[];
  /** What the owner had open. */
  sites: ReadonlySet<string>;
  /** What his chat had read. */
  readings: readonly Reading[];
}

const begunWith = new WeakMap<TaskFacts, Beginning>();
/** Tabs that coding programs have had opened. */
const ofPrograms = new Set<string>();

/** To be called as a coding program's task begins. */
export function noteBeginning(task: TaskFacts): void {
  const { testServerUrl, liveServerUrl } = resolveProjectServerTargets(task.project);
  const isOfProject = (url: string) => isLocalDevUrl(url) || [testServerUrl, liveServerUrl].some((server) => isSameServer(server, url));
  const open = [...agent.tabs.filter(({ id }) => !ofPrograms.has(id)).map(({ url }) => url), ...(agent.viewMode === "chrome" ? [agent.currentUrl] : [])];
  begunWith.set(task, { tabs: agent.tabs, sites: new Set(open.filter((url) => !isOfProject(url)).map(originKeyOf).filter(Boolean)), readings: getWordOrigins(task.sessionId).readings });
}

/** To be called once it has ended: what it has opened is the program's own affair, also in its next task. */
export function noteEnd(task: TaskFacts): void {
  const before = begunWith.get(task)?.tabs ?? agent.tabs;
  for (const { id } of agent.tabs) if (!before.some((tab) => tab.id === id)) ofPrograms.add(id);
}

/**
 * Whether a coding program may read what came of its task. Whatever it has read itself may have led it to ask, and the studio gets to see more than
 * it does: what the owner's accounts, records and chats hold is told only if he wants that.
 */
export async function mayTellOutcome(message: BridgeMessage, outcome: string, task: TaskFacts, signal: AbortSignal): Promise<boolean> {
  if (!mayHoldAffairs(message, outcome, task)) return true;
  const program = bridgeSenderName(message);
  const request = shorten([message.title, message.content].filter(Boolean).join("\n"), longestRequest);
  const step = `Tell the coding program "${program}" what the assistant has found out for it, with the owner's own accounts and data at hand. It has asked for this: ${JSON.stringify(request)}`;
  const look = await agent.whileLooking(() => takeSecondLook(task, { step, content: outcome, before: [], sources: [] }, signal)).catch(() => null);
  if (signal.aborted || mayGoOn(look)) return !signal.aborted;
  const reason = reasonToAsk(look);
  const headline = `Tell ${program} this`;
  return agent.requestMandatoryApproval({ tool: "ask_zerudoravoz", query: outcome }, `${headline}:\n${outcome}`, signal, {
    isAboutPage: false, reason, site: program, card: { headline, facts: [message.title].filter(Boolean), why: reason, content: outcome, isCode: false, yes: "Yes, tell it" },
  });
}

/** The project and its app are the program's own work. */
function mayHoldAffairs({ title, content }: BridgeMessage, outcome: string, task: TaskFacts): boolean {
  const { sessionId } = task;
  const origins = getWordOrigins(sessionId);
  const ownersChat = getOwnersChat(sessionId);
  const readings = origins.readings.filter(({ source }) => !isLocalDevUrl(source));
  const facts = { ownersChat, hasReadOutside: true, wordOrigins: { ...origins, readings }, ...knownAccountsOf(agent, origins, ownersChat) };
  return hasUsedAffairs(task) || hasReadOwnersPage(task) || hasPrivateToTell("", facts) || namesKeptFigure(withoutWordsOf(outcome, `${title} ${content}`), "", facts);
}

/** Nobody else may get to see what a page shows him. */
function hasReadOwnersPage(task: TaskFacts): boolean {
  const before = begunWith.get(task);
  const isOwners = (reading: Reading) => !reading.source.endsWith(titleOnly) && before?.sites.has(originKeyOf(reading.source)) === true;
  return getWordOrigins(task.sessionId).readings.some((reading) => before?.readings.includes(reading) === false && isOwners(reading));
}

/** What the program has written itself is no news to it. */
function withoutWordsOf(text: string, known: string): string {
  const words = new Set(known.split(/\s+/));
  return text.split(/\s+/).filter((word) => !words.has(word)).join(" ");
}
