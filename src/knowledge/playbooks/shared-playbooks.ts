/*
 * Merges playbooks of other installations into the local store and keeps its size within a limit.
 * Each is normalized first, then refused unless it is a whole way that stays on its own site. The
 * rest go into a loaded copy, marked as borrowed, where nothing learned here holds their hash. The
 * weakest borrowed ones are then dropped until the copy fits, and it is saved once.
 */
import { webAddressesIn } from "#common/text/web-addresses.ts";
import { isPrivateNetworkHost } from "../sites/private-network-host.ts";
import { isSameSiteDomain } from "../sites/same-site.ts";
import { normalizeSitePlaybook } from "./playbook-normalizer.ts";
import { hasNames, isMultiStepPlaybook, isWholeWay } from "./playbook-steps.ts";
import { loadSitePlaybookStore, saveSitePlaybookStore, type SitePlaybookStore } from "./playbook-store.ts";
import type { PlaybookStep, SitePlaybook } from "./playbook-types.ts";

/** The page has room for 5 million characters in all, and settings must fit in beside them. */
const mostCharacters = 1_500_000;
/**
 * In characters of JSON. A longer one is refused, since a cut way would lead nowhere.
 */
const longestPlaybook = 12_000;

/**
 * Takes in what other installations have learned. What was learned here stays in its place while it works.
 * Gives the playbooks as they stand now, without those that were refused.
 */
export function addSharedPlaybooks(given: readonly Partial<SitePlaybook>[]): SitePlaybook[] {
  const store = loadSitePlaybookStore();
  const hashes: string[] = [];
  for (const shared of given) {
    const playbook = normalizeSitePlaybook({ ...shared, localOnly: false, status: "verified", source: "hive_vault" });
    if (!isAcceptable(playbook)) continue;
    hashes.push(playbook.playbookHash);
    const present = store.get(playbook.playbookHash);
    // After two failures a way learned here gives up its place, unless it is local only. A
    // borrowed one is replaced each time.
    const stays = present && !present.isBorrowed && (present.localOnly || present.failCount < 2);
    if (!stays) store.set(playbook.playbookHash, { ...playbook, isBorrowed: true });
  }
  makeRoom(store);
  saveSitePlaybookStore(store);
  // What `makeRoom` has dropped is undefined here.
  return hashes.map((hash) => store.get(hash)).filter((playbook) => playbook !== undefined);
}

function isAcceptable(playbook: SitePlaybook): boolean {
  const { domain, stepsJson } = playbook;
  return domain !== "unknown" && !isPrivateNetworkHost(domain) && stepsJson.length > 0 && isWholeWay(stepsJson)
    && JSON.stringify(playbook).length <= longestPlaybook
    && stepsJson.every((step) => /^\w{1,60}$/.test(step.action) && hasNames(step) && staysOnSite(step, domain));
}

/** The steps are told to the model as a way to go. */
function staysOnSite({ targetUrlPattern, ...step }: PlaybookStep, domain: string): boolean {
  const home = `https://${domain}/`;
  const addresses = [targetUrlPattern ?? home, ...Object.values(step).flatMap(webAddressesIn)];
  return addresses.every((address) => {
    // Resolved before it is checked: "//other.test" looks like a path but gives the host
    // other.test.
    const target = URL.canParse(address, home) ? new URL(address, home) : null;
    return target !== null && /^https?:$/.test(target.protocol) && isSameSiteDomain(target.hostname, domain);
  });
}

function makeRoom(store: SitePlaybookStore): void {
  // The 4 stands for two quotes, a colon and a comma around each entry in the JSON.
  const sizes = new Map([...store].map(([hash, playbook]) => [hash, JSON.stringify(playbook).length + hash.length + 4]));
  let excess = [...sizes.values()].reduce((sum, size) => sum + size, 0) - mostCharacters;
  if (excess <= 0) return;
  // Ways learned here are not candidates, even if the store stays too large without them.
  const weakestFirst = [...store.values()].filter(({ isBorrowed }) => isBorrowed).toSorted((one, other) => worthOf(one) - worthOf(other));
  for (const { playbookHash } of weakestFirst) {
    if (excess <= 0) return;
    store.delete(playbookHash);
    excess -= sizes.get(playbookHash) ?? 0;
  }
}

function worthOf(playbook: SitePlaybook): number {
  // Several steps outweigh any usual count: 1 success and 1 failure give 1,000,000, against 400
  // for a short way with 400 successes.
  return playbook.successCount - playbook.failCount + (isMultiStepPlaybook(playbook) ? 1e6 : 0);
}
