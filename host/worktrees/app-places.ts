import type { AtlasIndex } from "#common/operations/atlas-operations.ts";

/** A section of the map or a part of one, or code that all sections lean on. */
export interface AppPlace {
  id: string;
  slug: string;
  title: string;
  route: string;
  /** That it alone uses. */
  files: string[];
  sharedSpineFiles: string[];
}

/** By its id, or by the slug that plans go by. Throws for one that the map doesn't have. */
export function findPlace({ sections, engines }: AtlasIndex, idOrSlug: string): AppPlace {
  const places: AppPlace[] = [
    ...sections.flatMap((section) => [section, ...section.subsections.map((part) => ({ ...part, sharedSpineFiles: section.sharedSpineFiles }))]),
    ...engines.map((engine) => ({ ...engine, route: "", sharedSpineFiles: [] })),
  ];
  const found = places.find(({ id }) => id === idOrSlug) ?? places.find(({ slug }) => slug === idOrSlug);
  if (!found) throw new Error(`The map of the app has no section "${idOrSlug}". Refresh the map and try again.`);
  const { id, slug, title, route, files, sharedSpineFiles } = found;
  return { id, slug, title, route, files, sharedSpineFiles };
}

/** The files that places other than this one use. */
export function filesOfOthers({ sections, engines }: AtlasIndex, place: AppPlace): Set<string> {
  const own = new Set(place.files);
  const files = [...sections.flatMap((section) => [...section.files, ...section.sharedSpineFiles]), ...engines.flatMap((engine) => engine.files)];
  return new Set(files.filter((file) => !own.has(file)));
}
