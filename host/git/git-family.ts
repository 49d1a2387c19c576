import type { DataFolder } from "../data/data-folder.ts";
import type { OperationFamily } from "../operations/operation-family.ts";

// Not built yet.
export function gitFamily(_data: Pick<DataFolder, "path" | "database">): OperationFamily {
  return () => ({});
}
