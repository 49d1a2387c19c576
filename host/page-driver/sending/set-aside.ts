import { keepNewest, setNewest } from "#common/keep-newest.ts";
import { publicSite } from "#common/net/public-site.ts";
import { contentsOf } from "#common/net/request-contents.ts";
import type { DevToolsSession } from "../../browser/page-session.ts";
import type { SentRequest } from "./request-likeness.ts";

const [mostSites, mostTexts] = [100, 500];

/**
 * What pages have put into their storage because of a press. Many an app works offline first, and sends that only as its next page loads, when it
 * looks like the page's own.
 */
class SetAside {
  readonly #bySite = new Map<string, Set<string>>();
  /** Where a press that has told nothing has changed a database of the page: the browser doesn't say what stands in it. */
  readonly #unread = new Set<string>();

  /**
   * To be called for the page and its frames. `isPressed` tells whether a press may be what changes it, `mayHaveKept` whether that has told nothing
   * so far.
   */
  hear(session: DevToolsSession, isPressed: () => boolean, mayHaveKept = isPressed): void {
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.securityOrigin.startsWith("http")) session.send("Storage.trackIndexedDBForOrigin", { origin: frame.securityOrigin }).catch(() => {});
    });
    session.on("Storage.indexedDBContentUpdated", ({ origin }) => {
      if (isPressed() && mayHaveKept()) this.#unread.add(publicSite(origin));
      keepNewest(this.#unread, mostSites);
    });
    session.send("DOMStorage.enable").catch(() => {});
    session.on("DOMStorage.domStorageItemAdded", ({ storageId, newValue }) => isPressed() && this.#note(storageId.securityOrigin ?? storageId.storageKey, newValue));
    session.on("DOMStorage.domStorageItemUpdated", ({ storageId, newValue, oldValue }) => isPressed() && this.#note(storageId.securityOrigin ?? storageId.storageKey, newValue, oldValue));
  }

  include({ method, url, body }: SentRequest): boolean {
    const texts = this.#bySite.get(publicSite(url));
    return method !== "GET" && texts !== undefined && textsIn(body).some((text) => texts.has(text));
  }

  /** Whether the next page of a site may tell what a press has kept there. Once: all that this page tells while it loads is judged. */
  takeUnread(url: string): boolean {
    return this.#unread.delete(publicSite(url));
  }

  /** The press has told its site something after all. */
  forgetUnread(url: string): void {
    this.#unread.delete(publicSite(url));
  }

  /** To be called for what was allowed. */
  noteSent({ url, body }: Pick<SentRequest, "url" | "body">): void {
    const texts = this.#bySite.get(publicSite(url));
    for (const text of texts ? textsIn(body) : []) texts?.delete(text);
  }

  /** The owner works there himself. */
  forgetSites(isSite: (site: string) => boolean): void {
    for (const site of this.#bySite.keys()) if (isSite(site)) this.#bySite.delete(site);
    for (const site of this.#unread) if (isSite(site)) this.#unread.delete(site);
  }

  #note(page = "", value: string, before = ""): void {
    const site = publicSite(page);
    const known = new Set(textsIn(before));
    const texts = this.#bySite.get(site) ?? new Set();
    for (const text of textsIn(value)) if (!known.has(text)) texts.add(text);
    keepNewest(texts, mostTexts);
    if (texts.size > 0) setNewest(this.#bySite, site, texts, mostSites);
  }
}

export const setAside = new SetAside();

/** Each text by itself, however deep it lies. Numbers and codes are in most requests, and so are single letters. */
function textsIn(value: unknown): string[] {
  if (typeof value === "object" && value !== null) return Object.values(value).flatMap(textsIn);
  if (typeof value !== "string") return [];
  const inner = contentsOf(value);
  if (typeof inner === "object") return textsIn(inner);
  return /\p{L}{3}/u.test(value) && !/^[\w-]{16,}$/.test(value) ? [value.trim().toLowerCase()] : [];
}
