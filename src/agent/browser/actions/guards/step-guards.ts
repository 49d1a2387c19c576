import { checkNavigationBlocklist } from "#common/guards/navigation-blocklist.ts";
import type { OwnersWishes } from "#common/guards/owner/read-wishes.ts";
import type { CardScopeLock } from "#conversation/limits/card-scope-lock.ts";
import type { ExecutionMode } from "#conversation/limits/execution-mode.ts";
import type { FullAutoLease } from "#conversation/limits/full-auto-lease.ts";
import type { OwnNames } from "#conversation/limits/own-names.ts";
import { checkScopeLockUrl } from "#conversation/limits/scope-lock-check.ts";
import type { ScopeLock } from "#conversation/limits/url-scope-lock.ts";
import type { WordOrigins } from "#conversation/limits/word-origins.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import type { AgentTab } from "../../core/contract.ts";
import { describeStep } from "../describe-step.ts";
import { checkLease, checkPressedButton, checkSafeMode, checkTypedText } from "./element-guards.ts";
import { checkLeak } from "./leak-guard.ts";
import { checkPlanMode } from "./plan-mode.ts";
import { checkActingAddress, checkDecisivePress, checkMutation } from "./press-guards.ts";
import { checkUnsaidFacts } from "./unsaid-facts.ts";
import { checkOutreach, checkRemovals } from "./program-guards.ts";
import type { PressedElement } from "../read-pressed.ts";
import { checkReach } from "./reach-guard.ts";
import { checkBotSandbox, checkFiles, checkMcpTool } from "./tool-guards.ts";
import { wantedAddress } from "./wanted-address.ts";

/** What holds at the moment of a step. None of it is the model's word. */
export interface StepFacts extends OwnersWishes {
  executionMode: ExecutionMode;
  scopeLock: ScopeLock | null;
  /** A file must lie within all of them. */
  cardLocks: readonly CardScopeLock[];
  safeMode: boolean;
  /** Null outside the full-auto gear. */
  lease: FullAutoLease | null;
  /** Whether the bot at work may use privileged tools. */
  bot: { allowed: boolean; botName: string; reason?: string };
  currentUrl: string;
  currentTitle: string;
  tab: AgentTab | undefined;
  /** What the step presses or fills in, as the page has it now. */
  element: PressedElement;
  /** What the owner himself has asked for; "" where somebody else began the turn. */
  ownersWords: string;
  /** The agent has read something from outside in this chat, and whether that was since the owner gave it this task. */
  hasReadOutside: boolean;
  hasReadSinceAsked: boolean;
  /** The same without the sites that know the owner. */
  hasMetStrangers: boolean;
  /** The task has taken up the project of its own accord, or with the owner's word: no page has led it there. */
  worksOnProject: boolean;
  /** A page that was read in this chat looked like an attempt to steer the agent. */
  hasSuspectInput: boolean;
  /** What the task is about, whoever has begun it; "" for none. */
  goal: string;
  /** What he wants at the moment, also where his latest words only say yes to it. */
  ownersTask: string;
  /** The agent has entered it to test the owner's own app on this computer, and has to remove it again. */
  isTestRecord?: boolean;
  /** Whatever the page sends because of this step waits until it is judged. */
  holdsSending: boolean;
  /** All that the owner has written in this chat, with what he has just said yes to. */
  ownersChat: string;
  /** Where the task's project lies, "" for none. */
  projectFolder: string;
  /** The plan that he has sent the agent to work on, as far as no page or reviewer can have led it. */
  approvedPlan: string;
  /** What the agent has made itself in this chat. */
  ownFiles: ReadonlySet<string>;
  /** What he has allowed in this chat, as questions name it in `settles`. */
  settled: ReadonlySet<string>;
  /** Where each word of the chat came from. */
  wordOrigins: WordOrigins;
  /** Whether a site knows him. */
  isOwnersSite(address: string): boolean;
  /** Names that stand in his own records. */
  ownNames: OwnNames;
  /** Addresses that were named, opened or read, each as `normalizeUrlForComparison` writes it. */
  knownAddresses: ReadonlySet<string>;
}

/** The text is what the model reads, the summary what the log keeps in its place. */
type Refusal = { kind: "refuse"; text: string; summary?: string };
type Detour = { kind: "navigate"; url: string };

/** What a single rule has against a step. */
export type Objection = Refusal | Detour | Question;

interface Question {
  kind: "ask";
  /** By words alone, the step may be another one than the owner wants: somebody who knows what he has written can tell. */
  isDoubt?: boolean;
  reason?: string;
  spoken?: string;
  /** What the owner's yes allows for the rest of the chat; without it, he is asked each time. */
  settles?: string;
  /** What follows from that yes, and is asked about elsewhere. */
  entails?: string;
}

/** The text of "ask" is what the owner reads, `spoken` what he hears. `isDoubt` where nothing but doubts speak against the step. */
export type StepVerdict = Refusal | Detour | { kind: "ask"; text: string; spoken: string; settles: readonly string[]; isDoubt: boolean } | { kind: "run" };

const checks = [
  checkPlanMode, checkBotSandbox, checkAddress, checkFiles, checkMcpTool, checkTypedText, checkPressedButton,
  checkReach, checkRemovals, checkOutreach, checkLeak, checkMutation, checkDecisivePress, checkActingAddress, checkUnsaidFacts, checkLease, checkSafeMode,
];

/** Every rule about whether a step may run, asked before anything of it happens. The owner is asked once for all of them. */
export function guardAgentStep(action: AgentAction, facts: StepFacts): StepVerdict {
  const objections = checks.map((check) => check(action, facts)).filter((objection) => objection !== null);
  const refusal = objections.find(({ kind }) => kind === "refuse");
  if (refusal?.kind === "refuse") return refusal;
  const questions = objections.filter((objection) => objection.kind === "ask" && !facts.settled.has(objection.settles ?? "")) as Question[];
  if (questions.length > 0) {
    const reasons = questions.map(({ reason }) => reason).filter(Boolean);
    const spoken = questions.map((question) => question.spoken).find(Boolean) ?? "";
    const settles = questions.flatMap(({ settles: named, entails }) => [named, entails]).filter((name) => name !== undefined);
    const isDoubt = !facts.hasSuspectInput && questions.every((question) => question.isDoubt);
    return { kind: "ask", text: [describeStep(action, facts), ...new Set(reasons)].join("\n\n"), spoken, settles, isDoubt };
  }
  return objections.find((objection) => objection.kind === "navigate") ?? { kind: "run" };
}

function checkAddress(action: AgentAction, { scopeLock }: StepFacts): Objection | null {
  const url = wantedAddress(action);
  if (!url) return null;
  const blocked = checkNavigationBlocklist(url);
  if (blocked) return { kind: "refuse", text: `🚫 ${blocked}` };
  const { allowed, unwrappedUrl, reason } = checkScopeLockUrl(url, scopeLock);
  if (!allowed) return { kind: "refuse", text: `🚫 ${reason}` };
  return unwrappedUrl === url ? null : { kind: "navigate", url: unwrappedUrl };
}
