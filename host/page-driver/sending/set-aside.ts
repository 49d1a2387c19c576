import { createHash } from "node:crypto";
import { setTimeout as sleep } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import { z } from "zod";
import { keepNewest, setNewest } from "#common/keep-newest.ts";
import { publicSite } from "#common/net/public-site.ts";
import { decoded } from "#common/text/decoded.ts";
import { withoutChance } from "#common/text/without-chance.ts";
import type { DevToolsSession } from "../../browser/page-session.ts";
import { ContentReader, readCache, readStore } from "./kept/stored-contents.ts";
import { leavesOf } from "./leaves-of.ts";
import type { SentRequest } from "./request-likeness.ts";
import { areSignsIn, signsOf } from "./typed-texts.ts";

/** Something that outlives its page. */
export interface Kept {
  /** "the browser's storage, draft" */
  place: string;
  value: string;
  /** A look has let a page go on that could send it. */
  isSeen?: boolean | undefined;
  /** The step is over that somebody would have looked at: the studio has ended since, or the owner has gone on there. */
  isLeftOver?: boolean | undefined;
  /** Makes it as it was before the press, where the browser lets anybody do so. */
  putBack?: ((kept: Kept) => Promise<void>) | undefined;
}

export const keptSchema: z.ZodType<Omit<Kept, "putBack">> = z.object({ place: z.string(), value: z.string(), isSeen: z.boolean().optional(), isLeftOver: z.boolean().optional() });

const [mostSites, mostKept, mostSettings, longestShown, shortestCode, fewestTelling] = [100, 200, 5000, 300, 16, 10];
/** By then, the browser has told of a change, and of what the page has made of it. */
const newsMs = 300;
const time = /^(?:\d{4}-\d\d-\d\d.*|\d{10}|\d{13})$/;

/**
 * What pages have left in the browser because of a press. Many an app works offline first, and sends that only as its next page loads, when it looks
 * like the page's own.
 */
class SetAside {
  readonly #bySite = new Map<string, Map<string, Kept>>();
  /** What pages also keep without a press, and what a look has let stand. */
  readonly #settings = new Set<string>();
  /** To be called when there is something else than before. */
  onChange = (): void => {};

  /**
   * To be called for the page and its frames. `isPressed` tells whether a press may be what changes something, `mayHaveKept` whether that has told
   * nothing so far: else a code may be the site's answer.
   */
  hear(session: DevToolsSession, isPressed: () => boolean, mayHaveKept = isPressed): void {
    const note = (page: string, kept: Kept, isOfPress: boolean) => this.note(page, kept, isOfPress && (mayHaveKept() || !isCode(kept.value)));
    session.on("Page.frameNavigated", ({ frame: { securityOrigin: origin } }) => {
      if (!origin.startsWith("http")) return;
      session.send("Storage.trackIndexedDBForOrigin", { origin }).catch(() => {});
      session.send("Storage.trackCacheStorageForOrigin", { origin }).catch(() => {});
    });
    const contents = new ContentReader();
    const readAndNote = (page: string, place: string, read: () => Promise<string>) => {
      void contents.read(`${page} ${place}`, isPressed(), read, (value, isOfPress) => note(page, { place, value }, isOfPress));
    };
    session.on("Storage.indexedDBContentUpdated", (store) => {
      readAndNote(store.origin, `a database, ${store.databaseName} ${store.objectStoreName}`, () => readStore(session, store));
    });
    session.on("Storage.cacheStorageContentUpdated", (cache) => {
      readAndNote(cache.origin, `a cache, ${cache.cacheName}`, () => readCache(session, cache));
    });
    session.send("DOMStorage.enable").catch(() => {});
    const noteItem = (storageId: Protocol.DOMStorage.StorageId, key: string, value: string, before = "") => {
      const { securityOrigin: page = storageId.storageKey ?? "" } = storageId;
      const place = `the browser's storage, ${key}`;
      const putBack = async ({ value: left }: Kept) => {
        const { entries } = await session.send("DOMStorage.getDOMStorageItems", { storageId });
        // The page may have gone on with it.
        if (!entries.some(([name, now]) => name === key && now === left)) return;
        this.#addSetting(settingOf(publicSite(page), { place, value: before }));
        await (before ? session.send("DOMStorage.setDOMStorageItem", { storageId, key, value: before }) : session.send("DOMStorage.removeDOMStorageItem", { storageId, key }));
      };
      note(page, { place, value, putBack }, isPressed());
    };
    session.on("DOMStorage.domStorageItemAdded", ({ storageId, key, newValue }) => noteItem(storageId, key, newValue));
    session.on("DOMStorage.domStorageItemUpdated", ({ storageId, key, newValue, oldValue }) => noteItem(storageId, key, newValue, oldValue));
    session.on("DOMStorage.domStorageItemRemoved", ({ storageId, key }) => noteItem(storageId, key, ""));
  }

