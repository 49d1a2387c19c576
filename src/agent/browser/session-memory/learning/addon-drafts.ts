import { firstCharacters } from "#common/text/first-characters.ts";
import { hideSpokenSecrets } from "#common/vault/hide-spoken-secrets.ts";
import { buildHiveIntelligenceBlock } from "#knowledge/addons/addon-intelligence.ts";
import { draftAddonCandidatePlaybook } from "#knowledge/hive/addon-candidate.ts";
import { lookupHiveDomainPlaybook } from "#knowledge/hive/hive-lookups.ts";
import { isAuthOrChallengeWall } from "#knowledge/sites/auth-wall.ts";
import { isSameSiteDomain } from "#knowledge/sites/same-site.ts";
import type { DockedBrowserAgent } from "../../core/contract.ts";
import { routeOf, type PageRoute } from "../../navigation-guards/page-route.ts";
import type { LearningMethods } from "../session-memory-contract.ts";

const shortestSnapshot = 40;

export function makeAddonDrafts(agent: DockedBrowserAgent): Pick<LearningMethods, "maybeDraftColdAddonCandidate"> {
  return {
    maybeDraftColdAddonCandidate(url, snapshotText, furtherText) {
      if (!/^https?:\/\//i.test(url) || snapshotText.length < shortestSnapshot || isAuthOrChallengeWall({ url })) return;
      const page = routeOf(url);
      if (!page?.host || agent.draftedAddonDomainsInSession.has(page.host)) return;
      draftFor(page, snapshotText, furtherText).catch(() => {});
    },
  };

  async function draftFor({ href, host, path }: PageRoute, snapshotText: string, furtherText: string): Promise<void> {
    // The prompt may name other services too.
    const addon = buildHiveIntelligenceBlock(agent.lastUserPromptText, href).addons.find(({ domain }) => isSameSiteDomain(domain, host));
    if (!addon) return;
    agent.draftedAddonDomainsInSession.add(host);
    const { addon_id: id, name, category, description } = addon;
    const intentSummary = firstCharacters(hideSpokenSecrets(agent.lastUserPromptText), 140) || description || name || "workflow";
    const known = await lookupHiveDomainPlaybook(host, firstCharacters(intentSummary, 80));
    if (known && known.stepsJson.length > 0) return;
    const drafted = await draftAddonCandidatePlaybook({
      domain: host, urlPathPattern: path, addonName: name || id, intentCategory: category || "addon_workflow",
      intentSummary, domSnapshotText: `${firstCharacters(snapshotText, 3200)}\n\n${firstCharacters(furtherText, 1200)}`,
    });
    if (drafted.ok) agent.pendingAddonCandidatesByDomain.set(host, drafted.candidate);
  }
}
