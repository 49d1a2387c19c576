import { keepNewest } from "#common/keep-newest.ts";
import { publicSite } from "#common/net/public-site.ts";
import type { DevToolsSession } from "../../../browser/page-session.ts";
import type { PausedRequest } from "../../../browser/request-gate.ts";
import type { BegunRequest } from "../request-news.ts";
import { hasFileName } from "./fetched-files.ts";
import { fetchesFontByLetter } from "./fonts-by-letter.ts";
import { SiteAnswers } from "./site-answers.ts";

/** The files that a page shows or runs: their addresses can tell something by the way. */
const fileTypes = new Set<string>(["Image", "Font", "Media", "Stylesheet", "Script", "Other"]);
const mostSites = 500;

/** The sites of pages in which somebody has written something. */
const writtenAt = new Set<string>();

/** Whether the addresses of files hold what somebody has written in a page, and hasn't sent. */
export class FileAddresses {
  readonly #answers = new SiteAnswers();

  /** To be called for the page, its frames and its workers. */
  hear(session: DevToolsSession): void {
    this.#answers.hear(session);
  }

  /** To be called where the agent or the owner has written something. Any page of the site may have got it since. */
  noteWriting(origins: Iterable<string>): void {
    for (const origin of origins) writtenAt.add(publicSite(origin));
    keepNewest(writtenAt, mostSites);
  }

  /** Its own site isn't to know that either. `origins`: those of the page and its frames. */
  async mayHoldTexts({ resourceType, request: { url } }: PausedRequest, begun: BegunRequest | undefined, origins: readonly string[]): Promise<boolean> {
    const isFile = resourceType !== "Document" && (fileTypes.has(resourceType) || hasFileName(url));
    return isFile && origins.some((origin) => writtenAt.has(publicSite(origin))) && !(await this.isGiven(url, begun, origins));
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
