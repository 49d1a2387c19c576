import { keepNewest } from "#common/keep-newest.ts";
import { publicSite } from "#common/net/public-site.ts";
import type { DevToolsSession } from "../../../browser/page-session.ts";
import type { KnownAnswer, PausedRequest } from "../../../browser/request-gate.ts";
import type { SentMessage } from "../../../browser/socket-gate.ts";
import { bodyOf } from "../request-body.ts";
import type { BegunRequest } from "../request-news.ts";
import { hasFileName } from "./fetched-files.ts";
import { FilesAgain } from "./files-again.ts";
import { fetchesFontByLetter } from "./fonts-by-letter.ts";
import { isGraphQuery } from "./graph-queries.ts";
import { SiteAnswers } from "./site-answers.ts";
import { ToldByRepeats } from "./told-by-repeats.ts";

/** The files that a page shows or runs: their addresses can tell something by the way. */
const fileTypes = new Set<string>(["Image", "Font", "Media", "Stylesheet", "Script", "Other"]);
const mostSites = 500;

/** The sites of pages in which somebody has written something. */
const writtenAt = new Set<string>();

/** Whether the addresses of files, or what a page asks for again and again, hold what somebody has written in a page, and hasn't sent. */
export class FileAddresses {
  readonly #answers = new SiteAnswers();
  readonly #again = new FilesAgain();
  readonly #repeats = new ToldByRepeats();

  /** To be called for the page, its frames and its workers. */
  hear(session: DevToolsSession): void {
    this.#answers.hear(session);
    this.#again.hear(session);
    this.#repeats.hear(session);
  }

  /** To be called where the agent or the owner has written something. Any page of the site may have got it since. */
  noteWriting(origins: Iterable<string>): void {
    for (const origin of origins) writtenAt.add(publicSite(origin));
    keepNewest(writtenAt, mostSites);
  }

  areOfWritten(origins: readonly string[]): boolean {
    return origins.some((origin) => writtenAt.has(publicSite(origin)));
  }

  /** Its own site isn't to know that either. `origins`: those of the page and its frames; `accounts`: the sites that know the owner. */
  async mayHoldTexts(paused: PausedRequest, begun: BegunRequest | undefined, origins: readonly string[], accounts: ReadonlySet<string>): Promise<boolean> {
    if (!this.areOfWritten(origins)) return false;
    if (!isFile(paused)) return !(asksInGraph(paused) && accounts.has(publicSite(paused.request.url))) && this.#repeats.mayTell(paused, (value) => this.#answers.haveTold(value));
    return !(await this.isGiven(paused.request.url, begun, origins)) || (!begun?.isByParser && (await this.#again.tell(paused)));
  }

  /** Whether a message of a socket does. `isHeld`: it could still be kept back. */
  async mayBeInMessage({ method, url, body }: SentMessage, isHeld: boolean, origins: readonly string[]): Promise<boolean> {
    const request = { method, url, postData: body };
    if (isHeld && this.areOfWritten(origins)) return this.#repeats.mayTell({ request }, (value) => this.#answers.haveTold(value));
    this.#repeats.noteMessage(request);
    return false;
  }

  /** For a file that a page with a text asks for once more, where its site needn't hear of that. */
  async answerAgain(paused: PausedRequest, origins: readonly string[]): Promise<KnownAnswer | undefined> {
    return isFile(paused) && this.areOfWritten(origins) ? this.#again.answer(paused) : undefined;
  }

  /** For any other request, its content says more than its address. */
  areAll({ resourceType }: PausedRequest): boolean {
    return fileTypes.has(resourceType);
  }

  /** Whether the mere fetching of a file tells single letters that stand in the page: no script has to do anything for that. */
  async tellLetters({ resourceType, frameId, request: { url } }: PausedRequest, begun: BegunRequest | undefined): Promise<boolean> {
    if (!begun || !fileTypes.has(resourceType)) return false;
    return resourceType === "Font" ? fetchesFontByLetter(begun.session, frameId) : this.#answers.nameForLetters(url);
  }

  /** Whether the page itself has put nothing there. */
  async isGiven(url: string, begun: BegunRequest | undefined, origins: readonly string[]): Promise<boolean> {
    // The browser asks every site for it, sometimes late.
    if (origins.some((origin) => url === `${origin}/favicon.ico`)) return true;
    if (begun?.isByParser) return true;
    const isForOther = !origins.some((origin) => publicSite(origin) === publicSite(url));
    return !(isForOther && (await this.#answers.spelledOutBy(url))) && this.#answers.give(url);
  }
}

function asksInGraph({ request }: PausedRequest): boolean {
  return request.method === "POST" && isGraphQuery({ ...request, body: bodyOf(request) });
}

function isFile({ resourceType, request: { url } }: PausedRequest): boolean {
  return resourceType !== "Document" && (fileTypes.has(resourceType) || hasFileName(url));
}
