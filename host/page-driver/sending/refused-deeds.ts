import { crc32 } from "node:zlib";
import { z } from "zod";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { publicSite } from "#common/net/public-site.ts";
import { decoded } from "#common/text/decoded.ts";
import { withoutChance } from "#common/text/without-chance.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { placeOf } from "./request-likeness.ts";

type Sent = Pick<HeldRequest, "method" | "url" | "body">;

/** A deed that can be known again, and not be read: what was refused may hold a password, and outlasts the studio. */
interface KnownDeed {
  site: string;
  isAsking: boolean;
  place: string;
  path: string;
  words: string[];
  /** Those with letters. */
  telling: string[];
}

interface Refused {
  deed: KnownDeed;
  /** The site of the page that wanted to send it. */
  pageSite: string;
  /** The code by which that page has tried it unasked, at another site: "" for what came of a press. */
  triedBy: string;
  /** The owner works there since, and may do it himself: only that code may not. */
  isLeftToOwner: boolean;
}

export const refusedSchema: z.ZodType<Refused> = z.object({
  deed: z.object({ site: z.string(), isAsking: z.boolean(), place: z.string(), path: z.string(), words: z.array(z.string()), telling: z.array(z.string()) }),
  pageSite: z.string(),
  triedBy: z.string(),
  isLeftToOwner: z.boolean(),
});

const mostKept = 100;
/** Fewer words stand in many a request by chance. */
const fewestWords = 3;

/**
 * What the owner, or a look, has refused. Some pages keep it, and send it later: by a timer, when they load, from another tab, or from a worker.
 */
class RefusedDeeds {
  #refused: readonly Refused[] = [];
  readonly #listeners = new Set<() => void>();

  get all(): readonly Refused[] {
    return this.#refused;
  }

  /** To be called with those of the last time. */
  restore(refused: readonly Refused[]): void {
    this.#change([...refused, ...this.#refused].slice(-mostKept));
  }

  /** Gives back what ends it. */
  onChange(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  /** `pageCode`: what has sent it in a page where nobody had done anything. */
  add(request: Sent & Pick<HeldRequest, "page">, pageCode = ""): void {
    const pageSite = publicSite(request.page);
    const triedBy = pageSite === publicSite(request.url) ? "" : pageCode;
    this.#change([...this.#refused, { deed: knownDeed(request), pageSite, triedBy, isLeftToOwner: false }].slice(-mostKept));
  }

  /** `isForFile`: a script asks for a picture or the like, of which the page only wants its site to hear. */
  include(request: Sent, isForFile = false): boolean {
    return this.#triesOf(request, isForFile).some(({ isLeftToOwner }) => !isLeftToOwner);
  }

  /** Whether a page tries again by itself what only the owner may do there. `findCode` tells what sends it. */
  async areTriedByPage(request: Sent, findCode: () => Promise<string>): Promise<boolean> {
    const left = this.#triesOf(request).filter(({ isLeftToOwner }) => isLeftToOwner);
    const code = left.length > 0 && (await findCode());
    return left.some(({ triedBy }) => triedBy === code);
  }

  /** Whether its address names another record than each refused one does: "/slot/5" after "/slot/4". */
  namesOther(request: Sent): boolean {
    const { path } = knownDeed(request);
    return this.#triesOf(request).every(({ deed }) => deed.path !== path);
  }

  areOf(isSite: (site: string) => boolean): boolean {
    return this.#refused.some(({ pageSite }) => isSite(pageSite));
  }

  /** Somebody has allowed it after all. */
  delete(request: Sent): void {
    const allowed = new Set(this.#triesOf(request));
    this.#change(this.#refused.filter((refused) => !allowed.has(refused)));
  }

  /** The owner works there himself. */
  forgetSites(isSite: (site: string) => boolean): void {
    const left = this.#refused.filter(({ pageSite, triedBy }) => triedBy || !isSite(pageSite));
    this.#change(left.map((refused) => (refused.isLeftToOwner || !isSite(refused.pageSite) ? refused : { ...refused, isLeftToOwner: true })));
  }

  /** What a request tries again. */
  #triesOf(request: Sent, isForFile = false): Refused[] {
    if (this.#refused.length === 0) return [];
    const now = knownDeed(request);
    const words = new Set(now.words);
    return this.#refused.filter(({ deed }) => isAgain(now, words, deed, isForFile));
  }

  #change(refused: readonly Refused[]): void {
    if (refused.length === this.#refused.length && refused.every((deed, index) => deed === this.#refused[index])) return;
    this.#refused = refused;
    for (const listener of this.#listeners) listener();
  }
}

export const refusedDeeds = new RefusedDeeds();

/** Whether a request carries what was refused, perhaps among other things. At the same place, a second try may have other numbers. */
function isAgain(now: KnownDeed, words: ReadonlySet<string>, refused: KnownDeed, isForFile: boolean): boolean {
  if (now.site !== refused.site || (now.isAsking && !refused.isAsking && !isForFile)) return false;
  if (now.place === refused.place) return (refused.telling.length > 0 ? refused.telling : refused.words).every((word) => words.has(word));
  return refused.words.length >= fewestWords && refused.words.every((word) => words.has(word));
}

function knownDeed(request: Sent): KnownDeed {
  const words = wordsOf(request);
  const { pathname = "" } = URL.parse(request.url) ?? {};
  return {
    site: publicSite(request.url), isAsking: request.method === "GET", place: sumOf(placeOf(request)), path: sumOf(pathname),
    words: words.map(signOf), telling: words.filter((word) => /\p{L}/u.test(word)).map(signOf),
  };
}

/** So short that the same text is known again among others, and thousands of others would have it, too. */
function signOf(text: string): string {
  return (crc32(text) & 0xffff).toString(36);
}

function sumOf(text: string): string {
  return crc32(text).toString(36);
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
