import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { intuitDomain, jobberDomain } from "./business-sites.ts";

/** The names by which prompts call web services, and where those are found. */
const services = [
  [phrasePattern("jobber"), jobberDomain],
  [phrasePattern("quickbooks", "intuit", "qbo"), intuitDomain],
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

/** The domains of the services that a text names. */
export function knownServiceDomains(text: string): string[] {
  return services.filter(([name]) => name.test(text)).map(([, domain]) => domain);
}
