/*
 * Keeps one ordered table of outside services as plain data, where a row joins a site with the
 * patterns that recognise it. In named-services.ts a text is tried against `named` of the rows and
 * all that fit come back, while a key is tried against `keyStart` and the first fit decides. The
 * rows for Google's products are made from `googleProducts` when the module loads and stand right
 * after the general Google row. The patterns written out as literals have no g flag, so testing
 * one text leaves no position behind that would spoil the next.
 */
import { phrasePattern } from "../text/phrase-pattern.ts";
import { clientCompanyDomain, intuitDomain, jobberDomain } from "./business-sites.ts";

/**
 * A purpose doesn't lead to one service: `payments_billing` stands in the rows of QuickBooks,
 * Stripe, PayPal, Square and Plaid. Nor does a service have just one: OpenAI and ElevenLabs list
 * both `ai_llm` and `telephony_sms`. An empty `keysFor` is not the same as none: GitHub and AWS
 * have `[]`, for keys that may turn up in any part of an app, while Slack's row says nothing about
 * keys. Keep that difference when adding a row, and add a new purpose here first, or the row won't
 * compile.
 */
export type KeyPurpose =
  | "ai_llm" | "maps_gis" | "captcha_security" | "payments_billing" | "email_messaging" | "telephony_sms" | "storage_cdn"
  | "cloud_auth_git";

/**
 * A service has one use at most, as `use` holds a single value, but several services share one:
 * QuickBooks, Xero, FreshBooks and Wave are all `accountingProvider`. Each row that has a `use`
 * also has a `sign`, and the other way round, so a new provider needs both. Signs are in small
 * letters and heed case, so "Xero.com" doesn't fit. The lookbehind in Xero's lets "app.xero.com"
 * through, as a dot may stand before the name, but neither "fluxero.com" nor "my-xero.com".
 */
type CompanyUse = "telephonyProvider" | "crmOrQuotingProvider" | "accountingProvider" | "payrollProvider";

/**
 * Only `id` and `domain` are required, and a field left out means that the service can't be found
 * that way: Notion has no `named`, so `servicesNamedIn` never returns it. Patterns of different
 * rows must keep out of each other's way or rely on the order. "sk_" with 32 hex digits after it
 * fails Stripe's lookahead and goes on to ElevenLabs, while "sk_live_1" stops at Stripe. Likewise,
 * `maps(?! api)` leaves "google maps api" to the row of Google Cloud.
 */
export interface Service {
  /**
   * No two rows share one, unlike `domain`, so this is what tells Gmail, Google Drive and
   * reCAPTCHA apart. It is a plain string, and the compiler won't notice a duplicate. Those of
   * Google's products are put together from the names in `googleProducts`: "docs" becomes
   * "google_docs". A product added there as "voice" or "cloud" would therefore clash with
   * "google_voice" or "google_cloud", which have rows of their own.
   */
  id: string;
  /**
   * A bare host name, without protocol or path. Several rows may share it: Turnstile has
   * Cloudflare's, and Gmail has Google's. That is why `knownServiceDomains` puts its results
   * through a Set: a text that names both Gmail and Google Drive gives "google.com" once.
   * `siteOfKey` returns this too and not the `id`, so its callers can't tell which of the services
   * on a shared site was meant. Where the working pages have another host, as with QuickBooks,
   * that goes into `host`, and this stays "intuit.com".
   */
  domain: string;
  /** Where people work in it, if that host has a name of its own. */
  host?: string;
  /** What people call it. Nothing where that is an everyday word, or means a model and no site. */
  named?: RegExp;
  /** What a mission there is called, if not like its domain; "" where many services share that. */
  scope?: string;
  /** Parts of a host that show it, for the services that missions are mostly about. */
  inHost?: readonly string[];
  /** People work in its pages for long. */
  isPortal?: boolean;
  /** What its keys are for. Those that offer a bit of everything have theirs in any part of an app. */
  keysFor?: readonly KeyPurpose[];
  /** What stands beside its keys and their fields, if not its name. */
  keyLabel?: RegExp;
  /** How its published keys begin. Letter by letter: "Aizawa" and "Re_" begin no key. */
  keyStart?: RegExp;
  /** What a company has it for. */
  use?: CompanyUse;
  /** What an address or a saved login's name shows of it: "pasta-gusto.com" shows nothing. */
  sign?: RegExp;
}

/** By their sites. Who wants one left alone may well use the others. */
const googleProducts = { admin: "workspace", ads: "ads", analytics: "analytics", calendar: "calendar", docs: "(?:docs|sheets)", drive: "drive", maps: "maps(?! api)" };

