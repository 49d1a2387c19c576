import { publicSite } from "#common/net/public-site.ts";
import type { DevToolsSession } from "../../../browser/page-session.ts";
import type { PausedRequest } from "../../../browser/request-gate.ts";
import type { UntouchedDocuments } from "./untouched-documents.ts";

const fileName = /\.(?:avif|bmp|css|gif|ico|jpe?g|m?js|m4[av]|mp[34]|otf|png|svg|ttf|wasm|webm|webmanifest|webp|woff2?)$/i;
const fileTypes = new Set<string>(["Image", "Script", "Stylesheet", "Font", "Media", "Other"]);
/** A site's sign is of another type than its pictures. */
const shownTypes = new Set<string>(["Image", "Font", "Other"]);
const contentTypes = /^(?:image|font|audio|video)\/|script|^text\/css/;

/** Pictures, scripts and the like that a page fetches. */
export class FetchedFiles {
  readonly #untouched: UntouchedDocuments;
  /** Where they came from while the page loaded. */
  readonly #folders = new Set<string>();
  /** Their own addresses: many a site counts by one at its top. */
  readonly #places = new Set<string>();
  /** Names in their addresses, such as those of sizes and versions. */
  readonly #names = new Set<string>();

  constructor(untouched: UntouchedDocuments) {
    this.#untouched = untouched;
  }

  /** To be called for the page and its frames. */
  hear(session: DevToolsSession): void {
    session.on("Network.responseReceived", ({ type, response: { url, mimeType }, loaderId }) => {
      const isFile = fileTypes.has(type) && contentTypes.test(mimeType);
      const folder = folderOf(url);
      if (!this.#untouched.includes(loaderId)) return;
      if (isFile && folder) this.#folders.add(folder);
      if (!fileTypes.has(type)) return;
      this.#places.add(withoutQuery(url));
      for (const [name, value] of URL.parse(url)?.searchParams ?? []) this.#names.add(value && name);
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.parentId) return;
      this.#folders.clear();
      this.#places.clear();
      this.#names.clear();
    });
  }

  /** Whether the page has fetched this one while it loaded, or others beside it. */
  haveComeFrom(url: string): boolean {
    return this.#folders.has(folderOf(url)) || this.#places.has(withoutQuery(url));
  }

  /** Whether an address of theirs had such a part: "w" as in "?w=90", or "" as in "?90". */
  haveNamed(part: string): boolean {
    return this.#names.has(part);
  }

  /**
   * `new Image().src = "/payout?to=x"` asks for a picture, too, and "/pay.js?id=8" for a script. On a site of the page, it must lie in a folder that
   * gave such files while the page loaded, or be named as one: without a query, unless that may be a picture's size. What is fetched so from other
   * sites is shown, or counts.
   */
  include({ request: { method, url }, resourceType }: PausedRequest, ownAddresses: readonly string[]): boolean {
    if (method !== "GET" || resourceType === "Document") return false;
    const isFile = hasFileName(url);
    if (isFile && (!URL.parse(url)?.search || shownTypes.has(resourceType))) return true;
    const isFetchedAsFile = isFile || fileTypes.has(resourceType);
    return isFetchedAsFile && (this.#folders.has(folderOf(url)) || !ownAddresses.map(publicSite).includes(publicSite(url)));
  }
}

export function hasFileName(url: string): boolean {
  return fileName.test(URL.parse(url)?.pathname ?? "");
}

function withoutQuery(url: string): string {
  return url.replace(/[?#].*/, "");
}

/** "" for the top of a site: anything may lie there. */
export function folderOf(url: string): string {
  const { origin = "", pathname = "" } = URL.parse(url) ?? {};
  const [folder = ""] = /^.*[^/]\//.exec(pathname) ?? [];
  return folder && origin + folder;
}
