import { existsSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { DataNoticeOperations } from "#common/operations/data-notice-operations.ts";

const fileIn = (dataFolder: string) => join(dataFolder, "notice.txt");

/** The host may end before the owner has opened the studio. */
export function keepNotice(dataFolder: string, notice: string): void {
  writeFileSync(fileIn(dataFolder), notice);
}

export function dataNoticeFamily(dataFolder: string): () => DataNoticeOperations {
  const operations: DataNoticeOperations = {
    dataNoticeLoad: async () => (existsSync(fileIn(dataFolder)) ? readFileSync(fileIn(dataFolder), "utf8") : null),
    dataNoticeDismiss: async () => rmSync(fileIn(dataFolder), { force: true }),
  };
  return () => operations;
}
