import { decoded } from "#common/text/decoded.ts";

/** Less of a text says too little: many an address holds "42". */
const shortest = 4;
const longest = 8;

export interface SentText {
  url: string;
  postData?: string | undefined;
}

/** What the agent has written into a page lately, in the spellings that addresses have. */
export class TypedTexts {
  #signs: readonly string[] = [];
  #wereThere = false;

  /** The beginnings are enough, and a page that sends each letter shows them, too. So are long numbers and addresses of mail. */
  note(texts: readonly string[]): void {
    this.#wereThere ||= texts.length > 0;
    const telling = texts.flatMap((text) => [text, ...(text.match(/\S*@\S+|\d[\d ./()-]{2,}\d/g) ?? [])]);
    this.#signs = telling.filter((text) => plain(text).length >= shortest).flatMap((text) => [plain(text).slice(0, longest), ...encoded(text, longest)]);
  }

  /** A page can keep them for later. */
  get wereThere(): boolean {
    return this.#wereThere;
  }

  areIn(sent: SentText): boolean {
    return areSignsIn(sent, this.#signs);
  }
}

/** By which a whole text is found. */
export function signsOf(text: string): string[] {
  return [plain(text), text.toLowerCase(), ...encoded(text)].filter((sign) => sign.length >= shortest);
}

export function areSignsIn({ url, postData = "" }: SentText, signs: readonly string[]): boolean {
  if (signs.length === 0) return false;
  const sent = `${url} ${postData}`;
  const spellings = [plain(sent), sent.toLowerCase(), decoded(sent).replaceAll("-", "+").replaceAll("_", "/")];
  return signs.some((sign) => spellings.some((spelling) => spelling.includes(sign)));
}

/** Without signs and spaces, which each page writes in its own way. */
function plain(text: string): string {
  const decodedTwice = [1, 2].reduce((rest) => rest.replace(/(?:%[\da-f]{2})+/gi, decoded), text);
  return decodedTwice.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, "");
}

/** In hex, and in base64 behind any other text. */
function encoded(text: string, most?: number): string[] {
  const bytes = Buffer.from(text.trim()).subarray(0, most);
  const shifted = [0, 1, 2].map((shift) => {
    const letters = Buffer.concat([Buffer.alloc(shift), bytes]).toString("base64");
    // Those at the ends also depend on what stands beside the text.
    return letters.slice(shift && shift + 1, Math.floor(((shift + bytes.length) * 8) / 6));
  });
  return [bytes.toString("hex"), ...shifted];
}
