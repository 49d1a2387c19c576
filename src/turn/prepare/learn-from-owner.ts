import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { shownAddress } from "#common/net/shown-address.ts";
import { hideSpokenSecrets } from "#common/vault/hide-spoken-secrets.ts";
import { pastedIn, withoutPassages } from "#conversation/session/others-words.ts";
import { forgetDomainRules, type DomainRule } from "#knowledge/skills/domain-rule-store.ts";
import { learnDomainRuleFromUserText, learnReadWishes } from "#knowledge/skills/domain-rules.ts";
import { pastesFor } from "../send-chat-options.ts";
import type { TurnRun } from "../turn-run.ts";

/** What fixed phrases find in his message holds from the first request on, until a model has read what he really wants of a site. */
export function learnFromOwner(run: TurnRun, currentUrl: string): void {
  // A letter that he has pasted alone may say what he wants now. What holds for good he says himself.
  const humanText = hideSpokenSecrets(withoutPassages(run.ownersWords, pastedIn(run.ownersWords, pastesFor(run.options))));
  const message = { isDirectHumanInput: run.isOwnersPrompt, humanText, sessionId: run.sessionId, currentUrl };
  const { learnedPermanentRule: found } = learnDomainRuleFromUserText(message);
  run.hasDone ||= found !== undefined;
  const told = run.reading.then(({ isAnswered, everyTime }) => {
    // Of what the model has put into words of its own, none is left there.
    const isRead = isAnswered && Object.values(everyTime).every((wishes) => wishes.length > 0);
    if (isRead && found) forgetDomainRules(({ id }) => id === found.id);
    const rules = isRead ? learnReadWishes(message, everyTime) : found ? [found] : [];
    run.hasDone ||= rules.length > 0;
    run.learnedRules = rules.map(tellRule).join("\n");
    return run.learnedRules;
  });
  // The end of the turn waits for no other reading.
  if (found) run.learnedRules = told;
}

function tellRule({ domain, pathPrefix = "", ruleText }: DomainRule): string {
  const place = shownAddress(domain) + pathPrefix;
  dockedBrowserAgent.logActivity("site_rule", `From now on, this holds on ${place}: "${ruleText}"`);
  return `📌 From now on, this holds on ${place}: “${ruleText}” You can take it back in the settings, under “Learning”.`;
}
