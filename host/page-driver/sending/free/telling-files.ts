import { soundsLikeDeed } from "#common/guards/deed-words.ts";
import { isLocalServerUrl } from "#common/net/local-server.ts";
import { publicSite } from "#common/net/public-site.ts";
import type { DevToolsSession } from "../../../browser/page-session.ts";
import type { KnownAnswer, PausedRequest } from "../../../browser/request-gate.ts";
import type { SentMessage } from "../../../browser/socket-gate.ts";
import type { PageParts } from "../page-parts.ts";
import { refusedDeeds } from "../refused-deeds.ts";
import type { BegunRequest } from "../request-news.ts";
import { FileAddresses } from "./file-addresses.ts";
import { hasFileName } from "./fetched-files.ts";
import { mayBeOrder, namesOrder, namesSomebody } from "./told-by-file.ts";

/** Files that a page asks for not to show them, but so that a site hears something by their addresses. */
export class TellingFiles {
  readonly #addresses = new FileAddresses();
  readonly #parts: PageParts;

  constructor(parts: PageParts) {
    this.#parts = parts;
  }

  /** To be called for the page, its frames and its workers. */
  hear(session: DevToolsSession): void {
    this.#addresses.hear(session);
  }

  /** To be called where the agent or the owner has written something. Any page of the site may have got it since. */
  noteWriting(): void {
    this.#addresses.noteWriting(this.#parts.origins.shown);
  }

  /** Somebody has written something at a site of the page. */
  get wereWritten(): boolean {
    return this.#addresses.areOfWritten(this.#parts.origins.shown);
  }

  /** See `FileAddresses`. */
  mayHoldTexts(paused: PausedRequest, begun: BegunRequest | undefined, accounts: ReadonlySet<string>): Promise<boolean> {
    return this.#addresses.mayHoldTexts(paused, begun, this.#parts.origins.shown, accounts);
  }

  /** See `FileAddresses`. */
  mayBeInMessage(message: SentMessage, isHeld: boolean): Promise<boolean> {
    return this.#addresses.mayBeInMessage(message, isHeld, this.#parts.origins.shown);
  }

  /** See `FileAddresses`. */
  answerAgain(paused: PausedRequest): Promise<KnownAnswer | undefined> {
    return this.#addresses.answerAgain(paused, this.#parts.origins.shown);
  }

  /** Whether another site learns by it which letters stand in the page. */
  tellLetters(paused: PausedRequest, begun: BegunRequest | undefined): Promise<boolean> {
    return this.#addresses.tellLetters(paused, begun);
  }

  /**
   * Whether a request to another site says nothing that the page itself has put there. What apps on this computer send to others, they could have kept
   * back until they loaded anew.
   */
  async tellNothing(paused: PausedRequest, begun: BegunRequest | undefined): Promise<boolean> {
    if (!this.#addresses.areAll(paused) && !isLocalServerUrl(this.#parts.addressOf())) return true;
    return this.#addresses.isGiven(paused.request.url, begun, this.#parts.origins.shown);
  }

  /** Whether the address of a worker, which the browser itself fetches, says more than which one it is. */
  async tellByWorker(url: string): Promise<boolean> {
    const { free, origins } = this.#parts;
    if (!hasFileName(url) && !free.areFilesFrom(url)) return true;
    if (this.wereWritten && !(await this.#addresses.isGiven(url, undefined, origins.shown))) return true;
    return mayBeOrder(url, { isShown: async () => false, isUsual: (part) => free.haveFilesNamed(part) });
  }

  /** Whether a press has a page ask for this one only so that a site hears something. */
  async include(paused: PausedRequest, begun: BegunRequest | undefined, { isByItself, accounts }: { isByItself: boolean; accounts: ReadonlySet<string> }): Promise<boolean> {
    const { request: { url } } = paused;
    const { page, addressOf, origins, free } = this.#parts;
    if (await this.mayHoldTexts(paused, begun, accounts)) return true;
    // A script may have made the font that the page then asks for.
    const isNamedByPage = begun?.isByParser && paused.resourceType !== "Font";
    if (isByItself || !begun || isNamedByPage || !this.#addresses.areAll(paused) || free.haveSentLike(paused.request, begun.chain)) return false;
    const isRedirected = paused.redirectedRequestId !== undefined;
    const isForOthers = ![addressOf(), begun.documentURL].map(publicSite).includes(publicSite(url));
    if (isForOthers && (await this.#mayActAsOwner(url, isRedirected))) return true;
    if (isForOthers || isRedirected) return !isRedirected && namesSomebody(url);
    if (!begun.isByScript) return namesOrder(url);
    // What was refused may be tried again by an address that has only counted so far.
    const wasRefused = refusedDeeds.areOf((site) => origins.areOfSite(site));
    return (wasRefused || !free.areFilesFrom(url)) && mayBeOrder(url, { isShown: () => page.hasPicture(url), isUsual: (part) => free.haveFilesNamed(part) });
  }

  /** Whoever has written a letter may have put "/team/leave?sure=1" into it as a picture. What nobody shows counts something, as in each shop. */
  async #mayActAsOwner(url: string, isRedirected: boolean): Promise<boolean> {
    const { page, cookies } = this.#parts;
    return !hasFileName(url) && soundsLikeDeed(url) && (isRedirected || (await page.hasPicture(url))) && (await cookies.goToOthers(url)) === true;
  }
}
