import type { AtlasIndex } from "#common/operations/atlas-operations.ts";

/** The files of the place of the app that an address shows, the closest one; none where the map doesn't know it. */
export function filesOfPage(index: AtlasIndex | null, url: string): string[] {
  const path = partsOf(URL.parse(url)?.pathname ?? "/");
  const places = (index?.sections ?? []).flatMap((section) => [section, ...section.subsections]).filter(({ route, files }) => route && files.length > 0);
  const fitting = places.filter(({ route }) => partsOf(route).every((part, at) => (/^[[:]/.test(part) ? at < path.length : part.startsWith("*") || part === path[at])));
  return fitting.toSorted((one, other) => partsOf(other.route).length - partsOf(one.route).length)[0]?.files ?? [];
}

function partsOf(route: string): string[] {
  return route.split("/").filter(Boolean);
}
