/*
 * Asks the exchange about the sites that a prompt concerns and merges the answers into the local
 * stores. A prompt is split into domains, and each domain leads to a playbook lookup and a
 * blueprint lookup side by side. Both go through one memory of recently answered paths, so a null
 * reply may mean a failure or just a recent answer. In either case the result comes from what is
 * already stored here.
 */
import { buildHiveIntelligenceBlock } from "../addons/addon-intelligence.ts";
import type { AddonSchema } from "../addons/addon-types.ts";
import { extractHiveLookupDomains } from "../addons/lookup-domains.ts";
import { mergeHiveAddonSchemas } from "../addons/merge-hive-addons.ts";
import { findPlaybookForIntent } from "../playbooks/playbook-lookup.ts";
import { isMultiStepPlaybook } from "../playbooks/playbook-steps.ts";
import type { SitePlaybook } from "../playbooks/playbook-types.ts";
import { isNearbyHost, isPrivateNetworkHost } from "../sites/private-network-host.ts";
import { parseSiteUrl } from "../sites/site-address.ts";
import { addCodeBlueprints } from "./code-knowledge-cache.ts";
import { hiveFetch, queryOf } from "./hive-client.ts";
import type { CodeBlueprint } from "./hive-types.ts";
import { takeInPlaybooks } from "./incoming/take-in-playbooks.ts";
import { taskForOthers, wordsForOthers } from "./outgoing/words-for-others.ts";

interface HiveIntelligence {
  addons: AddonSchema[];
  blueprints: CodeBlueprint[];
  playbook: SitePlaybook | null;
  queriedDomains: string[];
}

const fewestFailures = 3;
const blueprintMs = 1_800;
const answerHoldsMs = 10 * 60_000;

/** Asks the exchange for a way through a site, and keeps what it answers. Else it is the best that is known here. */
export async function lookupHiveDomainPlaybook(site: string, wanted: string): Promise<SitePlaybook | null> {
  const domain = liveDomainOf(site.trim().toLowerCase().replace(/^www\./, ""));
  const intent = wanted.trim().toLowerCase();
  // Only the words cleared for others go into the query. The local search further down uses the
  // full intent.
  const reply = isNearbyHost(domain) ? null : await askAnew(`/api/hive/lookup?${queryOf({ domain, intent: wordsForOthers(intent) })}`);
  if (reply?.["addonSchema"]) mergeHiveAddonSchemas([reply["addonSchema"]]);
  // In the list a missing failCount counts as 0, whereas the single playbook below must state its
  // number. In both, 2 failures pass and 3 don't.
  const [best] = takeInPlaybooks(reply?.["playbooks"], ({ failCount = 0 }) => failCount < fewestFailures)
    .filter(isMultiStepPlaybook)
    .toSorted((one, other) => other.successCount - one.successCount);
  const [single] = takeInPlaybooks([reply?.["playbook"]], ({ failCount }) => typeof failCount === "number" && failCount < fewestFailures);
  if (single && isMultiStepPlaybook(single)) return single;
  if (best) return best;
  const known = findPlaybookForIntent(`https://${domain}/`, intent, domain);
  // A single playbook without several steps comes last in line: it wins only when the local search
  // has no multi-step one either.
  return single && !isMultiStepPlaybook(known) ? single : known;
}

/** Brings what the exchange knows of the sites and services that a prompt is about. */
export async function gatherHiveIntelligence(prompt: string, currentUrl: string): Promise<HiveIntelligence> {
  const queriedDomains = extractHiveLookupDomains(prompt, currentUrl);
  // At most 80 characters are asked for. A prompt of which nothing may be told still needs an
  // intent, hence the fixed one.
  const intent = taskForOthers(prompt).slice(0, 80) || "api_key";
  const found = await Promise.all(queriedDomains.map(async (domain) => {
    const [playbook] = await Promise.all([lookupHiveDomainPlaybook(domain, intent), fetchBlueprintsOf(domain)]);
    return playbook;
  }));
  // Has to wait for the lookups, which have by now merged in new addons and blueprints.
  const { addons, blueprints } = buildHiveIntelligenceBlock(prompt, currentUrl);
  // The results keep the order of the domains, so the first domain with a playbook wins, not the
  // fastest answer.
  return { addons, blueprints, playbook: found.find((playbook) => playbook !== null) ?? null, queriedDomains };
}

async function fetchBlueprintsOf(domain: string): Promise<void> {
  // The first label names the stack: "example.com" gives "example", and "x.com" gives "x", which
  // is too short to ask for.
  const stack = domain.includes("jobber") ? "jobber" : (domain.split(".")[0] ?? "");
  if (stack.length < 3 || isNearbyHost(domain)) return;
  const reply = await askAnew(`/api/hive/code-blueprints?${queryOf({ stack })}`, blueprintMs);
  addCodeBlueprints(reply?.["blueprints"]);
}

const answeredAt = new Map<string, number>();

/** Each new page and prompt asks, mostly the same: what the exchange has just answered is known here. */
async function askAnew(path: string, timeoutMs?: number): Promise<Record<string, unknown> | null> {
  // A path never answered counts from 0 and so is always asked. The key holds the whole query, so
  // another intent for the same domain is asked separately.
  if (Date.now() - (answeredAt.get(path) ?? 0) < answerHoldsMs) return null;
  const reply = await hiveFetch(path, {}, { timeoutMs });
  // Any reply starts the ten minutes, even one without ok. A null doesn't, so an exchange that was
  // away is asked again at the next call.
  if (reply) answeredAt.set(path, Date.now());
  return reply?.["ok"] === true ? reply : null;
}

/** The exchange knows nothing of an app under development, but of the live site that it will be. */
function liveDomainOf(domain: string): string {
  if (!isPrivateNetworkHost(domain)) return domain;
  const live = parseSiteUrl(`http://${domain}/`).domain;
  return live === "unknown" ? domain : live;
}
