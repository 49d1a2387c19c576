/*
 * Sorts a text into one kind of Google or Turnstile key through a chain of patterns, where the
 * first rule that fits wins. Turnstile is tried first, then AI against maps, then browser against
 * server. The caller in vault-field-match.ts runs it on the vault entry and on the field's label
 * and compares the two answers.
 */
import { phrasePattern } from "../../text/phrase-pattern.ts";

/** Keys of one provider that don't stand in for each other. */
export type KeyKind =
  | "turnstile_secret" | "turnstile_site"
  | "google_maps_browser" | "google_maps_server" | "google_maps_platform"
  | "gemini_ai_studio";

const turnstileSecret = phrasePattern("secret", "server verification");
const turnstileSite = phrasePattern("site[-_\\s]?key", "public site");
// Names of variables hold these inside longer words.
const aiCue = /aistudio|\bai\s+(?:studio|engines?)\b|gemini|google\s+cloud\s+ai\b|cloud\s+ai\s+vision|generativelanguage/i;
const mapsCue = new RegExp(
  "maps(?:[-_]|\\s+)?(?:api|platform|sdk|key)|google\\s+(?:cloud\\s+)?maps|gmp[-_]?api[-_]?key|(?:server|browser)\\s+maps|"
    + "geocod(?:e|ing)|places\\s+api|street\\s+view|panorama|fleet\\s+map|maps-backend",
  "i",
);
const strongMapsCue = phrasePattern(
  "maps platform", "maps-apis", "gmp[-_]?api[-_]?key", "(?:browser|server) maps", "geocode", "panorama", "fleet map",
);
const browserKey = phrasePattern("browser", "referrer", "panorama", "fleet map");
const serverKey = phrasePattern("server", "geocode", "geocoding");
const moreBrowserKey = phrasePattern("maps-backend", "maps javascript");
const moreServerKey = phrasePattern("server_only");

/** "" when the text names none. */
export function classifyKeyKind(text: string): KeyKind | "" {
  // A text that names Turnstile but neither of its keys falls through to the Google rules, so
  // "Turnstile" alone ends as "".
  if (/turnstile/i.test(text)) {
    if (turnstileSecret.test(text)) return "turnstile_secret";
    if (turnstileSite.test(text)) return "turnstile_site";
  }
  const isAi = aiCue.test(text);
  if (!mapsCue.test(text)) return isAi ? "gemini_ai_studio" : "";
  // Where both are named, AI wins unless the maps cue is a strong one: "Gemini and Google Maps" is
  // an AI key.
  if (isAi && !strongMapsCue.test(text)) return "gemini_ai_studio";
  // Browser is asked before server, so a text that names both is a browser key.
  if (browserKey.test(text) || (!isAi && moreBrowserKey.test(text))) return "google_maps_browser";
  if (serverKey.test(text) || (!isAi && moreServerKey.test(text))) return "google_maps_server";
  return "google_maps_platform";
}
