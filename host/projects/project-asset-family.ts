import type { DataFolder } from "../data/data-folder.ts";
import type { OperationFamily } from "../operations/operation-family.ts";

// Not built yet.
export function projectAssetFamily(_data: Pick<DataFolder, "path" | "database">, _downloadsFolder: string): OperationFamily {
  return () => ({});
}
