import { phrasePattern } from "../../text/phrase-pattern.ts";

type ServiceCategory =
  | "ai_llm" | "maps_gis" | "captcha_security" | "payments_billing" | "email_messaging" | "telephony_sms" | "storage_cdn"
  | "cloud_auth_git";

export interface ServiceClassification {
  /** "" when no service is named. */
  serviceId: string;
  categories: ReadonlySet<ServiceCategory>;
}

const aiCue = phrasePattern("ai\\s*studio", "google cloud ai", "cloud ai", "gemini", "generativelanguage");
const mapsCue = phrasePattern(
  "maps(?:[-_]| )?(?:apis?|platform|sdk|key)", "google (?:cloud )?maps", "(?:server|browser) maps",
  "geocode", "places api", "street (?:view|meta)", "panorama",
);
/** Decides for maps where both are named. */
const strongMapsCue = phrasePattern("maps platform", "maps-apis", "(?:server|browser) maps", "geocode", "places api", "street view");

/** The first that is named gives the service; all add what they are for. Those that offer a bit of everything have their keys in any part of an app. */
const services: readonly (readonly [serviceId: string, categories: readonly ServiceCategory[], names: RegExp])[] = [
  ["turnstile", ["captcha_security"], phrasePattern("turnstile")],
  ["hcaptcha", ["captcha_security"], phrasePattern("hcaptcha")],
  ["recaptcha", ["captcha_security"], phrasePattern("recaptcha")],
  ["mapillary", ["maps_gis"], phrasePattern("mapillary")],
  ["mapbox", ["maps_gis"], phrasePattern("mapbox")],
  ["stripe", ["payments_billing"], phrasePattern("stripe")],
  ["square", ["payments_billing"], phrasePattern("squareup", "square (?:payments?|access|application)")],
  ["paypal", ["payments_billing"], phrasePattern("paypal")],
  ["plaid", ["payments_billing"], phrasePattern("plaid")],
  ["quickbooks", ["payments_billing"], phrasePattern("quickbooks", "qbo", "intuit")],
  ["resend", ["email_messaging"], phrasePattern("resend")],
  ["sendgrid", ["email_messaging"], phrasePattern("sendgrid")],
  ["mailgun", ["email_messaging"], phrasePattern("mailgun")],
  ["postmark", ["email_messaging"], phrasePattern("postmark", "postmarkapp")],
  ["twilio", ["telephony_sms"], phrasePattern("twilio")],
  ["telnyx", ["telephony_sms"], phrasePattern("telnyx")],
  ["openai", ["ai_llm", "telephony_sms"], phrasePattern("openai")],
  ["anthropic", ["ai_llm"], phrasePattern("anthropic", "claude")],
  ["openrouter", ["ai_llm"], phrasePattern("openrouter")],
  ["groq", ["ai_llm"], phrasePattern("groq")],
  ["deepseek", ["ai_llm"], phrasePattern("deepseek")],
  ["elevenlabs", ["ai_llm", "telephony_sms"], phrasePattern("elevenlabs")],
  ["supabase", [], phrasePattern("supabase")],
  ["github", [], phrasePattern("github")],
  ["gitlab", [], phrasePattern("gitlab")],
  ["vercel", [], phrasePattern("vercel")],
  ["aws", [], phrasePattern("aws", "amazon s3")],
  ["cloudflare", [], phrasePattern("cloudflare")],
];

const categoryWords: readonly (readonly [ServiceCategory, RegExp])[] = [
  ["maps_gis", phrasePattern("maps?", "gis", "geospatial", "parcel", "geocode", "street (?:photo|view)")],
  ["ai_llm", phrasePattern("ai", "llm", "model", "agent", "inference", "vision engine", "gemini", "gpt", "claude")],
  ["captcha_security", phrasePattern("captcha", "turnstile", "bot protection", "security challenge")],
  ["payments_billing", phrasePattern("payment", "billing", "merchant", "checkout", "card", "invoice", "payout")],
  ["email_messaging", phrasePattern("email", "smtp", "transactional mail", "newsletter")],
  ["telephony_sms", phrasePattern("phone", "voice", "sms", "telephony", "sip", "messaging")],
  ["storage_cdn", phrasePattern("storage", "bucket", "s3", "cdn", "media", "upload")],
  ["cloud_auth_git", phrasePattern("auth", "oauth", "sso", "git", "deploy", "database")],
];

/** The outside service that a key, a field or a part of a page belongs to. */
export function classifyServiceFromText(text: string): ServiceClassification {
  const google = classifyGoogle(text);
  const named = services.filter(([, , names]) => names.test(text));
  return {
    serviceId: google?.serviceId ?? named[0]?.[0] ?? "",
    categories: new Set([
      ...(google ? [google.category] : []),
      ...named.flatMap(([, categories]) => categories),
      ...categoryWords.filter(([, words]) => words.test(text)).map(([category]) => category),
    ]),
  };
}

function classifyGoogle(text: string): { serviceId: string; category: ServiceCategory } | null {
  const isAi = aiCue.test(text);
  const isMaps = mapsCue.test(text);
  if (!isAi && !isMaps) return null;
  return isMaps && (!isAi || strongMapsCue.test(text))
    ? { serviceId: "google_maps", category: "maps_gis" }
    : { serviceId: "google_ai", category: "ai_llm" };
}
