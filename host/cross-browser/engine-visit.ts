import { firstCharacters } from "#common/text/first-characters.ts";
import { oneLine } from "#common/text/one-line.ts";
import type { CrossBrowserFinding } from "#common/operations/mission-operations.ts";
import type { RunningPrograms } from "../programs/running-programs.ts";

export interface Surroundings {
  programs: Pick<RunningPrograms, "start">;
  /** Empty, and gone after the visit: the page meets a browser that has never been anywhere. */
  profileFolder: string;
  /** More switches for Chromium, such as host rules of a test. */
  chromiumFlags: readonly string[];
}

/** Rejects when the browser doesn't start. */
export type VisitPage = (url: string, surroundings: Surroundings) => Promise<Omit<CrossBrowserFinding, "engine">>;

/** For what a page does once it has loaded: most fetch their contents then. */
export const settleMs = 2500;
export const longestLoadMs = 45_000;

const most = { entries: 20, length: 300 };

/** What a page has told, each thing once. */
export class Findings {
  readonly #entries = new Set<string>();

  add(...parts: (string | number | undefined)[]): void {
    const entry = firstCharacters(oneLine(parts.filter((part) => part !== undefined && part !== "").join(" ")), most.length);
    if (entry && this.#entries.size < most.entries) this.#entries.add(entry);
  }

  /** Browsers ask for an icon that the page has never spoken of. */
  addRequest(url: string, reason: string | number): void {
    if (URL.parse(url)?.pathname !== "/favicon.ico") this.add(reason, url);
  }

  get all(): string[] {
    return [...this.#entries];
  }
}
