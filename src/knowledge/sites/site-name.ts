import { shownAddress } from "#common/net/shown-address.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";

const shortestName = 4;

/** Whether a text calls the site by its name alone: "teapot" or "GetTeapot" for "app.getteapot.com". */
export function isSiteNamedIn(text: string, domain: string): boolean {
  const name = shownAddress(domain.toLowerCase()).replace(/^(?:secure|app|www)\./, "").replace(/\.(?:com|org|net|io|co)$/, "").replace(/^get/, "");
  return name.length >= shortestName && holds(text, name, "(?<![\\w@])(?:get)?", "(?!\\w)");
}

/** Whether a text holds the site's address: "fedex.com" doesn't hold "x.com". */
export function isSiteAddressIn(text: string, domain: string): boolean {
  return holds(text, shownAddress(domain.toLowerCase()), "(?<![\\w@-])", "(?![\\w-]|\\.\\w)");
}

/** Most texts hold no such name at all, and a thousand sites are looked for. */
function holds(text: string, name: string, before: string, after: string): boolean {
  const words = text.toLowerCase();
  return words.includes(name) && new RegExp(before + escapePattern(name) + after).test(words);
}
