/*
 * Finds the service that a text speaks of and the purposes of its keys, from Google's cues, the
 * list of services and plain words. The id is one best guess, while the categories are a union of
 * all three sources, so a text that names no service can still share a category with one that
 * does. vault-field-match.ts compares such answers for the key, the field and the page around it.
 */
import { services, type KeyPurpose } from "../../services/services.ts";
import { phrasePattern } from "../../text/phrase-pattern.ts";

export interface ServiceClassification {
  /** "" when no service is named. */
  serviceId: string;
  categories: ReadonlySet<KeyPurpose>;
}

const aiCue = phrasePattern("ai\\s*studio", "google cloud ai", "cloud ai", "gemini", "generativelanguage");
const mapsCue = phrasePattern(
  "maps(?:[-_]| )?(?:apis?|platform|sdk|key)", "google (?:cloud )?maps", "(?:server|browser) maps",
  "geocode", "places api", "street (?:view|meta)", "panorama",
);
/** Decides for maps where both are named. */
const strongMapsCue = phrasePattern("maps platform", "maps-apis", "(?:server|browser) maps", "geocode", "places api", "street view");

/**
 * The rows don't shut each other out: "voice agent" is both telephony and AI.
 */
const categoryWords: readonly (readonly [KeyPurpose, RegExp])[] = [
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
  // A service without keysFor is left out, but one with an empty list stays: it can give an id,
  // though no category, and only when no service with a purpose is named.
  const named = services.filter(({ keysFor, named: name, keyLabel = name }) => keysFor && keyLabel?.test(text));
  // "OpenAI token for GitHub"
  const [first] = [...named.filter(({ keysFor = [] }) => keysFor.length > 0), ...named];
  return {
    serviceId: google?.serviceId ?? first?.id ?? "",
    categories: new Set([
      ...(google ? [google.category] : []),
      ...named.flatMap(({ keysFor = [] }) => keysFor),
      ...categoryWords.filter(([, words]) => words.test(text)).map(([category]) => category),
    ]),
  };
}

function classifyGoogle(text: string): { serviceId: string; category: KeyPurpose } | null {
  const isAi = aiCue.test(text);
  const isMaps = mapsCue.test(text);
  if (!isAi && !isMaps) return null;
  // With both cues present, maps needs a strong one: "Gemini with Google Maps" goes to google_ai,
  // "Gemini and Places API" to google_maps.
  return isMaps && (!isAi || strongMapsCue.test(text))
    ? { serviceId: "google_maps", category: "maps_gis" }
    : { serviceId: "google_ai", category: "ai_llm" };
}
