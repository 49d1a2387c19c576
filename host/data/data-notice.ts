import { EventEmitter } from "node:events";
import { existsSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import type { DataNoticeOperations } from "#common/operations/data-notice-operations.ts";
import type { OwnersWindows } from "../windows/owners-windows.ts";
import { writeFileAtomically } from "./atomic-file.ts";

const fileIn = (dataFolder: string) => join(dataFolder, "notice.txt");
const noticesIn = (dataFolder: string) => (existsSync(fileIn(dataFolder)) ? readFileSync(fileIn(dataFolder), "utf8") : "");

/** Of the data folder that it names. */
const changes = new EventEmitter<{ change: [dataFolder: string] }>();

/** The host may end before the owner has opened the studio, and the next start have something to tell as well. */
export function keepNotice(dataFolder: string, notice: string): void {
  const earlier = noticesIn(dataFolder);
  if (earlier.includes(notice)) return;
  writeFileAtomically(fileIn(dataFolder), earlier ? `${earlier}\n\n${notice}` : notice);
  changes.emit("change", dataFolder);
}

/** What keeps the studio from saving, by the data folder. It can't be written there. */
const troubles = new Map<string, string>();

/** Null when all is well again. */
export function tellOfTrouble(dataFolder: string, trouble: string | null): void {
  if (trouble === null) troubles.delete(dataFolder);
  else troubles.set(dataFolder, trouble);
  changes.emit("change", dataFolder);
}

/** Every window shows the notices until one of them has them dismissed. */
export function dataNoticeFamily(dataFolder: string, windows?: Pick<OwnersWindows, "tell">): () => DataNoticeOperations {
  changes.on("change", (folder) => folder === dataFolder && windows?.tell({ channel: "daravor_data_notice", message: "changed" }));
  const operations: DataNoticeOperations = {
    dataNoticeLoad: async () => troubles.get(dataFolder) ?? (noticesIn(dataFolder) || null),
    async dataNoticeDismiss() {
      if (troubles.has(dataFolder)) return;
      rmSync(fileIn(dataFolder), { force: true });
      changes.emit("change", dataFolder);
    },
  };
  return () => operations;
}
