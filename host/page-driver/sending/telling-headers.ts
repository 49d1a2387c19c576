import type { Protocol } from "devtools-protocol";
import { withoutChance } from "#common/text/without-chance.ts";

/** Set by the browser itself, or they only say who asks. */
const usual = /^(?:accept|authorization|cache-control|connection|content-|cookie|dnt|host$|if-|origin|pragma|priority|purpose|range|referer|save-data|sec-|upgrade|user-agent|x-client-data|x-requested-with)/i;
/** There, a mere code says what is done. */
const namesDeed = /action|command|destination|function|method|operation|target/i;
const longestCode = 200;
/** A time, or what a server counts. */
const longestNumber = 6;

/** What a script has set beside the address and the content, where that can say what a request does: "x-http-method-override: delete", "x-view: 9". */
export function tellingHeaders(headers: Protocol.Network.Headers = {}): string {
  const telling = Object.entries(headers).filter(([name]) => !usual.test(name)).flatMap(([name, value]) => {
    const said = namesDeed.test(name) ? value : withoutCodes(value);
    return said ? [`${name.toLowerCase()}: ${said.slice(0, longestCode)}`] : [];
  });
  return telling.sort().join("\n");
}

/** Keys and traces are new with each sign-in or request. */
function withoutCodes(value: string): string {
  const words = value.split(/[^\w-]+/).filter(Boolean).map((word) => (withoutChance(word) === "…" ? "…" : word));
  // A key of many signs may end in a few letters.
  const isKey = words.includes("…") && !words.some((word) => /^[A-Z]?[a-z]{2,}$/.test(word));
  const areCodes = /^https?:/i.test(value) || isKey || words.some((word) => word.length > 30) || words.every((word) => /^\d+$/.test(word) && word.length > longestNumber);
  return areCodes ? "" : words.join(" ");
}
