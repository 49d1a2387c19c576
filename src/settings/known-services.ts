import { getDomainWithoutSuffix } from "tldts";
import { mailAddress } from "#common/text/mail-address.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { clientCompanyDomain, intuitDomain, jobberDomain } from "./business-sites.ts";

/** The names by which prompts call web services, and where those are found. */
const services = [
  [phrasePattern("jobber"), jobberDomain],
  [phrasePattern("quick ?books?", "intuit", "qbo"), intuitDomain],
  [phrasePattern("lindbrook"), clientCompanyDomain],
  [phrasePattern("gmail", "google (?:workspace|drive|docs|sheets|calendar|cloud|maps|ads|analytics)"), "google.com"],
  [phrasePattern("youtube"), "youtube.com"],
  [phrasePattern("facebook"), "facebook.com"],
  [phrasePattern("messenger"), "messenger.com"],
  [phrasePattern("instagram"), "instagram.com"],
  [phrasePattern("linkedin"), "linkedin.com"],
  [phrasePattern("whatsapp"), "whatsapp.com"],
  [phrasePattern("slack"), "slack.com"],
  [phrasePattern("telegram"), "telegram.org"],
  [phrasePattern("github"), "github.com"],
  [phrasePattern("gitlab"), "gitlab.com"],
  [phrasePattern("cloudflare"), "cloudflare.com"],
  [phrasePattern("godaddy"), "godaddy.com"],
  [phrasePattern("namecheap"), "namecheap.com"],
  [phrasePattern("vercel"), "vercel.com"],
  [phrasePattern("netlify"), "netlify.com"],
  [phrasePattern("supabase"), "supabase.com"],
  [phrasePattern("stripe"), "stripe.com"],
  [phrasePattern("paypal"), "paypal.com"],
  [phrasePattern("shopify"), "shopify.com"],
  [phrasePattern("telnyx"), "telnyx.com"],
  [phrasePattern("twilio"), "twilio.com"],
  [phrasePattern("gohighlevel", "ghl"), "gohighlevel.com"],
] as const;

/** With its path, up to the next blank. */
const wholeAddress = /(?<![\w.-])(?:[a-z0-9-]+\.)+[a-z]{2,}(?![\w-])[^\s"'<>)\]]*/gi;

/** The domains of the services that a text calls by their names. */
export function knownServiceDomains(text: string): string[] {
  const names = withSiteNamesAlone(text);
  return services.filter(([name]) => name.test(names)).map(([, domain]) => domain);
}

/**
 * A text to look for names of services in. Neither an e-mail address, nor the path of a web address, nor a host's customers
 * name one: "news.test/why-stripe-failed", "ana.github.io".
 */
export function withSiteNamesAlone(text: string): string {
  return text.replace(mailAddress, " ").replace(wholeAddress, (address) => getDomainWithoutSuffix(address, { allowPrivateDomains: true }) ?? " ");
}
