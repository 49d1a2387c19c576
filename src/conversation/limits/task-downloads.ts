import { firstCharacters } from "#common/text/first-characters.ts";
import { markHarvestVerified } from "../ledger/mission-checklist.ts";
import { ChatSets } from "./chat-sets.ts";
import { escapeOutsideText } from "./untrusted-data.ts";

/** The files that the agent has fetched for the owner in each chat. It may read them. */
const downloads = new ChatSets();
/** Those that came since the last reply. */
const newest = new ChatSets();

export function noteDownload(sessionId: string, path: string): void {
  downloads.add(sessionId, path);
  newest.add(sessionId, path);
}

export function takeNewDownloads(sessionId: string): string[] {
  const paths = [...newest.of(sessionId)];
  newest.clear(sessionId);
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
  return downloads.of(sessionId).size > 0;
}

export function isDownload(sessionId: string, path: string): boolean {
  return downloads.of(sessionId).has(path);
}
