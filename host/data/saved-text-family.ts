/*
 * Stores a given text as a new file in one folder and answers with the path that it got, wrapped
 * by outcomeOf.
 */
import { mkdir, writeFile } from "node:fs/promises";
import type { SavedTextOperations } from "#common/operations/saved-text-operations.ts";
import { claimFreeName } from "../browser/claim-free-name.ts";
import { safeFileName } from "../browser/safe-file-name.ts";
import { outcomeOf } from "../operations/outcome-of.ts";

export function savedTextFamily(folder: string): () => SavedTextOperations {
  const operations: SavedTextOperations = {
    downloadsSaveText: ({ fileName, content }) =>
      outcomeOf(async () => {
        await mkdir(folder, { recursive: true });
        // Claimed only after the folder has been made, since the name is sought inside it.
        const path = await claimFreeName(folder, safeFileName(fileName));
        await writeFile(path, content);
        return { path };
      }),
  };
  return () => operations;
}
