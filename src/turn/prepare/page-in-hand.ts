import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { writtenAddressesIn } from "#agent/browser/navigation-guards/written-addresses.ts";
import { isContinuationPrompt } from "#agent/browser/session-memory/request-memory.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { browserToolFacts } from "#common/tools/browser-tools.ts";
import { namesSite } from "#conversation/limits/lease-origins.ts";
import { getAgreedQuestion } from "#conversation/session/agreed-question.ts";
import { lastTurnIn } from "../context/previous-steps.ts";
import type { TurnRun } from "../turn-run.ts";

const thisPage = phrasePattern(
  "(?:this|the open|the current) (?:web)?(?:page|site|tab|shop|article|form|list|table|video|offer)",
  "(?:diese[rnms]?|der offenen|die offene) (?:web)?(?:seite|site|tab|shop|artikel|formular|liste|tabelle|video|angebot)",
  "(?:cette|esta|essa|questa|deze) (?:page|página|pagina|web)", "(?:ce|este|questo|esse) (?:site|sitio|sito)",
);

/** Whether the owner speaks of the page in front: the model would read it first, and pay for a request that does nothing else. */
export function isAboutPage({ sessionId, ownersWords: words, history, isOwnersPrompt }: TurnRun): boolean {
  const { currentUrl } = dockedBrowserAgent.getState();
  if (!isOwnersPrompt || !/^https?:/i.test(currentUrl)) return false;
  if (thisPage.test(words)) return true;
  if (isOfOtherCompany()) return false;
  // An address with a path may be another page of the site.
  const isHere = (address: string) => withoutScheme(currentUrl) === withoutScheme(address);
  if (namesSite(words, currentUrl) && writtenAddressesIn(words).every(isHere)) return true;
  const { executedActions = [] } = lastTurnIn(history) ?? {};
  const tools = executedActions.map((label) => label.split(" ")[0] ?? "");
  if (!tools.some((tool) => tool in browserToolFacts)) return false;
  return tools.at(-1) === "ask_user" || isContinuationPrompt(words) || getAgreedQuestion(sessionId) !== "";
}

/** Its account there is another one, and so is all that the page shows. */
function isOfOtherCompany(): boolean {
  const { tabs, activeTabId } = dockedBrowserAgent.getState();
  const { companyEntityId: ofPage } = tabs.find(({ id }) => id === activeTabId) ?? {};
  const { companyEntityId: ofTask } = dockedBrowserAgent.getActiveProjectIdentityLock();
  return Boolean(ofPage && ofTask) && ofPage !== ofTask;
}

function withoutScheme(address: string): string {
  return address.replace(/^https?:\/\//i, "");
}