/** The outside services that the studio knows, each with all that it knows of them. Where several fit, the first is meant. */
export const services: readonly Service[] = [
  { id: "jobber", domain: jobberDomain, named: phrasePattern("jobber"), scope: "jobber", inHost: ["jobber"], use: "crmOrQuotingProvider", sign: /jobber/ },
  {
    id: "quickbooks", domain: intuitDomain, host: "qbo.intuit.com", named: phrasePattern("quick ?books?", "intuit", "qbo"), scope: "quickbooks", inHost: ["quickbooks", "intuit"],
    keysFor: ["payments_billing"], use: "accountingProvider", sign: /quickbooks|\bqbo\b/,
  },
  { id: "lindbrook", domain: clientCompanyDomain, named: phrasePattern("lindbrook"), inHost: ["lindbrook"] },
  { id: "facebook", domain: "facebook.com", named: phrasePattern("facebook"), scope: "facebook_messenger", inHost: ["facebook", "fb."], isPortal: true },
  { id: "messenger", domain: "messenger.com", named: phrasePattern("messenger"), scope: "facebook_messenger", inHost: ["messenger"] },
  { id: "godaddy", domain: "godaddy.com", named: phrasePattern("godaddy"), scope: "godaddy", inHost: ["godaddy"], isPortal: true },
  {
    id: "cloudflare", domain: "cloudflare.com", named: phrasePattern("cloudflare"), scope: "cloudflare", inHost: ["cloudflare"], isPortal: true,
    keysFor: [], keyStart: /^(?:cfut_|0x4AAAA)/,
  },
  {
    id: "stripe", domain: "stripe.com", named: phrasePattern("stripe"), scope: "stripe", inHost: ["stripe"], isPortal: true,
    // Those of ElevenLabs begin alike.
    keysFor: ["payments_billing"], keyStart: /^(?:sk_(?![\da-f]{32})|[pr]k_|whsec_)/,
  },
  { id: "gmail", domain: "google.com", named: phrasePattern("gmail", "mail\\.google"), scope: "gmail", inHost: ["gmail", "mail.google"] },
  { id: "gohighlevel", domain: "gohighlevel.com", named: phrasePattern("gohighlevel", "ghl"), scope: "gohighlevel", inHost: ["gohighlevel"] },
  { id: "github", domain: "github.com", named: phrasePattern("github"), scope: "github", inHost: ["github"], isPortal: true, keysFor: [], keyStart: /^(?:ghp|github_pat)_/ },

  { id: "google", domain: "google.com", scope: "", isPortal: true, keyStart: /^AIza/ },
  ...Object.entries(googleProducts).map(([site, name]) => ({ id: `google_${site}`, domain: "google.com", named: phrasePattern(`google ${name}`), scope: `${site}.google.com` })),
  { id: "google_cloud", domain: "google.com", host: "console.cloud.google.com", named: phrasePattern("google cloud", "gcp", "google maps api", "geocoding api"), scope: "cloud.google.com" },
  { id: "youtube", domain: "youtube.com", named: phrasePattern("youtube") },
  { id: "instagram", domain: "instagram.com", named: phrasePattern("instagram") },
  { id: "linkedin", domain: "linkedin.com", named: phrasePattern("linkedin"), isPortal: true },
  { id: "twitter", domain: "twitter.com", named: phrasePattern("twitter"), isPortal: true },
  { id: "x", domain: "x.com", isPortal: true },
  { id: "meta", domain: "meta.com", isPortal: true },
  { id: "whatsapp", domain: "whatsapp.com", named: phrasePattern("whatsapp") },
  { id: "telegram", domain: "telegram.org", named: phrasePattern("telegram") },
  { id: "slack", domain: "slack.com", named: phrasePattern("slack"), isPortal: true },
  { id: "discord", domain: "discord.com", named: phrasePattern("discord"), isPortal: true },
  { id: "notion", domain: "notion.so", isPortal: true },
  { id: "linear", domain: "linear.app", isPortal: true },
  { id: "apple", domain: "apple.com", isPortal: true },
  { id: "amazon", domain: "amazon.com" },

  { id: "housecall_pro", domain: "housecallpro.com", named: phrasePattern("housecall ?pro"), use: "crmOrQuotingProvider", sign: /housecall/ },
  { id: "servicetitan", domain: "servicetitan.com", named: phrasePattern("service ?titan"), use: "crmOrQuotingProvider", sign: /servicetitan/ },
  { id: "yardbook", domain: "yardbook.com", named: phrasePattern("yardbook"), use: "crmOrQuotingProvider", sign: /yardbook/ },
  { id: "workiz", domain: "workiz.com", named: phrasePattern("workiz"), use: "crmOrQuotingProvider", sign: /workiz/ },
  { id: "hubspot", domain: "hubspot.com", named: phrasePattern("hubspot"), use: "crmOrQuotingProvider", sign: /hubspot/ },
  { id: "xero", domain: "xero.com", named: phrasePattern("xero"), use: "accountingProvider", sign: /(?<![\w-])xero\.com/ },
  { id: "freshbooks", domain: "freshbooks.com", named: phrasePattern("fresh ?books"), use: "accountingProvider", sign: /freshbooks/ },
  { id: "wave", domain: "waveapps.com", use: "accountingProvider", sign: /\bwaveapps\b/ },
  { id: "gusto", domain: "gusto.com", use: "payrollProvider", sign: /(?<![\w-])gusto\.com/ },
  { id: "adp", domain: "adp.com", use: "payrollProvider", sign: /(?<![\w-])adp\.com/ },
  { id: "rippling", domain: "rippling.com", use: "payrollProvider", sign: /(?<![\w-])rippling\.com/ },
  { id: "telnyx", domain: "telnyx.com", named: phrasePattern("telnyx"), keysFor: ["telephony_sms"], use: "telephonyProvider", sign: /telnyx/ },
  { id: "twilio", domain: "twilio.com", named: phrasePattern("twilio"), keysFor: ["telephony_sms"], use: "telephonyProvider", sign: /twilio/ },
  { id: "openphone", domain: "openphone.com", named: phrasePattern("openphone"), use: "telephonyProvider", sign: /openphone|(?<![\w-])quo\.com/ },
  { id: "ringcentral", domain: "ringcentral.com", named: phrasePattern("ringcentral"), use: "telephonyProvider", sign: /ringcentral/ },
  { id: "google_voice", domain: "google.com", named: phrasePattern("google voice"), scope: "voice.google.com", use: "telephonyProvider", sign: /voice\.google\.com/ },

  { id: "shopify", domain: "shopify.com", named: phrasePattern("shopify"), isPortal: true },
  { id: "paypal", domain: "paypal.com", named: phrasePattern("paypal"), isPortal: true, keysFor: ["payments_billing"] },
  { id: "square", domain: "squareup.com", keysFor: ["payments_billing"], keyLabel: phrasePattern("squareup", "square (?:payments?|access|application)") },
  { id: "plaid", domain: "plaid.com", keysFor: ["payments_billing"], keyLabel: phrasePattern("plaid") },
  { id: "resend", domain: "resend.com", keysFor: ["email_messaging"], keyLabel: phrasePattern("resend"), keyStart: /^re_/ },
  { id: "sendgrid", domain: "sendgrid.com", keysFor: ["email_messaging"], keyLabel: phrasePattern("sendgrid"), keyStart: /^SG\./ },
  { id: "mailgun", domain: "mailgun.com", keysFor: ["email_messaging"], keyLabel: phrasePattern("mailgun") },
  { id: "postmark", domain: "postmarkapp.com", keysFor: ["email_messaging"], keyLabel: phrasePattern("postmark", "postmarkapp") },
  { id: "turnstile", domain: "cloudflare.com", named: phrasePattern("turnstile"), scope: "cloudflare", keysFor: ["captcha_security"] },
  { id: "hcaptcha", domain: "hcaptcha.com", keysFor: ["captcha_security"], keyLabel: phrasePattern("hcaptcha") },
  { id: "recaptcha", domain: "google.com", scope: "", keysFor: ["captcha_security"], keyLabel: phrasePattern("recaptcha") },
  { id: "mapillary", domain: "mapillary.com", keysFor: ["maps_gis"], keyLabel: phrasePattern("mapillary"), keyStart: /^MLY\|/ },
  { id: "mapbox", domain: "mapbox.com", keysFor: ["maps_gis"], keyLabel: phrasePattern("mapbox") },
  { id: "openai", domain: "openai.com", keysFor: ["ai_llm", "telephony_sms"], keyLabel: phrasePattern("openai") },
  { id: "anthropic", domain: "anthropic.com", keysFor: ["ai_llm"], keyLabel: phrasePattern("anthropic", "claude") },
  { id: "openrouter", domain: "openrouter.ai", keysFor: ["ai_llm"], keyLabel: phrasePattern("openrouter") },
  { id: "groq", domain: "groq.com", keysFor: ["ai_llm"], keyLabel: phrasePattern("groq") },
  { id: "deepseek", domain: "deepseek.com", keysFor: ["ai_llm"], keyLabel: phrasePattern("deepseek") },
  { id: "elevenlabs", domain: "elevenlabs.io", keysFor: ["ai_llm", "telephony_sms"], keyLabel: phrasePattern("elevenlabs"), keyStart: /^sk_[\da-f]{32}/ },
  { id: "supabase", domain: "supabase.com", named: phrasePattern("supabase"), isPortal: true, keysFor: [], keyStart: /^sbp_/ },
  { id: "gitlab", domain: "gitlab.com", named: phrasePattern("gitlab"), keysFor: [] },
  { id: "vercel", domain: "vercel.com", named: phrasePattern("vercel"), isPortal: true, keysFor: [] },
  { id: "netlify", domain: "netlify.com", named: phrasePattern("netlify"), isPortal: true },
  { id: "namecheap", domain: "namecheap.com", named: phrasePattern("namecheap"), isPortal: true },
  { id: "firebase", domain: "firebase.com", isPortal: true },
  { id: "digitalocean", domain: "digitalocean.com", isPortal: true },
  { id: "azure", domain: "azure.com", isPortal: true },
  { id: "aws", domain: "aws.amazon.com", isPortal: true, keysFor: [], keyLabel: phrasePattern("aws", "amazon s3") },
];
