/*
 * Keeps one recipe pack as JSON in the file at the given path, without a copy in memory, so each
 * question reads the disk again.
 */
import { recipePackSchema, type RecipeOperations } from "#common/operations/recipe-operations.ts";
import { writeFileAtomically } from "../data/atomic-file.ts";
import { readIfThere } from "../data/kept-record.ts";
import { readJsonRecord } from "../data/read-json-record.ts";
import type { OperationFamily } from "../operations/operation-family.ts";

/** Of a damaged file nothing is lost: the exchange tells it all again. */
export function recipeFamily(path: string): OperationFamily {
  const operations: RecipeOperations = {
    // Broken JSON or a pack of another shape fails the schema, leaves no data and so becomes null.
    hiveGetOwnerLocalPlaybooks: async () => recipePackSchema.safeParse(readJsonRecord(readIfThere(path))).data ?? null,
    hiveSyncBootstrapPackToDisk: async (pack) => writeFileAtomically(path, JSON.stringify(pack), 0o600),
  };
  return () => operations;
}
