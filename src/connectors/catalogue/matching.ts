import { escapePattern } from "#common/text/escape-pattern.ts";
import { mailAddress } from "#common/text/mail-address.ts";
import type { AppConnector } from "./connector-types.ts";
import { buildConnectorCatalog } from "./connector-catalog.ts";

/** Ids and names that are also everyday words. */
const everydayWords = new Set([
  "google", "meta", "facebook", "open", "auto", "cloud", "live", "data", "make", "close", "front", "monday", "wave", "clay", "drip", "zoom", "loom", "float",
  "harvest", "bench", "pilot", "linear", "frame", "pitch", "coda", "tally", "buffer", "later", "hive", "shortcut", "plain", "folk", "drift", "crisp", "square",
  "toast", "deputy", "rippling", "deel", "wise",
]);
const aboutMetaPages = /\b(?:meta\s+business|business\s+suite|lead\s+ads|facebook\s+ads|ad\s+manager|meta_pages|business\.facebook\.com)\b/i;

interface Signs {
  /** The portal's host without what stands before a company's name. */
  core: string;
  portal: string;
  id: RegExp | null;
  name: RegExp | null;
}

/** Patterns are made once for each connector. */
const signs = new WeakMap<AppConnector, Signs>();

/** The connector that a prompt is about, or else the page: the first that fits. */
export function findConnectorForTextOrUrl(prompt: string, address = ""): AppConnector | null {
  const text = prompt.replace(mailAddress, " ").toLowerCase();
  if (!text && !address) return null;
  const host = /^https?:\/\//i.test(address) ? hostOf(address).replace(/^(?:www|m|web|mobile|secure|app)\./, "") : "";
  const catalogue = buildConnectorCatalog().filter(({ id }) => id !== "meta_pages" || aboutMetaPages.test(`${text} ${address}`));
  const isNamed = (connector: AppConnector) => {
    const { portal, id, name } = signsOf(connector);
    return (portal !== "" && text.includes(portal)) || id?.test(text) === true || (!host && name?.test(text) === true);
  };
  const isOpen = (connector: AppConnector) => {
    const { core } = signsOf(connector);
    return host !== "" && core !== "" && (host === core || host.endsWith(`.${core}`) || core.endsWith(`.${host}`));
  };
  return catalogue.find(isNamed) ?? catalogue.find(isOpen) ?? null;
}

function signsOf(connector: AppConnector): Signs {
  const known = signs.get(connector);
  if (known) return known;
  const { id, name, tier, oauthPortalUrl = "" } = connector;
  // The owner may have called an app "Garden Planner", and speaks of his garden as well.
  const words = name.split(/[\s—–-]+/).slice(0, tier === "custom_generated" ? undefined : 1);
  // "QuickBooks" is "quick books" for many.
  const called = words.join("_").replace(/(?<=[a-z])(?=[A-Z])/g, "_").toLowerCase();
  const portal = hostOf(oauthPortalUrl).replace(/^www\./, "");
  const made = { portal, core: portal.replace(/^(?:secure|app|m|web)\./, ""), id: wordPattern(id, 4), name: wordPattern(called, 5) };
  signs.set(connector, made);
  return made;
}

function wordPattern(word: string, shortest: number): RegExp | null {
  if (word.length < shortest || everydayWords.has(word)) return null;
  const literal = escapePattern(word).replaceAll("_", "[_ ]?");
  return new RegExp(`(?<![\\p{L}\\p{N}_])${literal}(?![\\p{L}\\p{N}_])`, "iu");
}

function hostOf(address: string): string {
  return URL.parse(address)?.hostname.toLowerCase() ?? "";
}
