import { keepNewest, setNewest } from "#common/keep-newest.ts";
import { decoded } from "#common/text/decoded.ts";
import type { DevToolsSession } from "../../../browser/page-session.ts";
import { folderOf, hasFileName } from "./fetched-files.ts";

const [mostAnswers, mostPrograms, mostNames] = [60, 60, 20_000];
const tellingTypes = new Set<string>(["Document", "XHR", "Fetch"]);
const fileTypes = new Set<string>(["Image", "Script", "Stylesheet", "Font", "Media"]);
/** Some sites put their files beneath a folder that their answers don't name. */
const mostFoldersBefore = 2;
/** The width and the height of a picture. A text could be spelled out by more. */
const mostSizes = 2;

/** `input[value^="4"] { background: url(…) }`, also for the single letter of a field that takes one. */
const styleByLetters = /\[value\s*(?:[\^$*]=|=\s*(["']?)[^"'\]]\1\s*\])[^{}]*\{[^{}]*\}/g;

/** What servers have told a page. What else stands in the address of a file, the page itself has put there. */
export class SiteAnswers {
  readonly #answers = new Map<string, () => Promise<string>>();
  readonly #programs = new Map<string, () => Promise<string>>();
  /** Where the page has fetched files, with their folders, and whatever stood in their addresses. */
  readonly #files = new Set<string>();
  readonly #names = new Set<string>();
  readonly #sizes = new Set<string>();

  /** To be called for the page, its frames and its workers. */
  hear(session: DevToolsSession): void {
    session.on("Network.responseReceived", ({ requestId, type, response: { url } }) => {
      // Some draw their own icons, and fetch them as any answer.
      if (fileTypes.has(type) || hasFileName(url)) this.#noteFile(url);
      let text: string | undefined;
      const read = async () => (text ??= await readText(session, requestId)) ?? "";
      if (tellingTypes.has(type)) setNewest(this.#answers, requestId, read, mostAnswers);
      if (type === "Script" || type === "Stylesheet") setNewest(this.#programs, requestId, read, mostPrograms);
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.parentId) this.#sizes.clear();
    });
  }

  /**
   * Whether the page has put nothing of its own into an address: each part of it stood in an answer or a program of its servers as a whole, or in the
   * address of an earlier file, or may be a size. Single words of a text stand everywhere.
   */
  async give(url: string): Promise<boolean> {
    const { pathname = "", searchParams = new URLSearchParams() } = URL.parse(url) ?? {};
    const asked = [...searchParams].flat().filter(Boolean);
    for (const part of asked) if (!(await this.#isKnown(part))) return false;
    return this.#files.has(placeOf(url)) || this.#isGivenPath(url, pathname);
  }

  /** Whether one of them stood there as a whole. */
  async haveTold(part: string): Promise<boolean> {
    return part === "" || this.#names.has(part) || (await this.#stands(part));
  }

  /** Whether a style names a file for some letters of what a field holds: who fetches it tells those. */
  async nameForLetters(url: string): Promise<boolean> {
    const [name = ""] = /[^/]+\/?$/.exec(url.replace(/#.*/, "")) ?? [];
    for (const read of [...this.#answers.values(), ...this.#programs.values()]) {
      const text = await read();
      if (text.includes("[value") && [...text.matchAll(styleByLetters)].some(([style]) => style.includes(name))) return true;
    }
    return false;
  }

  /** Whether an address that the page has made holds a single letter, which stands in any answer: a text could be spelled out by such. */
  async spelledOutBy(url: string): Promise<boolean> {
    const { pathname = "", search = "", searchParams = new URLSearchParams() } = URL.parse(url) ?? {};
    const parts = [decoded(pathname.split("/").at(-1) ?? "").replace(/\.\w+$/, ""), ...searchParams.values()];
    const letters = parts.filter((part) => /^[\p{L}\p{N}]$/u.test(part) && !this.#names.has(part));
    return letters.length > 0 && !(await this.#stands(pathname.slice(1) + search)) && !letters.every((letter) => this.#isSize(letter));
  }

  async #isGivenPath(url: string, pathname: string): Promise<boolean> {
    const folders = decoded(pathname).split("/").slice(1);
    const name = folders.at(-1) ?? "";
    const arePartsKnown = async (parts: readonly string[]) => {
      for (const part of parts) if (!(await this.#isKnown(part))) return false;
      return true;
    };
    // "12.8f3a.chunk.js" is made of what a program names.
    const names = hasFileName(url) ? name.split(".").slice(0, -1) : [name];
    if (this.#files.has(folderOf(url)) && (await arePartsKnown(names))) return true;
    for (let before = 0; before <= Math.min(mostFoldersBefore, folders.length - 1); before++) {
      if ((await this.#stands(folders.slice(before).join("/"))) && (await arePartsKnown(folders.slice(0, before)))) return true;
    }
    return false;
  }

  async #isKnown(part: string): Promise<boolean> {
    return (await this.haveTold(part)) || this.#isSize(part);
  }

  #isSize(part: string): boolean {
    if (/^\d{1,4}$/.test(part) && this.#sizes.size < mostSizes) this.#sizes.add(part);
    return this.#sizes.has(part);
  }

  async #stands(text: string): Promise<boolean> {
    for (const read of [...[...this.#answers.values()].reverse(), ...this.#programs.values()]) if (holdsWhole(await read(), text)) return true;
    return false;
  }

  #noteFile(url: string): void {
    const { pathname = "", searchParams = [] } = URL.parse(url) ?? {};
    for (const file of [placeOf(url), folderOf(url)]) if (file) this.#files.add(file);
    for (const name of [...decoded(pathname).split(/[./]/), ...[...searchParams].flat()]) this.#names.add(name);
    for (const kept of [this.#files, this.#names]) keepNewest(kept, mostNames);
  }
}

function placeOf(url: string): string {
  return url.replace(/[?#].*/, "");
}

/** "boss" doesn't stand in "embossed". */
function holdsWhole(text: string, part: string): boolean {
  const isInWord = (one = "", other = "") => /[\p{L}\p{N}_-]/u.test(one) && /[\p{L}\p{N}_-]/u.test(other);
  for (let at = text.indexOf(part); at >= 0; at = text.indexOf(part, at + 1)) {
    const end = at + part.length;
    if (!isInWord(text[at - 1], part[0]) && !isInWord(part.at(-1), text[end])) return true;
  }
  return false;
}

/** Nothing as long as the answer isn't there, or where the browser has forgotten it. */
async function readText(session: DevToolsSession, requestId: string): Promise<string | undefined> {
  const answer = await session.send("Network.getResponseBody", { requestId }).catch(() => null);
  if (!answer) return undefined;
  const text = answer.base64Encoded ? Buffer.from(answer.body, "base64").toString() : answer.body;
  return text.replaceAll("\\/", "/").replaceAll("&amp;", "&");
}
