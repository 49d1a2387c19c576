import { isSlipOf } from "#common/text/is-slip-of.ts";
import { thingsCalled } from "#common/text/meant-by-name.ts";
import { plainName } from "#common/text/plainly.ts";
import { wordsIn } from "#common/text/words-in.ts";

/**
 * Those that a name can mean: by their ids, or as they are called. Where nobody has said what it is, only the beginning of a name that the
 * owner has given will do.
 */
export function findNamed<Item extends { id: string; isOfficial?: boolean | undefined }>(
  items: readonly Item[], name: string, namesOf: (item: Item) => string[], isSaid = true,
): Item[] {
  const byId = items.filter(({ id }) => id.toLowerCase() === name.trim().toLowerCase());
  if (byId.length > 0) return byId;
  if (isSaid) {
    const known = thingsCalled(items, name, namesOf);
    const typed = plainName(name).trim();
    const near = known.length > 0 ? [] : items.filter((item) => namesOf(item).map(plainName).some((own) => [own.trim(), ...wordsIn(own)].some((one) => isSlipOf(one, typed))));
    // The owner reads whom the command took, and can take it back.
    return near.length === 1 ? near : known;
  }
  const asWords = (text: string) => wordsIn(plainName(text)).join(" ");
  const wanted = asWords(name);
  const hasOwn = (isIt: (own: string) => boolean) => items.filter((item) => wanted !== "" && namesOf(item).some((own) => isIt(asWords(own))));
  const called = hasOwn((own) => own === wanted);
  return called.length > 0 ? called : hasOwn((own) => own.startsWith(`${wanted} `)).filter(({ isOfficial }) => !isOfficial);
}
