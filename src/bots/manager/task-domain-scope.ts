import { siteNamed } from "#common/net/address.ts";
import { clientCompanyDomain, jobberDomain } from "#common/services/business-sites.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { mailAddress } from "#common/text/mail-address.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { bareDomainsIn, webAddressesIn } from "#common/text/web-addresses.ts";
import { domainScopeOf, extractCancelledDomains, namesService } from "#conversation/ledger/domain-scope.ts";
import { loadSettings } from "#settings/settings-store.ts";

/** What tells of a service besides its name. The first that fits a prompt is its scope. */
const signs: readonly [scope: string, sign?: RegExp][] = [
  ["facebook_messenger", phrasePattern("reels?", "fb\\.com")], ["jobber", phrasePattern(jobberDomain)], ["godaddy"], ["cloudflare"], ["stripe"],
  ["gmail", phrasePattern("email draft", "compose email")], ["quickbooks"], [clientCompanyDomain], ["github", phrasePattern("pull request", "git clone")],
];
const coding = phrasePattern("build (?:me )?(?:an? )?(?:app|program|software)", "truth_plan", "master_plan", "vyra[ -]?coder");

/** The service or site that a task is about; "" when the prompt names none, or calls it off. */
export function inferTaskDomainScope(prompt: string): string {
  const text = prompt.replace(mailAddress, " ");
  const cancelled = extractCancelledDomains(text);
  const named = signs.find(([scope, sign]) => {
    const isMeant = namesService(text, scope) || sign?.test(text) || (scope === "facebook_messenger" && namesOwnersChat(text));
    return isMeant && !cancelled.includes(scope);
  });
  if (named) return named[0];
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
