import { keepNewest, setNewest } from "#common/keep-newest.ts";
import { decoded } from "#common/text/decoded.ts";
import { wordsIn } from "#common/text/words-in.ts";
import type { DevToolsSession } from "../../../browser/page-session.ts";
import { folderOf, hasFileName } from "./fetched-files.ts";

const mostAnswers = 60;
const mostWords = 20_000;
const mostFolders = 2000;
const tellingTypes = new Set<string>(["Document", "XHR", "Fetch"]);
const fileTypes = new Set<string>(["Image", "Script", "Stylesheet", "Font", "Media"]);

/** What servers have told a page. What else stands in a request, the page itself has put there. */
export class SiteAnswers {
  readonly #answers = new Map<string, () => Promise<ReadonlySet<string>>>();
  /** Of files that the page has fetched. */
  readonly #addressWords = new Set<string>();
  readonly #folders = new Set<string>();

  /** To be called for the page, its frames and its workers. */
  hear(session: DevToolsSession): void {
    session.on("Network.responseReceived", ({ requestId, type, response: { url } }) => {
      if (fileTypes.has(type)) this.#noteAddress(url);
      if (!tellingTypes.has(type)) return;
      let words: ReadonlySet<string> | undefined;
      const read = async () => (words ??= await readWords(session, requestId)) ?? new Set();
      setNewest(this.#answers, requestId, read, mostAnswers);
    });
  }

  /**
   * Whether all words of an address stood in answers, or in addresses from which the page has fetched files before. In a folder that gave some, others
   * may have names of their own: programs are too large to look for them there.
   */
  async name(url: string): Promise<boolean> {
    const isOfFolder = hasFileName(url) && this.#folders.has(folderOf(url));
    const rest = wordsOf(isOfFolder ? (URL.parse(url)?.search ?? "") : url).filter((word) => !this.#addressWords.has(word));
    return rest.length === 0 || (await this.#include(rest));
  }

  async #include(words: readonly string[]): Promise<boolean> {
    const missing = new Set(words);
    for (const read of [...this.#answers.values()].reverse()) {
      const answer = await read();
      for (const word of missing) if (answer.has(word)) missing.delete(word);
      if (missing.size === 0) return true;
    }
    return false;
  }

  #noteAddress(url: string): void {
    for (const word of wordsOf(url)) this.#addressWords.add(word);
    keepNewest(this.#addressWords, mostWords);
    if (folderOf(url)) this.#folders.add(folderOf(url));
    keepNewest(this.#folders, mostFolders);
  }
}

function wordsOf(url: string): string[] {
  return wordsIn(decoded(url));
}

/** Nothing as long as the answer isn't there, or where the browser has forgotten it. */
async function readWords(session: DevToolsSession, requestId: string): Promise<ReadonlySet<string> | undefined> {
  const answer = await session.send("Network.getResponseBody", { requestId }).catch(() => null);
  if (!answer) return undefined;
  return new Set(wordsIn(answer.base64Encoded ? Buffer.from(answer.body, "base64").toString() : answer.body));
}
