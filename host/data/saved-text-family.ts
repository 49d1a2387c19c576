import { mkdir, writeFile } from "node:fs/promises";
import type { SavedTextOperations } from "#common/operations/saved-text-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { claimFreeName } from "../browser/claim-free-name.ts";
import { safeFileName } from "../browser/safe-file-name.ts";

export function savedTextFamily(folder: string): () => SavedTextOperations {
  const operations: SavedTextOperations = {
    async downloadsSaveText({ fileName, content }) {
      try {
        await mkdir(folder, { recursive: true });
        const path = await claimFreeName(folder, safeFileName(fileName));
        await writeFile(path, content);
        return { ok: true, path };
      } catch (error) {
        return { ok: false, error: reasonOf(error) };
      }
    },
  };
  return () => operations;
}
