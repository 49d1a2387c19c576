import { extractRegistrableDomain } from "#common/net/registrable-domain.ts";
import { mailAddress } from "#common/text/mail-address.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { bareDomainsIn, webAddressesIn } from "#common/text/web-addresses.ts";
import { impliesWebSearchIntent } from "#conversation/intent/request-cues.ts";
import { isAnswer, isContinueWord } from "#conversation/ledger/prompt-intents.ts";
import { deriveScopeLockFromPrompt, leadsFromMessages, messagesLabel } from "#conversation/limits/derive-scope-lock.ts";
import { withoutRuledOut } from "#conversation/limits/lease-origins.ts";
import { liftsBorder } from "#conversation/limits/owners-border.ts";
import { getActiveScopeLock, setActiveScopeLock, type ScopeLock } from "#conversation/limits/url-scope-lock.ts";
import { getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { knownServiceDomains } from "#settings/known-services.ts";
import type { WritableAgent } from "../core/contract.ts";
import { isUnder } from "../navigation-guards/page-route.ts";
import { withoutClosingMarks, writtenAddressesIn } from "../navigation-guards/written-addresses.ts";
import type { RequestMemoryMethods, SessionMemoryFields } from "./session-memory-contract.ts";

const continuation = /^\[AUTOPILOT BATCH CONTINUATION\]/i;
const otherService = phrasePattern(
  "quickbook[se]", "intuit", "qbo", "jobber", "lindbrook", "gmail", "google workspace", "stripe", "telnyx", "github",
  "gitlab", "supabase", "vercel", "cloudflare", "localhost",
);

/** "Find pictures of it" can be done where he is. */
const theWeb = phrasePattern("web", "internet", "online", "google", "duckduckgo");

/** The prompt asks for nothing new: it goes on with what was asked before. */
export function isContinuationPrompt(prompt: string): boolean {
  return isContinueWord(prompt) || continuation.test(prompt.trim());
}

export function makeRequestMemory(agent: WritableAgent<SessionMemoryFields>): RequestMemoryMethods {
  const borders = new Map<string, ScopeLock | null>();
  let chatAtWork: string | undefined;

  /** A border that was drawn in one chat holds nobody in another, and stands again when its own goes on. */
  function turnToChat(chat: string): void {
    if (chatAtWork !== undefined && chatAtWork !== chat) setActiveScopeLock(borders.get(chat) ?? null);
    chatAtWork = chat;
  }

  /** The task goes on, but the page was loaded anew since. Where on the site it began is no longer known. */
  function drawBorderOf(goal: string): void {
    const border = deriveScopeLockFromPrompt(goal, agent.currentUrl);
    const [site = ""] = border?.allowedHosts ?? [];
    setActiveScopeLock(border && border.label !== messagesLabel ? { ...border, label: `${site}/*`, allowedPathPrefixes: [] } : border);
    borders.set(getTurnSessionId(), getActiveScopeLock());
  }

  return {
    setSessionPinnedRequirements(requirements, prompt = "", goal = prompt) {
      turnToChat(getTurnSessionId());
      if (goal !== prompt && !getActiveScopeLock() && !borders.has(getTurnSessionId())) drawBorderOf(goal);
      agent.activeSessionPinnedRequirements = [...requirements];
      const request = requestOf(prompt, goal);
      if (!request || isContinuationPrompt(request)) return;
      agent.lastUserPromptText = request;
      if (isContinuationPrompt(prompt)) return;
      agent.refreshScopeLockFromUserPrompt(prompt);
      // He may have put right what was wrong, or signed in where strangers are told that there is no such page.
      writtenAddressesIn(prompt).forEach(agent.forgetDeadRoute);
    },

    recordUserPromptUrls(prompt, goal = prompt) {
      const request = requestOf(prompt, goal);
      if (!request || isContinuationPrompt(request)) return;
      // Every step of a turn comes with the same words. The border that they draw follows the page that the owner
      // had before him, not the one that the agent has reached since.
      if (request !== agent.lastUserPromptText) {
        agent.lastUserPromptText = request;
        if (!isContinuationPrompt(prompt)) agent.refreshScopeLockFromUserPrompt(prompt);
      }
      writtenAddressesIn(request).forEach(agent.registerDiscoveredUrl);
      for (const [run] of request.matchAll(/(?<![:/])\/(?!\/)[\w.~:/?#[\]@!$&()*+,;=%-]{4,}/g)) {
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
      else if (lock?.enabled && (namesAnotherPlace(request, lock) || liftsBorder(request) || isOutside(agent.currentUrl, lock))) setActiveScopeLock(null);
      // The owner hasn't drawn this border himself.
      else if (lock?.label === messagesLabel && leadsFromMessages(request)) setActiveScopeLock(null);
      borders.set(getTurnSessionId(), getActiveScopeLock());
    },
  };
}

/** "Yes please" still means the account and the pages that were named before; a longer answer adds to them, and counts first. */
function requestOf(prompt: string, goal: string): string {
  const [answer, asked] = [prompt.trim(), goal.trim()];
  const addsNothing = isContinuationPrompt(answer) || isAnswer(answer) || asked.includes(answer);
  return addsNothing ? asked : `${answer}\n${asked}`;
}

/** To whom something is to be sent is no place to go, and neither is what he rules out. */
function namesAnotherPlace(prompt: string, { allowedHosts }: ScopeLock): boolean {
  const request = withoutRuledOut(prompt.replace(mailAddress, " "));
  const isAllowed = (domain: string) => allowedHosts.some((host) => isUnder(host.toLowerCase(), domain));
  const searchesWeb = theWeb.test(request) && impliesWebSearchIntent({ userPrompt: request, assistantReplyText: "" });
  return otherService.test(request) || searchesWeb || webAddressesIn(request).length > 0 || bareDomainsIn(request).length > 0
    || knownServiceDomains(request).some((domain) => !isAllowed(domain));
}

function isOutside(url: string, { allowedHosts }: ScopeLock): boolean {
  const domain = extractRegistrableDomain(url);
  return domain !== "" && !allowedHosts.some((host) => host.toLowerCase().endsWith(domain));
}
