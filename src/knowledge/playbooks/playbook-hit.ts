/*
 * Decides whether a prompt can be served by going a learned way again. Known playbooks pass
 * through a row of filters: site, failures, localhost routes, intent, and number of steps. The
 * first filter that leaves nothing ends the search and gives its reason, so their order determines
 * what the caller is told. What remains is ranked by score, and a single playbook is returned.
 */
import { withoutNegatedClauses } from "#common/prompts/prompt-cues.ts";
import { tokenizePromptIntent } from "#common/prompts/task-words.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { detectLocalhostTask } from "../sites/localhost-task.ts";
import { isPrivateNetworkHost } from "../sites/private-network-host.ts";
import { isSameSiteDomain } from "../sites/same-site.ts";
import { playbookMatchesLocalhostTask, scorePlaybookIntentFit } from "./matching/playbook-fit.ts";
import { doesTaskOf } from "./matching/same-task.ts";
import { extractTargetDomains } from "./matching/target-domains.ts";
import { isMultiStepPlaybook } from "./playbook-steps.ts";
import { listPlaybooksOf } from "./playbook-store.ts";
import type { SitePlaybook } from "./playbook-types.ts";

/**
 * A hit and a matched playbook go together: one is true exactly when the other isn't null.
 */
export interface PlaybookHitDecision {
  isHit: boolean;
  reason:
    | "no_matching_domain_playbook"
    | "low_confidence_or_failing"
    | "localhost_route_set_mismatch"
    | "intent_mismatch"
    | "one_step_stub_only"
    | "verified_multistep_hit";
  matchedPlaybook: SitePlaybook | null;
  /** Would fit, but are no whole ways. */
  candidateStubsFound: number;
  targetDomains: string[];
  /** Only for a task on an app under development. */
  localhostRouteSetKey?: string;
}

interface PlaybookQuery {
  userPrompt: string;
  currentUrl?: string;
  canonicalDomainOverride?: string;
}

const writeIntentWords = phrasePattern(
  "create", "add", "edit", "update", "save", "restrict", "enable", "disable", "delete", "remove", "paste", "inject", "configure", "set up",
  "rotate", "generate", "change", "modify", "apply", "fix", "switch",
);

/** Whether a learned way may be gone again for a prompt, and which one. */
export function decidePlaybookHit({ userPrompt, currentUrl = "", canonicalDomainOverride }: PlaybookQuery): PlaybookHitDecision {
  // Without a site in the prompt or the override, the open page is the target.
  const targetDomains = extractTargetDomains(userPrompt, currentUrl, canonicalDomainOverride);
  const task = detectLocalhostTask({ userPrompt, currentUrl });
  const decide = (reason: PlaybookHitDecision["reason"], candidateStubsFound = 0, matchedPlaybook: SitePlaybook | null = null) => ({
    isHit: matchedPlaybook !== null, reason, matchedPlaybook, candidateStubsFound, targetDomains,
    ...(task.isLocalhostTask && { localhostRouteSetKey: task.routeSetKey }),
  });
  const isOnTarget = (domain: string) => targetDomains.some((target) => isSameSiteDomain(domain, target));
  const isLocal = ({ domain, localOnly, localhostRouteSetKey }: SitePlaybook) =>
    localOnly || Boolean(localhostRouteSetKey) || isPrivateNetworkHost(domain);

  // For a localhost task all domains are listed, then narrowed to target sites and playbooks of
  // local apps. Whether those belong to this very app is settled by their routes further down.
  const known = listPlaybooksOf((domain) => task.isLocalhostTask || isOnTarget(domain)).filter((playbook) =>
    playbook.status !== "invalid" && playbook.status !== "candidate" && (isOnTarget(playbook.domain) || isLocal(playbook)));
  if (known.length === 0) return decide("no_matching_domain_playbook");
  // One failure is forgiven; from the second on, a playbook is left out.
  const working = known.filter(({ failCount }) => failCount < 2);
  if (working.length === 0) return decide("low_confidence_or_failing");
  const local = working.filter((playbook) => playbookMatchesLocalhostTask(playbook, task));
  if (local.length === 0) return decide("localhost_route_set_mismatch");

  const isChange = asksForChange(userPrompt);
  const tokens = tokenizePromptIntent(userPrompt);
  const isOfTask = doesTaskOf(userPrompt);
  // A prompt that says nothing but "open the page" would fit everything.
  const saysWhat = tokens.featureTokens.length + tokens.actionTokens.length > 0;
  // A playbook whose words don't match still stays if it does the very task, but with score 0 it
  // ranks behind those that have points. Read-only ways are dropped when the prompt asks for a
  // change.
  const fitting = local
    .filter((playbook) => saysWhat && !(isChange && isReadOnly(playbook)))
    .map((playbook) => ({ playbook, ...scorePlaybookIntentFit(playbook, tokens) }))
    .filter(({ playbook, compatible }) => compatible || isOfTask(playbook))
    .toSorted((one, other) => other.score - one.score)
    .map(({ playbook }) => playbook);
  if (fitting.length === 0) return decide("intent_mismatch");
  const hits = fitting.filter(isMultiStepPlaybook);
  const stubs = fitting.length - hits.length;
  if (hits.length === 0) return decide("one_step_stub_only", stubs);
  // What leads over several sites is only half known while one of them isn't.
  const isEachKnown = targetDomains.every((target) => hits.some(({ domain }) => isSameSiteDomain(domain, target)));
  // With two sites named and hits for only one of them, this is no hit.
  if (targetDomains.length > 1 && !isEachKnown) return decide("no_matching_domain_playbook", stubs);
  // Doing the very task outweighs the score: of two hits with 142 and 80, the second is taken if
  // only it does the task. Otherwise the highest score wins.
  return decide("verified_multistep_hit", stubs, hits.find(isOfTask) ?? hits[0]);
}

export function asksForChange(prompt: string): boolean {
  // Negated clauses go first, so that "don't delete anything" doesn't count as a wish to delete.
  return writeIntentWords.test(withoutNegatedClauses(prompt));
}

function isReadOnly({ workflowKind, intentCategory }: SitePlaybook): boolean {
  return workflowKind === "read_only" || /^readonly_/i.test(intentCategory);
}
