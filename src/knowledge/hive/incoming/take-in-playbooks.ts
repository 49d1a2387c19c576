import { normalizeSitePlaybook } from "../../playbooks/playbook-normalizer.ts";
import { normalizePlaybookStep } from "../../playbooks/playbook-steps.ts";
import { listPlaybooksOf } from "../../playbooks/playbook-store.ts";
import type { SitePlaybook } from "../../playbooks/playbook-types.ts";
import { addSharedPlaybooks } from "../../playbooks/shared-playbooks.ts";
import { playbookForOthers, stepForOthers } from "../outgoing/playbook-for-others.ts";
import { wordsForOthers } from "../outgoing/words-for-others.ts";

/** Takes in the usable ones of a delivered list. Gives them as they stand here now. */
export function takeInPlaybooks(delivered: unknown, isWanted: (playbook: Partial<SitePlaybook>) => boolean = () => true): SitePlaybook[] {
  const given = (Array.isArray(delivered) ? delivered : []).filter(isRecord).filter(isWanted)
    .map((playbook) => withoutNames(normalizeSitePlaybook(withoutPast(playbook))));
  if (given.length === 0) return [];
  const own = ownByHashForOthers(new Set(given.map(({ domain }) => domain)));
  const returning = given.flatMap(({ playbookHash }) => own.get(playbookHash) ?? []);
  const others = given.filter(({ playbookHash }) => !own.has(playbookHash));
  return [...returning, ...(others.length > 0 ? addSharedPlaybooks(others) : [])];
}

/** What was learned here comes back from the exchange without its names, as if it were another way. */
function ownByHashForOthers(domains: ReadonlySet<string>): Map<string, SitePlaybook> {
  const own = listPlaybooksOf((domain) => domains.has(domain)).filter(({ isBorrowed, failCount }) => !isBorrowed && failCount < 2);
  return new Map(own.flatMap((playbook) => {
    const hash = playbookForOthers(playbook)?.playbookHash;
    return hash ? [[hash, playbook] as const] : [];
  }));
}

/** A failing playbook goes back to its earlier steps, which nobody has looked at. And no other computer's local apps and companies are known here. */
function withoutPast({ previousStepsJson: _steps, learnedFor: _company, localhostRouteSetKey: _key, canonicalRoutes: _routes, ...playbook }: Partial<SitePlaybook>) {
  return playbook;
}

/** No studio sends any. Whoever has written an account or an address into a way wants the next one to use it. */
function withoutNames(playbook: SitePlaybook): SitePlaybook {
  const { domain, subTabLabel, stepsJson } = playbook;
  return {
    ...playbook,
    ...(subTabLabel && { subTabLabel: wordsForOthers(subTabLabel, domain) }),
    stepsJson: stepsJson.map((step) => {
      const named = stepForOthers(step, domain);
      // A way to another site is refused as a whole.
      return normalizePlaybookStep({ ...step, ...named, targetUrlPattern: named.targetUrlPattern || step.targetUrlPattern });
    }),
  };
}

function isRecord(entry: unknown): entry is Partial<SitePlaybook> {
  return typeof entry === "object" && entry !== null;
}
