import { soundsLikeDeed } from "#common/guards/deed-words.ts";
import { decoded } from "#common/text/decoded.ts";
import { withoutChance } from "#common/text/without-chance.ts";
import { tellsTime } from "../request-likeness.ts";

const bankAccount = /(?<![\p{L}\p{N}])\p{Lu}{2}\d\d ?(?:\p{Lu}{4} ?)?\d{4}(?: ?\d{4})+/u;
/** "icon@2x.png" is a picture for dense screens. */
const mailAddress = /[^\s@/?&=]@(?!\d)[^\s@/?&=]+\.\p{L}{2,}/u;

/** Whether the address of a file says more than another site needs to give it: whose mail or bank account the page shows. */
export function namesSomebody(url: string): boolean {
  const text = decoded(url.replaceAll("+", " "));
  return bankAccount.test(text) || mailAddress.test(text.slice(text.indexOf("?") + 1 || text.length));
}

/** "/customers/7/delete.png" */
const recordInPath = /\/[^/]*\d[^/]*\//;

/** Whether the address of a file says what is to be done, and with which record: "close.svg?v=2" is a sign on a button. */
export function namesOrder(url: string): boolean {
  const { pathname = "", search = "" } = URL.parse(url) ?? {};
  return soundsLikeDeed(`http://page/${search}`) || (recordInPath.test(pathname) && soundsLikeDeed(url));
}

/** What is known of the pictures of a page. */
interface PicturePlace {
  /** It has a place for this one. */
  isShown(): Promise<boolean>;
  /** Whether addresses of others name such a part, as for their size or version. */
  isUsual(part: string): boolean;
}

/** Whether a file may only be asked for so that its own site does something: "/customers/7/delete.png", "/s.gif?o=3&i=9". */
export async function mayBeOrder(url: string, { isShown, isUsual }: PicturePlace): Promise<boolean> {
  const { pathname = "", search = "", searchParams = [] } = URL.parse(url) ?? {};
  if (search === "" && !recordInPath.test(pathname)) return false;
  const [[name, value] = ["", ""], ...others] = [...searchParams];
  const isNumber = /^\d+$/.test(value || name) && !tellsTime(value || name, Date.now());
  // Many a page fetches a picture before it makes a place for it.
  const saysMore = others.length > 0 || /\p{L}/u.test(withoutChance(value)) || (isNumber && !isUsual(value && name));
  return soundsLikeDeed(url) || (saysMore && !(await isShown()));
}
