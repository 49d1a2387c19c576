import type { Protocol } from "devtools-protocol";
import { withoutChance } from "#common/text/without-chance.ts";

/** The browser sets these itself. */
const ofBrowser = /^(?:accept-encoding|access-control-.*|connection|content-length|cookie|dnt|host|origin|priority|purpose|referer|save-data|sec-.*|upgrade-.*|user-agent|x-client-data)$/i;
const format = String.raw`(?:application|font|image|multipart|text|\*)\/(?:\*|(?:ld\+)?json|(?:xhtml\+|svg\+)?xml|apng|avif|css|csv|event-stream|form-data|gif|html|javascript|jpeg|jxl|octet-stream|pdf|plain|png|signed-exchange|webp|x-www-form-urlencoded)(?:;\s*(?:q=[01.]+\d?|v=b\d|charset=utf-8|boundary=[^;,\s]+))*`;
/** In all languages of the web: a format, a language, and whether an old answer will do. */
const usualValues: readonly (readonly [name: RegExp, value: RegExp])[] = [
  [/^(?:accept|content-type)$/i, new RegExp(`^${format}(?:,\\s*${format})*$`, "i")],
  [/^(?:accept|content)-language$/i, /^(?:(?:[a-z]{2,3}(?:-[a-z]{2}|-[a-z]{4})?|\*)(?:;\s*q=[01.]+\d?)?(?:,\s*|$))+$/i],
  [/^(?:cache-control|pragma)$/i, /^(?:no-cache|no-store|max-age=0)$/i],
  [/^range$/i, /^bytes=(?:0|[1-9]\d{0,9})?-(?:0|[1-9]\d{0,9})?$/i],
  [/^x-requested-with$/i, /^XMLHttpRequest$/],
];
/** "Bearer eyJhb…": nobody signs in with less. */
const shortestKey = 12;
/** There, a mere code says what is done. */
const namesDeed = /action|command|destination|function|method|operation|target/i;
const longestCode = 200;
/** A time, or what a server counts. */
const longestNumber = 6;

/** What a script has set beside the address and the content, where that can say what a request does: "x-http-method-override: delete", "x-view: 9". */
export function tellingHeaders(headers: Protocol.Network.Headers = {}): string {
  const isUsual = (name: string, value: string) => ofBrowser.test(name) || usualValues.some(([names, values]) => names.test(name) && values.test(value));
  const telling = Object.entries(headers).filter(([name, value]) => !isUsual(name, value)).flatMap(([name, value]) => {
    const isKey = /^authorization$/i.test(name) && value.replace(/^\w+\s+/, "").length >= shortestKey;
    const said = isKey ? "" : namesDeed.test(name) ? value : withoutCodes(value);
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
