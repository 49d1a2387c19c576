import { soundsLikeDeed } from "#common/guards/deed-words.ts";
import { decoded } from "#common/text/decoded.ts";
import { withoutChance } from "#common/text/without-chance.ts";

const bankAccount = /(?<![\p{L}\p{N}])\p{Lu}{2}\d\d ?(?:\p{Lu}{4} ?)?\d{4}(?: ?\d{4})+/u;
/** "icon@2x.png" is a picture for dense screens. */
const mailAddress = /[^\s@/?&=]@(?!\d)[^\s@/?&=]+\.\p{L}{2,}/u;

/** Whether the address of a file says more than another site needs to give it: whose mail or bank account the page shows. */
export function namesSomebody(url: string): boolean {
  const text = decoded(url.replaceAll("+", " "));
  return bankAccount.test(text) || mailAddress.test(text.slice(text.indexOf("?") + 1 || text.length));
}

/**
 * Whether a file may only be asked for so that its own site does something: "/customers/7/delete.png", "/s.gif?o=3&i=9". `isShown`: whether the page has
 * a place for that picture.
 */
export async function mayBeOrder(url: string, isShown: () => Promise<boolean>): Promise<boolean> {
  const { pathname = "", search = "", searchParams = [] } = URL.parse(url) ?? {};
  const namesRecord = /\/[^/]*\d[^/]*\//.test(pathname);
  if (search === "" && !namesRecord) return false;
  const [first = "", ...others] = [...searchParams].map(([, value]) => value);
  // A size, or a version. Many a page fetches a picture before it makes a place for it.
  const saysMore = others.length > 0 || /\p{L}/u.test(withoutChance(first));
  return soundsLikeDeed(url) || (saysMore && !(await isShown()));
}
