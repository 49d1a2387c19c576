import { firstCharacters } from "#common/text/first-characters.ts";
import { markHarvestVerified } from "../ledger/mission-checklist.ts";
import { chatFact } from "../session/chat-fact.ts";
import { escapeOutsideText } from "./untrusted-data.ts";

/** The files that the agent has fetched for the owner in each chat. It may read them. */
const downloads = chatFact<ReadonlySet<string>>(new Set());
/** Those that came since the last reply. */
const newest = chatFact<ReadonlySet<string>>(new Set());

export function noteDownload(sessionId: string, path: string): void {
  for (const paths of [downloads, newest]) paths.update(sessionId, (known) => new Set([...known, path]));
}

export function takeNewDownloads(sessionId: string): string[] {
  const paths = [...newest.get(sessionId)];
  newest.forget(sessionId);
  return paths;
}

/** A page's own download brings the data as well as reading its table would. */
export function noteDownloadOfPage(sessionId: string, path: string): void {
  noteDownload(sessionId, path);
  markHarvestVerified(sessionId, {
    entitySubstring: "harvest_structured_web_data",
    detail: `Downloaded from the page: ${escapeOutsideText(firstCharacters(path, 180))}`,
  });
}

export function hasDownloads(sessionId: string): boolean {
  return downloads.get(sessionId).size > 0;
}

export function isDownload(sessionId: string, path: string): boolean {
  return downloads.get(sessionId).has(path);
}
