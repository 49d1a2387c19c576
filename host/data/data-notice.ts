import { existsSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import type { DataNoticeOperations } from "#common/operations/data-notice-operations.ts";
import { writeFileAtomically } from "./atomic-file.ts";

const fileIn = (dataFolder: string) => join(dataFolder, "notice.txt");
const noticesIn = (dataFolder: string) => (existsSync(fileIn(dataFolder)) ? readFileSync(fileIn(dataFolder), "utf8") : "");

/** The host may end before the owner has opened the studio, and the next start have something to tell as well. */
export function keepNotice(dataFolder: string, notice: string): void {
  const earlier = noticesIn(dataFolder);
  if (!earlier.includes(notice)) writeFileAtomically(fileIn(dataFolder), earlier ? `${earlier}\n\n${notice}` : notice);
}

export function dataNoticeFamily(dataFolder: string): () => DataNoticeOperations {
  const operations: DataNoticeOperations = {
    dataNoticeLoad: async () => noticesIn(dataFolder) || null,
    dataNoticeDismiss: async () => rmSync(fileIn(dataFolder), { force: true }),
  };
  return () => operations;
}
