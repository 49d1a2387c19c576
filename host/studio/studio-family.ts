import type { DataFolder } from "../data/data-folder.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import type { RunningPrograms } from "../programs/running-programs.ts";

// Not built yet.
export function studioFamily(_data: Pick<DataFolder, "path" | "database">, _programs: RunningPrograms): OperationFamily {
  return () => ({});
}
