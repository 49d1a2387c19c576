import type { OperationFamily } from "../operations/operation-family.ts";
import type { DockedViews } from "./docked-views.ts";

// Not built yet.
export function directorFamily(_views: DockedViews): OperationFamily {
  return () => ({});
}
