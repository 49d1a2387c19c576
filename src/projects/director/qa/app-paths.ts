import { saysNothing } from "#common/text/says-nothing.ts";

const localAddress = /https?:\/\/(?:localhost|127\.0\.0\.1|\[::1\])(?::\d+)?(?:\/[^\s)\]`"'<>,;*]*)?/gi;

/** Addresses of servers on this computer that a text names. */
export function localAddressesIn(text: string): string[] {
  return (text.match(localAddress) ?? []).map(withoutPunctuation);
}

/** Where a path may begin in a text: plans print it in bold, or put it into a table. */
export const pathStart = "(?<=(?:^|[\\s(`\"'|])\\*{0,2})";

/** What the parts of a path hold, for a pattern that knows letters such as "ä". */
export const pathLetters = "\\p{L}\\p{M}\\w-";

/** Paths that a text names, such as "/clients/new?tab=notes", if they begin with one of the words. */
export function appPathsIn(text: string, firstWords: readonly string[]): string[] {
  const path = new RegExp(`${pathStart}/(?:${firstWords.join("|")})(?![${pathLetters}])(?:/[.%${pathLetters}]+)*(?:\\?[\\w=&%-]*)?`, "giu");
  return (text.match(path) ?? []).map(withoutPunctuation);
}

/** Instead of a list of them. */
const everyRoute = /^(?:all|any)$/i;

/** A list of routes as programs and models write it: "/cart, /checkout", "GET /cart", "`/cart` (the new total)". */
export function routesNamed(entries: readonly string[]): string[] {
  return entries.flatMap((entry) => entry.split(/(?<!\?\S*)[,;\n]/)).flatMap((entry) => {
    const words = entry.split(/\s+/).map((word) => withoutPunctuation(word.replace(/^[`"'*(-]+/, "").replace(/\*+$/, ""))).filter((word) => word && !saysNothing(word) && !everyRoute.test(word));
    const addresses = words.filter((word) => /^(?:\/|https?:|localhost)/i.test(word));
    return addresses.length > 0 || words.length > 1 ? addresses : words;
  });
}

/** What ends the sentence, not the address. */
function withoutPunctuation(address: string): string {
  return address.replace(/[.,;:!?`)"']+$/, "");
}
