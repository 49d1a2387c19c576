import { namesSite, originKeyOf } from "#conversation/limits/lease-origins.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { chatFact } from "#conversation/session/chat-fact.ts";
import { withoutPassages } from "#conversation/session/others-words.ts";
import type { ToolStep } from "../tool-step.ts";
import type { StepFacts } from "./step-guards.ts";
import { namesAnySite } from "./told-words.ts";
import { wantedAddress } from "./wanted-address.ts";

export interface SeenSites {
  /** Where somebody has looked in this turn at what the agent chooses there, since it has read the owner's own affairs. */
  seenSites: ReadonlySet<string>;
  /** Where the owner wants something done, as this chat has shown. */
  wantedSites: ReadonlySet<string>;
}

const seenBy = new WeakMap<TaskFacts, ReadonlySet<string>>();
const wantedIn = chatFact<ReadonlySet<string>>(new Set());

/** By task, the site that was in front as he wrote, where he speaks of no other: "Refund Ana's order". */
const meantBy = new WeakMap<TaskFacts, string>();

/** `currentUrl` is the page in front. */
export function seenSitesOf(task: TaskFacts, currentUrl: string): SeenSites {
  const meant = meantBy.get(task) ?? (task.ownersWords && !namesAnySite(task.ownersWords) ? originKeyOf(currentUrl) : "");
  meantBy.set(task, meant);
  return { seenSites: seenBy.get(task) ?? new Set(), wantedSites: new Set([...wantedIn.get(task.sessionId), ...(meant ? [meant] : [])]) };
}

export function noteSeenSite(task: TaskFacts, address: string): void {
  seenBy.set(task, new Set([...(seenBy.get(task) ?? []), originKeyOf(address)]));
}

/** To be called with a step that a look has found to be asked for, that the owner has allowed, or to which nobody else can have led. */
export function noteWantedSite({ action, task }: Pick<ToolStep, "action" | "task">, { currentUrl }: Pick<StepFacts, "currentUrl">): void {
  const site = originKeyOf(wantedAddress(action) || currentUrl);
  if (site) wantedIn.update(task.sessionId, (sites) => (sites.has(site) ? sites : new Set([...sites, site])));
}

type WantedFacts = Pick<StepFacts, "hasReadOutside" | "knownAt" | "wantedSites" | "ownersChat" | "othersWords">;

/**
 * Whether what looks have found of a site's addresses holds in this chat. Where the owner is known, a letter that is opened counts as read, and its
 * sender may hear of it: so his words must have led there.
 */
export function isWantedSite(address: string, { hasReadOutside, knownAt, wantedSites, ownersChat, othersWords = [] }: WantedFacts): boolean {
  const site = originKeyOf(address);
  return !hasReadOutside || knownAt?.has(site) !== true || wantedSites?.has(site) === true || namesSite(withoutPassages(ownersChat, othersWords), address);
}