  /** By site. */
  get all(): [string, Kept[]][] {
    return [...this.#bySite].map(([site, kept]) => [site, [...kept.values()]]);
  }

  /** To be called with what was there as the studio ended. */
  restore(all: readonly (readonly [string, readonly Kept[]])[]): void {
    for (const [site, kept] of all) this.#bySite.set(site, new Map(kept.map((each) => [each.place, { ...each, isLeftOver: !each.isSeen }])));
  }

  /** Whether pages of such sites may send by themselves what nobody has looked at before the studio ended. */
  haveLeftOver(isSite: (site: string) => boolean): boolean {
    return [...this.#bySite].some(([site, kept]) => isSite(site) && [...kept.values()].some(isLeftOver));
  }

  /** `value` is "" for what is there no longer. */
  note(page: string, { place, value, putBack }: Kept, isOfPress: boolean): void {
    const site = publicSite(page);
    const setting = settingOf(site, { place, value });
    const kept = this.#bySite.get(site) ?? new Map<string, Kept>();
    // The next page may take it out, or write it anew, before it sends it.
    if (!isOfPress) return kept.has(place) ? undefined : this.#addSetting(setting);
    if (kept.get(place)?.value === value) return;
    if (value === "" || this.#settings.has(setting)) kept.delete(place);
    else setNewest(kept, place, { place, value, putBack: kept.get(place)?.putBack ?? putBack }, mostKept);
    if (kept.size > 0) setNewest(this.#bySite, site, kept, mostSites);
    else this.#bySite.delete(site);
    this.onChange();
  }

  /** Whether a request tells what a press has kept. Once a look has seen that, as with the order of a list, the page may ask by it, but not say it. */
  include(request: SentRequest): boolean {
    const kept = request.method === "GET" ? this.unseenAt(request.url) : this.#keptAt(request.url);
    return kept.some((each) => tells(request, each));
  }

  /** Whether a request tells what was left over, if only the numbers of records that the next page was to change. */
  includeLeftOver(request: SentRequest): boolean {
    const names = (each: Kept) => request.method !== "GET" && /[\p{L}\p{N}]{2}/u.test(each.value) && tellsAll(request, each);
    return this.#keptAt(request.url).some((each) => isLeftOver(each) && (tells(request, each) || names(each)));
  }

  /** What nobody has seen yet. While there is some, all that the site's next pages tell as they load may be the deed. */
  unseenAt(url: string): Kept[] {
    return this.#keptAt(url).filter(({ isSeen }) => !isSeen);
  }

  /** To be called with what a look was shown, and has let stand. */
  noteSeen(url: string, seen: readonly Kept[]): void {
    for (const kept of seen) {
      kept.isSeen = true;
      this.#addSetting(settingOf(publicSite(url), kept));
    }
    if (seen.length > 0) this.onChange();
  }

  /** To be called with what nobody has asked for. What the page keeps elsewhere than in its storage stays, and so does what it writes there again. */
  async putBack(unwanted: readonly Kept[]): Promise<void> {
    await Promise.all(unwanted.map((kept) => kept.putBack?.(kept).catch(() => {})));
    await sleep(newsMs, undefined, { ref: false });
  }

  /** To be called for what was allowed. */
  noteSent(request: SentRequest): void {
    const kept = this.#bySite.get(publicSite(request.url));
    const before = kept?.size;
    for (const each of kept?.values() ?? []) if (tells(request, each) || tellsAll(request, each)) kept?.delete(each.place);
    if (kept?.size !== before) this.onChange();
  }

  /** The owner has pressed something there, which isn't a yes to what nobody has seen: no next page may send that by itself. */
  leaveOver(isSite: (site: string) => boolean): void {
    for (const [site, kept] of this.#bySite) if (isSite(site)) for (const each of kept.values()) each.isLeftOver = !each.isSeen;
    this.onChange();
  }

  /** The owner works there himself. */
  forgetSites(isSite: (site: string) => boolean): void {
    for (const site of this.#bySite.keys()) if (isSite(site)) this.#bySite.delete(site);
    this.onChange();
  }

  #keptAt(url: string): Kept[] {
    return [...(this.#bySite.get(publicSite(url))?.values() ?? [])];
  }

  #addSetting(setting: string): void {
    this.#settings.add(setting);
    keepNewest(this.#settings, mostSettings);
  }
}

export const setAside = new SetAside();

function isLeftOver({ isSeen, isLeftOver: isOfLastTime }: Kept): boolean {
  return isOfLastTime === true && !isSeen;
}

const cookie = "a cookie, ";

export function placeOfCookie(name: string): string {
  return cookie + name;
}

/** The name of a cookie, which leaves with the next request. */
export function cookieOf({ place }: Kept): string | undefined {
  return place.startsWith(cookie) ? place.slice(cookie.length) : undefined;
}

/** For the look. Codes say nothing to it, and may be keys. */
export function describeKept({ place, value }: Kept): string {
  const shown = value.split(/([^\w-]+)/).map((word) => (word.length >= shortestCode ? withoutChance(word) : word)).join("");
  return `A press has left this in ${place}: ${shown.slice(0, longestShown)}`;
}

/** Such as what a site answers to whoever signs in. */
export function isCode(value: string): boolean {
  const words = value.match(/[\w-]+/g) ?? [];
  return value.length >= shortestCode && words.every((word) => withoutChance(word) === "…" || !/\p{L}{3}/u.test(word));
}

/** Equal for what differs only in the time. */
function settingOf(site: string, { place, value }: Kept): string {
  const timeless = value.replace(/\d{4}-\d\d-\d\dT[\d:.]+Z?|\d{10,}(?:\.\d+)?/g, "…");
  return createHash("sha256").update([site, place, timeless].join("\n")).digest("base64");
}

/** Whether a request says some of it. */
export function tells(request: SentRequest, { value }: Kept): boolean {
  const sent = new Set(textsIn(request));
  const texts = leavesOf(value);
  // Numbers and codes are in most requests, and so are single letters.
  if (texts.some((text) => /\p{L}{3}/u.test(text) && withoutChance(text) !== "…" && sent.has(text))) return true;
  // It may be the whole address, "/api/cancel?room=7", or all that such a one lacks.
  return request.method === "GET" && [value, ...texts].some((text) => spellsOut(request, text) || (/^\d{1,9}$/.test(text) && sent.has(text)));
}

/** Whether an address holds as much as a telephone number, however it is written there: it may have been typed, and never sent. */
function spellsOut({ url }: SentRequest, text: string): boolean {
  const signs = text.match(/[\p{L}\p{N}]/gu) ?? [];
  return signs.length >= fewestTelling && !time.test(text) && areSignsIn({ url }, signsOf(text));
}

function tellsAll(request: SentRequest, { value }: Kept): boolean {
  const sent = new Set(textsIn(request));
  return leavesOf(value).every((text) => sent.has(text));
}

function textsIn({ method, url, body }: SentRequest): string[] {
  const { pathname = "", searchParams = [] } = URL.parse(url) ?? {};
  return method === "GET" ? leavesOf([decoded(pathname).split("/"), [...searchParams].map(([, value]) => value)]) : leavesOf(body);
}
