import { oneLine } from "#common/text/one-line.ts";
import type { AtlasModuleCard } from "#workbench/atlas/atlas-modules.ts";

/** One of many, such as a product's, has no address of its own. */
export function hasPage({ route, status }: AtlasModuleCard): boolean {
  return status !== "planning" && route.startsWith("/") && !/[:*[]/.test(oneLine(route));
}
