import { firstCharacters } from "#common/text/first-characters.ts";
import { markHarvestVerified } from "../ledger/mission-checklist.ts";
import { escapeOutsideText } from "./untrusted-data.ts";

/** By chat: the files that the agent has fetched there for the owner. It may read them. */
const pathsByChat = new Map<string, ReadonlySet<string>>();

export function noteDownload(sessionId: string, path: string): void {
  pathsByChat.set(sessionId, new Set([...(pathsByChat.get(sessionId) ?? []), path]));
}

/** A page's own download brings the data as well as reading its table would. */
export function noteDownloadOfPage(sessionId: string, path: string): void {
  noteDownload(sessionId, path);
  markHarvestVerified(sessionId, {
    entitySubstring: "harvest_structured_web_data",
    detail: `Downloaded from the page: ${escapeOutsideText(firstCharacters(path, 180))}`,
  });
}

export function isDownload(sessionId: string, path: string): boolean {
  return pathsByChat.get(sessionId)?.has(path) ?? false;
}
