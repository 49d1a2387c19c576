import { extractRegistrableDomain } from "#common/net/registrable-domain.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { webAddressesIn } from "#common/text/web-addresses.ts";
import { deriveScopeLockFromPrompt } from "#conversation/limits/derive-scope-lock.ts";
import { bareDomainsIn } from "#conversation/limits/lease-origins.ts";
import { getActiveScopeLock, setActiveScopeLock, type ScopeLock } from "#conversation/limits/url-scope-lock.ts";
import type { WritableAgent } from "../core/contract.ts";
import { withoutClosingMarks, writtenAddressesIn } from "../navigation-guards/written-addresses.ts";
import type { RequestMemoryMethods, SessionMemoryFields } from "./session-memory-contract.ts";

const continuation = /^(?:(?:continue|keep\s+going|go\s+on|next|resume|proceed|go\s+ahead)[!.]*$|\[AUTOPILOT BATCH CONTINUATION\])/i;
const otherService = phrasePattern(
  "quickbook[se]", "intuit", "qbo", "jobber", "lindbrook", "gmail", "google workspace", "stripe", "telnyx", "github",
  "gitlab", "supabase", "vercel", "cloudflare", "localhost",
);

/** The prompt asks for nothing new: it goes on with what was asked before. */
export function isContinuationPrompt(prompt: string): boolean {
  return continuation.test(prompt.trim());
}

export function makeRequestMemory(agent: WritableAgent<SessionMemoryFields>): RequestMemoryMethods {
  return {
    setSessionPinnedRequirements(requirements, prompt = "") {
      agent.activeSessionPinnedRequirements = [...requirements];
      const request = prompt.trim();
      if (!request || isContinuationPrompt(prompt)) return;
      agent.lastUserPromptText = request;
      agent.refreshScopeLockFromUserPrompt(request);
      // He may have put right what was wrong, or signed in where strangers are told that there is no such page.
      writtenAddressesIn(request).forEach(agent.forgetDeadRoute);
    },

    recordUserPromptUrls(prompt) {
      const request = prompt.trim();
      if (!request || isContinuationPrompt(prompt)) return;
      // Every step of a turn comes with the same words. The border that they draw follows the page that the owner
      // had before him, not the one that the agent has reached since.
      if (request !== agent.lastUserPromptText) {
        agent.lastUserPromptText = request;
        agent.refreshScopeLockFromUserPrompt(request);
      }
      writtenAddressesIn(prompt).forEach(agent.registerDiscoveredUrl);
      for (const [run] of prompt.matchAll(/(?<![:/])\/(?!\/)[\w.~:/?#[\]@!$&()*+,;=%-]{4,}/g)) {
        const path = withoutClosingMarks(run).replace(/(?<!\/)\/+$/, "");
        if (path.startsWith("/")) agent.discoveredPageHrefs.add(path).add(path.toLowerCase());
      }
    },

    refreshScopeLockFromUserPrompt(prompt) {
      const request = prompt.trim();
      if (!request) return;
      const wanted = deriveScopeLockFromPrompt(request, agent.currentUrl);
      const lock = getActiveScopeLock();
      if (wanted) setActiveScopeLock(wanted);
      else if (lock?.enabled && (namesAnotherPlace(request) || isOutside(agent.currentUrl, lock))) setActiveScopeLock(null);
    },
  };
}

function namesAnotherPlace(request: string): boolean {
  return otherService.test(request) || webAddressesIn(request).length > 0 || bareDomainsIn(request).length > 0;
}

function isOutside(url: string, { allowedHosts }: ScopeLock): boolean {
  const domain = extractRegistrableDomain(url);
  return domain !== "" && !allowedHosts.some((host) => host.toLowerCase().endsWith(domain));
}
