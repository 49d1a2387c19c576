import { isAgreement, isQuestion } from "#common/guards/owner/owners-speech.ts";
import { extractRegistrableDomain } from "#common/net/registrable-domain.ts";
import { knownServiceDomains } from "#common/services/named-services.ts";
import { mailAddress } from "#common/text/mail-address.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { bareDomainsIn, webAddressesIn } from "#common/text/web-addresses.ts";
import { impliesWebSearchIntent } from "#conversation/intent/request-cues.ts";
import { isInScope, withoutRuledOut } from "#conversation/ledger/domain-scope.ts";
import { sitesLeftAlone } from "#conversation/ledger/mission-ledger.ts";
import { liftCallOff } from "#conversation/ledger/mission-lifecycle.ts";
import { leavesTask } from "#conversation/ledger/leaves-task.ts";
import { isAnswer, isContinueWord, lastParagraphOf } from "#conversation/ledger/prompt-intents.ts";
import { deriveScopeLockFromPrompt, leadsFromMessages, messagesLabel } from "#conversation/limits/derive-scope-lock.ts";
import { askToLeave, heldAtBorder, liftsBorder, sitesAskedFor } from "#conversation/limits/owners-border.ts";
import { checkScopeLockUrl } from "#conversation/limits/scope-lock-check.ts";
import { getActiveScopeLock, scopeLocks, setActiveScopeLock, type ScopeLock } from "#conversation/limits/url-scope-lock.ts";
import { messagesIn } from "#conversation/session/chat-store.ts";
import { getOwnersWords, getTurnSessionId } from "#conversation/session/session-prompts.ts";
import type { WritableAgent } from "../core/contract.ts";
import { isUnder } from "../navigation-guards/page-route.ts";
import { withoutClosingMarks, writtenAddressesIn } from "../navigation-guards/written-addresses.ts";
import type { RequestMemoryMethods, SessionMemoryFields } from "./session-memory-contract.ts";

const continuation = /^\[AUTOPILOT BATCH CONTINUATION\]/i;
/** "Find pictures of it" can be done where he is. */
const theWeb = phrasePattern("web", "internet", "online", "google", "duckduckgo");

/** The prompt asks for nothing new: it goes on with what was asked before. */
export function isContinuationPrompt(prompt: string): boolean {
  return isContinueWord(prompt) || continuation.test(prompt.trim());
}

export function makeRequestMemory(agent: WritableAgent<SessionMemoryFields>): RequestMemoryMethods {
  /** The task goes on, but the page was loaded anew since. Where on the site it began is no longer known. */
  function drawBorderOf(goal: string): void {
    const border = deriveScopeLockFromPrompt(goal, agent.currentUrl);
    const [site = ""] = border?.allowedHosts ?? [];
    setActiveScopeLock(border && border.label !== messagesLabel ? { ...border, label: `${site}/*`, allowedPathPrefixes: [] } : border);
  }

  return {
    setSessionPinnedRequirements(requirements, prompt = "", goal = prompt) {
      if (goal !== prompt && !scopeLocks.getState().has(getTurnSessionId())) drawBorderOf(goal);
      followGrant(prompt);
      if (goal === prompt && endsBorder(prompt, agent)) setActiveScopeLock(null);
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
      const lock = getActiveScopeLock();
      const isLifted = lock?.enabled && (liftsBorder(request) || isOutside(agent.currentUrl, lock)
        // The owner hasn't drawn this border himself.
        || (lock.label === messagesLabel && leadsFromMessages(request)));
      setActiveScopeLock(deriveScopeLockFromPrompt(request, agent.currentUrl) ?? (isLifted ? null : lock));
    },
  };
}

/** "Yes", where the agent has asked him whether it may go on elsewhere, or use what he wanted left alone. */
function followGrant(answer: string): void {
  const chat = getTurnSessionId();
  const wasHeld = heldAtBorder.get(chat);
  heldAtBorder.forget(chat);
  if (!isAgreement(answer) && !isContinueWord(answer)) return;
  const reply = messagesIn(chat).findLast(({ role, content }) => role === "assistant" && content.trim());
  const question = lastParagraphOf(reply?.content ?? "");
  if (question.includes(askToLeave) || (wasHeld && isQuestion(question) && isAgreement(answer))) setActiveScopeLock(null);
  const sites = sitesAskedFor(question);
  for (const scope of sitesLeftAlone(chat)) if (sites.some((site) => isInScope(site, scope))) liftCallOff(chat, scope);
}

/** What holds for one task alone, no other is held to. Whoever else begins one, the owner has still said it. */
function endsBorder(prompt: string, { lastUserPromptText }: WritableAgent<SessionMemoryFields>): boolean {
  const isAnew = getActiveScopeLock()?.isForTask === true && getOwnersWords(getTurnSessionId()) !== "" && prompt.trim() !== lastUserPromptText;
  return isAnew && leavesTask(prompt);
}

/** "Yes please" still means the account and the pages that were named before; a longer answer adds to them, and counts first. */
function requestOf(prompt: string, goal: string): string {
  const [answer, asked] = [prompt.trim(), goal.trim()];
  const addsNothing = isContinuationPrompt(answer) || isAnswer(answer) || asked.includes(answer);
  return addsNothing ? asked : `${answer}\n${asked}`;
}

/**
 * Whether he speaks of a place beyond the border. That lifts it only once his words are read: he may want that place left out. To whom something is
 * to be sent is none.
 */
export function namesAnotherPlace(prompt: string, lock: ScopeLock): boolean {
  const request = withoutRuledOut(prompt.replace(mailAddress, " "));
  const isAllowed = (domain: string) => lock.allowedHosts.some((host) => isUnder(host.toLowerCase(), domain));
  const searchesWeb = theWeb.test(request) && impliesWebSearchIntent({ userPrompt: request, assistantReplyText: "" });
  return searchesWeb || /\blocalhost\b/i.test(request) || knownServiceDomains(request).some((domain) => !isAllowed(domain))
    || [...webAddressesIn(request), ...bareDomainsIn(request)].some((address) => !checkScopeLockUrl(address, lock).allowed);
}

function isOutside(url: string, { allowedHosts }: ScopeLock): boolean {
  const domain = extractRegistrableDomain(url);
  return domain !== "" && !allowedHosts.some((host) => host.toLowerCase().endsWith(domain));
}
