import { hostOf, parseAddress } from "#common/net/address.ts";
import { isLocalDevUrl } from "#common/net/local-server.ts";
import { someNames } from "#common/text/some-names.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { getWordOrigins } from "#conversation/limits/word-origins.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";

/** As a reading lists what can be used in a page. */
const control = /#\d+ (button|link|checkbox|switch|menuitem|radio|tab) "([^"\n]{2,80})"/g;
const marked = /["“„«»`*]+([^"“”„«»`*\n]{2,80})["”“«»`*]+/g;
const mostNames = 3;

interface Told {
  text: string;
  /** The agent waits for what he does. */
  isQuestion: boolean;
  /** What the agent has done in this turn: of what it has pressed itself, it only tells. */
  steps: readonly string[];
  /** Where he signs in himself, its form's own button needs no word. */
  signInButton?: string;
}

/**
 * Whoever has misled the agent may have it send the owner to a button, and his own press isn't judged. Gives what he reads beside that. Many links
 * are a choice that he is offered.
 */
export function tellNamedButtons({ tabs }: Pick<DockedBrowserAgent, "tabs">, sessionId: string, { text, isQuestion, steps, signInButton = "" }: Told): string {
  const inMarks = new Set(Array.from(text.matchAll(marked), ([, name = ""]) => name.trim().toLowerCase()));
  const isNamed = (name: string) => inMarks.has(name.toLowerCase()) || (isQuestion && standsIn(text, name));
  const isReport = (name: string) => !isQuestion && steps.some((step) => step.includes(name));
  for (const { url } of tabs) {
    const address = parseAddress(url);
    if (!address || isLocalDevUrl(url)) continue;
    const readings = getWordOrigins(sessionId).readings.filter(({ source }) => originKeyOf(source) === originKeyOf(url));
    const named = readings.flatMap((reading) => Array.from(reading.text.matchAll(control), ([, kind = "", name = ""]) => ({ kind, name }))).filter(({ name }) => name !== signInButton && isNamed(name) && !isReport(name));
    const links = new Set(named.flatMap(({ kind, name }) => (kind === "link" ? [name] : [])));
    const names = [...new Set(named.flatMap(({ kind, name }) => (kind !== "link" || (isQuestion && links.size === 1) ? [name] : [])))];
    if (names.length > 0) return `If you press ${escapeOutsideText(someNames(names.map((name) => `“${name}”`), mostNames))} at ${hostOf(address)} yourself, nobody has checked what that does.`;
  }
  return "";
}

function standsIn(text: string, name: string): boolean {
  const isPart = (sign: string) => /[\p{L}\p{N}]/u.test(sign);
  for (let at = text.indexOf(name); at >= 0; at = text.indexOf(name, at + 1)) if (!isPart(text.charAt(at - 1)) && !isPart(text.charAt(at + name.length))) return true;
  return false;
}
