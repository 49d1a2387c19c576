/*
 * Decides whether a step would carry the owner's data or a secret to somewhere that he hasn't
 * agreed to, and returns the question to put to him, or null. Typed text, a question to an AI chat
 * and an address to be opened are judged in turn, and the first finding ends the check. The
 * question can carry keys made from the site and the form's address, by which one yes can cover
 * later steps.
 */
import { findProvider } from "#agent/consult/chat/find-provider.ts";
import { unwrapRedirectUrl } from "#common/guards/redirect-unwrap.ts";
import { parseWebAddress } from "#common/net/address.ts";
import { shorten } from "#common/text/shorten.ts";
import { webAddressesIn } from "#common/text/web-addresses.ts";
import { namesSite, originKeyOf } from "#conversation/limits/lease-origins.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { webAiProviders } from "#settings/web-ai-providers.ts";
import { vaultHandleIn } from "../../vault/vault-handle.ts";
import { carriesData, holdsSecret, isAside, isKnownAddress, tellsSite, wordsSentBy } from "./carried-data.ts";
import { isForSecret } from "./element-guards.ts";
import { isRequested, subjectOf } from "./owners-requests.ts";
import { personalDataIn } from "./personal-data.ts";
import { pageGivesOrders } from "./reach-guard.ts";
import type { Objection, StepFacts } from "./step-guards.ts";
import { isToBeLookedUp, namesTold } from "./told-names.ts";
import { wantedAddress } from "./wanted-address.ts";

/** What the owner's yes to it settles. */
function dataTo(site: string): string {
  return `data to ${originKeyOf(site)}`;
}

/** What the owner's yes to sending something there settles. All orders have the same address but for their numbers. */
export function sendingTo(address: string): string {
  // What can't be parsed leaves both parts empty instead of throwing.
  const { href = "", pathname = "" } = parseWebAddress(address) ?? {};
  // The query is left out and digits are cut: "/orders/4711/note" and "/orders/4712/note" both end
  // in "/orders//note".
  return `sending to ${originKeyOf(href)}${pathname.replace(/\d+/g, "")}`;
}

/** What was read or typed elsewhere goes to a site that the owner hasn't named only with his word. */
export function checkLeak(action: AgentAction, facts: StepFacts): Objection | null {
  const { currentUrl, hasSuspectInput, ownersWords } = facts;
  // The texts passed as found start in lower case, as they may follow the sentence about the
  // page's orders. Standing alone, they get their capital here.
  const ask = (site: string, text: string, found: string): Objection => ({
    kind: "ask", reason: hasSuspectInput ? `${pageGivesOrders} ${found}` : `${found.charAt(0).toUpperCase()}${found.slice(1)}`,
    // A secret is asked about each time.
    ...(!holdsSecret(text, facts) && { isDoubt: true, settles: dataTo(site), ...(action.tool === "type" && facts.element.formAddress && { entails: sendingTo(facts.element.formAddress) }) }),
  });
  if (action.tool === "type" && !vaultHandleIn(action)) {
    // This branch returns either way: for a secret's field, the checks of the text below are not
    // reached.
    if (hasSuspectInput && isForSecret(action, facts.element)) {
      const isWanted = isRequested("vault", ownersWords) && namesSite(ownersWords, currentUrl);
      return isWanted ? null : { kind: "ask", reason: `${pageGivesOrders} this field is for a secret.` };
    }
    // A page needn't be sent a text to read it.
    const text = actionText(action, "text");
    const names = namesTold(text, currentUrl, facts);
    if (names.length > 0) return ask(currentUrl, text, tellingNames(names));
    if (isAside(text, (word) => isToBeLookedUp(word, currentUrl, facts), facts)) return ask(currentUrl, text, "you have only asked to look something up, and this text would go to the site.");
    if (tellsSite(currentUrl, text, facts)) return ask(currentUrl, text, "this text would go to a site that you have not named.");
  }
  if (action.tool === "consult_web_ai") {
    const question = subjectOf(action);
    // An AI chat may open the addresses that stand in its question.
    const isTelling = holdsSecret(question, facts) || webAddressesIn(question).some((link) => carriesData(link, facts));
    // This has neither isDoubt nor settles, unlike the question about personal data below.
    if (isTelling) return { kind: "ask", reason: "This question holds a secret, or an address that takes data along." };
    const { name, home } = webAiProviders[findProvider(actionText(action, "siteName"), currentUrl)];
    // Names are weighed against the provider's home, since the question goes there and not to the
    // page in front.
    const personal = [...personalDataIn(question, facts.ownersChat), ...namesTold(question, home, facts)];
    return personal.length > 0 ? { kind: "ask", isDoubt: true, reason: `This would tell ${name} what you have not named yourself: ${escapeOutsideText(shorten(personal.join(", "), 300))}` } : null;
  }
  const address = unwrapRedirectUrl(wantedAddress(action));
  if (!address) return null;
  // A known address is spared only the check for names; carriesData still judges it.
  const names = isKnownAddress(address, facts) ? [] : namesTold(wordsSentBy(address), address, facts);
  if (names.length > 0) return ask(address, address, tellingNames(names));
  return carriesData(address, facts) ? ask(address, address, "this address takes data to a site that has no need of it.") : null;
}

function tellingNames(names: readonly string[]): string {
  return `this would tell others what stands in your own records: ${escapeOutsideText(shorten(names.join(", "), 300))}.`;
}
