import { siteNamed } from "#common/net/address.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { mailAddress } from "#common/text/mail-address.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { bareDomainsIn, webAddressesIn } from "#common/text/web-addresses.ts";
import { domainScopeOf, extractCancelledDomains } from "#conversation/ledger/domain-scope.ts";
import { clientCompanyDomain, jobberDomain } from "#settings/business-sites.ts";
import { loadSettings } from "#settings/settings-store.ts";

/** The first that fits a prompt is its scope. */
const services: readonly [scope: string, pattern: RegExp][] = [
  ["facebook_messenger", phrasePattern("facebook", "messenger", "reels?", "fb\\.com")],
  ["jobber", phrasePattern("jobber", jobberDomain)],
  ["godaddy", phrasePattern("godaddy")],
  ["cloudflare", phrasePattern("cloudflare")],
  ["stripe", phrasePattern("stripe")],
  ["gmail", phrasePattern("gmail", "email draft", "compose email", "mail\\.google\\.com")],
  ["quickbooks", phrasePattern("quickbooks", "qbo", "intuit")],
  [clientCompanyDomain, phrasePattern("lindbrook")],
  ["github", phrasePattern("github", "pull request", "git clone")],
];
const coding = phrasePattern("build (?:me )?(?:an? )?(?:app|program|software)", "truth_plan", "master_plan", "vyra[ -]?coder");

/** The service or site that a task is about; "" when the prompt names none, or calls it off. */
export function inferTaskDomainScope(prompt: string): string {
  const text = prompt.replace(mailAddress, " ");
  const cancelled = extractCancelledDomains(text);
  const service = services.find(([scope, pattern]) => {
    const isNamed = pattern.test(text) || (scope === "facebook_messenger" && namesOwnersChat(text));
    return isNamed && !cancelled.includes(scope);
  });
  if (service) return service[0];
  if (coding.test(text)) return "coding_project";
  const host = siteNamed(webAddressesIn(text)[0] ?? bareDomainsIn(text)[0] ?? "");
  return cancelled.includes(domainScopeOf(host)) ? "" : host;
}

/** "Anna's chat", "Anna Berg message", "Anna Berg's chat". */
function namesOwnersChat(text: string): boolean {
  const [name, ...surname] = (loadSettings().ownerName ?? "").trim().split(/\s+/).map(escapePattern);
  if (!name) return false;
  const rest = surname.length > 0 ? `(?: ${surname.join(" ")})?` : "";
  return phrasePattern(`${name}${rest}(?:'s)? (?:message|chat)`).test(text);
}
