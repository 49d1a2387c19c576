import { plainly } from "../text/plainly.ts";
import { expandSearchTerm, tokenizeForSearch } from "./search-terms.ts";

interface Place {
  from: number;
  to: number;
}

/** In characters: what stands so close together belongs together. */
const nearby = 115;

/** Where the query stands in a text, or else the word at which most of what it is about begins. */
export function findPlace(text: string, query: string): Place | undefined {
  const from = plainly(text).indexOf(plainly(query));
  if (from >= 0) return { from, to: from + query.length };
  const meant = new Map(tokenizeForSearch(query).flatMap((token) => expandSearchTerm(token).map((term) => [term, token] as const)));
  const places = [...text.matchAll(/[\p{L}\p{M}\p{N}'’]+/gu)].flatMap(({ 0: word, index }) => {
    const [token] = tokenizeForSearch(word).flatMap((term) => meant.get(term) ?? []);
    return token ? [{ from: index, to: index + word.length, token }] : [];
  });
  let best: { place: Place; count: number } | undefined;
  for (const [index, place] of places.entries()) {
    const near = new Set<string>();
    for (let next = index; next < places.length; next++) {
      const other = places[next];
      if (!other || other.from >= place.from + nearby) break;
      near.add(other.token);
    }
    if (near.size > (best?.count ?? 0)) best = { place, count: near.size };
  }
  return best?.place;
}
