import { soundsLikeDeed } from "#common/guards/deed-words.ts";
import { publicSite } from "#common/net/public-site.ts";
import type { SentMessage } from "../../../browser/socket-gate.ts";
import type { PageParts } from "../page-parts.ts";
import { hasFileName } from "./fetched-files.ts";
import type { JudgedRequest } from "./free-requests.ts";
import { isAsking } from "./told-on-opening.ts";

/** What is known of the step that has opened a page. */
interface Opening {
  /** The sites that know the owner. */
  accounts: ReadonlySet<string>;
  /** Others have named its address. */
  holdsLoading: boolean;
}

/** What a page does in the owner's name as it opens because of a step. */
export class DeedsOnOpening {
  readonly #parts: PageParts;

  constructor(parts: PageParts) {
    this.#parts = parts;
  }

  /** A step has opened the page, and nobody has done anything there yet. */
  get canCome(): boolean {
    return this.#parts.free.includePage && !this.#parts.openings.isOwners;
  }

  async include(paused: JudgedRequest, { accounts, holdsLoading }: Opening): Promise<boolean> {
    const { news, free, cookies } = this.#parts;
    const { request, resourceType, frameId } = paused;
    const isPageItself = resourceType === "Document" && free.isPage(frameId);
    const mayAct = !isAsking(request.method) || (holdsLoading && resourceType === "Image");
    if (isPageItself || !this.canCome) return false;
    if (await this.#isOrderElsewhere(paused, accounts)) return true;
    if (!mayAct) return false;
    if (isFormForAnother(paused, this.#parts.addressOf())) return true;
    const begun = resourceType === "Document" ? undefined : await news.begunWith(paused);
    if (this.#parts.usual.include(request, begun)) return false;
    const page = this.#parts.addressOf();
    const from = begun?.documentURL || page;
    if (isAsking(request.method) && !free.includeOddPicture(paused, begun, [page, from])) return false;
    return cookies.goWith({ request, from, page, accounts });
  }

  /** A frame or a picture of somebody else, who knows the owner by it: "/heating?off=1". What another site is asked for and isn't shown only counts something. */
  async #isOrderElsewhere(paused: JudgedRequest, accounts: ReadonlySet<string>): Promise<boolean> {
    const { request: { method, url }, resourceType } = paused;
    const { page, news, addressOf, cookies } = this.#parts;
    // Many a frame is told which page it stands in: "/like?of=https://inn.test/book".
    if (method !== "GET" || hasFileName(url) || !soundsLikeDeed(url.replace(/=https?(?::|%3a)[^&]*/gi, "="))) return false;
    if (publicSite(url) === publicSite(addressOf())) return cookies.goToNeighbour(url, addressOf());
    if (!accounts.has(publicSite(url))) return false;
    const isShown = resourceType === "Document" || (resourceType === "Image" && ((await news.begunWith(paused))?.isByParser || (await page.hasPicture(url))));
    return isShown && (await cookies.goToOthers(url)) === true;
  }

  /** For what it sends through a socket. */
  async includeMessage({ url, body }: SentMessage, accounts: ReadonlySet<string>): Promise<boolean> {
    const page = this.#parts.addressOf();
    const request = { method: "SEND", url: url.replace(/^ws/, "http"), headers: {}, postData: body };
    return this.#parts.cookies.goWith({ request, from: page, page, accounts });
  }
}

/** A form that a page sends into a frame by itself, without anybody who has pressed anything: what only counts or shows something takes another way. */
function isFormForAnother({ request: { method, url, headers }, resourceType }: JudgedRequest, page: string): boolean {
  const [, origin = ""] = Object.entries(headers).find(([name]) => name.toLowerCase() === "origin") ?? [];
  const sender = origin.startsWith("http") ? origin : page;
  return resourceType === "Document" && !isAsking(method) && publicSite(sender) !== publicSite(url);
}
