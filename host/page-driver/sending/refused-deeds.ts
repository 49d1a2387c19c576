import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { publicSite } from "#common/net/public-site.ts";
import { decoded } from "#common/text/decoded.ts";
import { withoutChance } from "#common/text/without-chance.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { placeOf } from "./request-likeness.ts";

type Sent = Pick<HeldRequest, "method" | "url" | "body">;

interface Refused {
  request: Sent;
  /** The site of the page that wanted to send it. */
  pageSite: string;
  /** The code by which that page has tried it unasked, at another site: "" for what came of a press. */
  triedBy: string;
  /** The owner works there since, and may do it himself: only that code may not. */
  isLeftToOwner: boolean;
}

const mostKept = 100;
/** Fewer words stand in many a request by chance. */
const fewestWords = 3;

/**
 * What the owner, or a look, has refused. Some pages keep it, and send it later: by a timer, when they load, from another tab, or from a worker.
 */
class RefusedDeeds {
  #refused: readonly Refused[] = [];
  readonly #listeners = new Set<() => void>();

  /** Gives back what ends it. */
  onChange(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  /** `pageCode`: what has sent it in a page where nobody had done anything. */
  add(request: HeldRequest, pageCode = ""): void {
    const pageSite = publicSite(request.page);
    const triedBy = pageSite === publicSite(request.url) ? "" : pageCode;
    this.#change([...this.#refused, { request, pageSite, triedBy, isLeftToOwner: false }].slice(-mostKept));
  }

  /** `isForFile`: a script asks for a picture or the like, of which the page only wants its site to hear. */
  include(request: Sent, isForFile = false): boolean {
    return this.#refused.some(({ request: refused, isLeftToOwner }) => !isLeftToOwner && isAgain(request, refused, isForFile));
  }

  /** Whether a page tries again by itself what only the owner may do there. `findCode` tells what sends it. */
  async areTriedByPage(request: Sent, findCode: () => Promise<string>): Promise<boolean> {
    const left = this.#refused.filter(({ request: refused, isLeftToOwner }) => isLeftToOwner && isAgain(request, refused));
    const code = left.length > 0 && (await findCode());
    return left.some(({ triedBy }) => triedBy === code);
  }

  /** Whether its address names another record than each refused one does: "/slot/5" after "/slot/4". */
  namesOther(request: Sent): boolean {
    const pathOf = ({ url }: Sent) => URL.parse(url)?.pathname;
    return this.#refused.every((refused) => !isAgain(request, refused.request) || pathOf(request) !== pathOf(refused.request));
  }

  areOf(isSite: (site: string) => boolean): boolean {
    return this.#refused.some(({ pageSite }) => isSite(pageSite));
  }

  /** Somebody has allowed it after all. */
  delete(request: Sent): void {
    this.#change(this.#refused.filter((refused) => !isAgain(request, refused.request)));
  }

  /** The owner works there himself. */
  forgetSites(isSite: (site: string) => boolean): void {
    const left = this.#refused.filter(({ pageSite, triedBy }) => triedBy || !isSite(pageSite));
    this.#change(left.map((refused) => (refused.isLeftToOwner || !isSite(refused.pageSite) ? refused : { ...refused, isLeftToOwner: true })));
  }

  #change(refused: readonly Refused[]): void {
    if (refused.length === this.#refused.length && refused.every((deed, index) => deed === this.#refused[index])) return;
    this.#refused = refused;
    for (const listener of this.#listeners) listener();
  }
}

export const refusedDeeds = new RefusedDeeds();

/** Whether a request carries what was refused, perhaps among other things. At the same place, a second try may have other numbers. */
function isAgain(request: Sent, refused: Sent, isForFile = false): boolean {
  if (publicSite(request.url) !== publicSite(refused.url) || (request.method === "GET" && refused.method !== "GET" && !isForFile)) return false;
  const now = new Set(wordsOf(request));
  const all = wordsOf(refused);
  const telling = all.filter((word) => /\p{L}/u.test(word));
  if (placeOf(request) === placeOf(refused)) return (telling.length > 0 ? telling : all).every((word) => now.has(word));
  return all.length >= fewestWords && all.every((word) => now.has(word));
}

/** Without times and names made by chance: those are new in each try. */
export function wordsOf({ method, url, body }: Sent): string[] {
  const { pathname = "", search = "" } = URL.parse(url) ?? {};
  const text = decoded(`${method === "DELETE" ? method : ""} ${pathname} ${search} ${body}`).replace(/\d{4}-\d\d-\d\dT[\d:.]+Z?|\d{10,}/g, " ");
  return wordsIn(text.replace(/[\w-]{10,}/g, withoutOnlyChance));
}

function withoutOnlyChance(name: string): string {
  return withoutChance(name) === "…" ? " " : name;
}
