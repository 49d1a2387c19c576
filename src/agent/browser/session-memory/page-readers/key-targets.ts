/*
 * Works out from the words of a goal which keys are to be set up, and hands back for each the
 * patterns that find its field and tell whether a page still lacks it. One table holds everything
 * known about a key; the patterns that read the goal stay inside, and the rest goes to the caller.
 */
import { phrasePattern } from "#common/text/phrase-pattern.ts";

/** One key that the owner wants to have set up. */
interface KeyTarget {
  kind: "browser_maps" | "server_maps" | "turnstile_site" | "turnstile_secret";
  displayName: string;
  /** Finds the label of its field. */
  writeMatchRe: RegExp;
  /** Finds it on a page that still shows it as unset. */
  stillUnconfiguredPageRe: RegExp;
}

/**
 * The order here is the order of the result, whatever order the goal names the keys in. Without
 * leftAlone, being named is enough to be chosen.
 */
const keyTargets: readonly (KeyTarget & { namedInGoal: RegExp; leftAlone?: RegExp })[] = [
  {
    kind: "browser_maps",
    displayName: "Google Browser Maps Key (Interactive 360° Panorama & Fleet Map Browser Key)",
    namedInGoal: phrasePattern("browser maps (?:api )?keys?", "interactive 360", "panorama (?:& )?fleet map browser"),
    writeMatchRe: phrasePattern("browser", "panorama", "fleet map", "referrer[-_\\s]?locked", "public browser"),
    stillUnconfiguredPageRe: unset("interactive 360°? panorama & fleet map browser key", "google browser maps key"),
  },
  {
    kind: "server_maps",
    displayName: "Server Maps & Geocode Key",
    namedInGoal: phrasePattern("server maps (?:& geocode )?keys?"),
    leftAlone: phrasePattern(
      "(?:leave|keep|(?:do not|don't) (?:touch|overwrite|modify|change|paste))\\b[^.!?\\r\\n]{0,60}\\bserver maps",
      "server maps(?: key)?\\b[^.!?\\r\\n]{0,35}\\b(?:untouched|alone|as is)",
    ),
    writeMatchRe: phrasePattern("server maps", "geocode"),
    stillUnconfiguredPageRe: unset("server maps & geocode key"),
  },
  {
    kind: "turnstile_site",
    displayName: "Zizedar Ezu Turnstile Site Key",
    namedInGoal: phrasePattern("turnstile site keys?"),
    writeMatchRe: phrasePattern("turnstile site", "public site key", "zizedar ezu turnstile"),
    stillUnconfiguredPageRe: unset("turnstile site key"),
  },
  {
    kind: "turnstile_secret",
    displayName: "Turnstile Bot Secret Key",
    namedInGoal: phrasePattern("turnstile (?:bot )?secret keys?"),
    writeMatchRe: phrasePattern("turnstile (?:bot )?secret", "server verification"),
    stillUnconfiguredPageRe: unset("turnstile (?:bot )?secret key"),
  },
];

/**
 * Allows up to 60 characters, line breaks included, between the name and the word for unset.
 * "Browser Key\n(NONE)" matches with a gap of two; a key followed by "••••a1b2" doesn't. As a
 * function declaration it can already be called while the table above is being built.
 */
function unset(...keyNames: string[]): RegExp {
  return phrasePattern(`(?:${keyNames.join("|")})\\b[^]{0,60}?\\b(?:none|not configured|no key saved)`);
}

/** The keys that a goal names and doesn't want to be left alone. */
export function extractKeyTargetsFromGoal(goal: string): KeyTarget[] {
  // A request to leave a key alone outweighs its being named anywhere in the goal. It has to stand
  // in one sentence with the key: "Don't touch the widget. Save the server maps key" still yields
  // server_maps.
  return keyTargets
    .filter(({ namedInGoal, leftAlone }) => namedInGoal.test(goal) && !leftAlone?.test(goal))
    .map(({ namedInGoal: _named, leftAlone: _left, ...target }) => target);
}
