import { plainName } from "#common/text/plainly.ts";
import { wordsIn } from "#common/text/words-in.ts";

/**
 * Those that a name can mean: by their ids, their names, or whole words of these, for "talk to her" is not for the Researcher.
 * Where nobody has said what it is, only the beginning of a name that the owner has given will do.
 */
export function findNamed<Item extends { id: string; isOfficial?: boolean | undefined }>(
  items: readonly Item[], name: string, namesOf: (item: Item) => string[], isSaid = true,
): Item[] {
  const wanted = wordsIn(plainName(name)).join(" ");
  if (!wanted) return [];
  const hasName = (isIt: (own: string) => boolean) => (item: Item) => namesOf(item).some((own) => isIt(wordsIn(plainName(own)).join(" ")));
  const called = items.filter((item) => item.id.toLowerCase() === name.trim().toLowerCase() || hasName((own) => own === wanted)(item));
  if (called.length > 0) return called;
  const isPart = hasName((own) => (isSaid ? ` ${own} `.includes(` ${wanted} `) : own.startsWith(`${wanted} `)));
  return items.filter((item) => (isSaid || !item.isOfficial) && isPart(item));
}
