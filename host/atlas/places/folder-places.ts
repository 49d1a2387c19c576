import type { AtlasEngine } from "#common/operations/atlas-operations.ts";
import { planFileNames } from "#common/projects/new-project-record.ts";
import { isOwnReport } from "#common/projects/own-reports.ts";
import { codeFile, type ProjectModules } from "../modules/project-modules.ts";
import { isAside } from "../routes/router-routes.ts";
import type { Place } from "./place.ts";
import { placeSlugOf, titleOf, uniqueSlugs } from "./place-names.ts";

/** They only hold other folders together. */
const holders = new Set(["src", "source", "lib", "app", "apps", "packages", "services"]);

/** Every new project has them, and nothing that is built. */
const plans = new Set<string>([...planFileNames, "PROJECT_TRUTH.md"]);

/** One place for each folder, for what has no addresses. */
export function placesOfFolders(modules: ProjectModules, name: string): Place[] {
  const files = modules.files.filter((file) => !/(?:^|\/)\./.test(file) && !plans.has(file) && !isOwnReport(file));
  return [...byFolder(files)].map(([folder, own]): Place => {
    const inside = new Set(own);
    const outside = new Set(own.flatMap((file) => modules.importsOf(file)).filter((file) => !inside.has(file)));
    const deeper = own.filter((file) => file.slice(folder.length + 1).includes("/") && folder !== "");
    const parts = new Map<string, string[]>();
    for (const file of deeper) addTo(parts, file.slice(0, file.indexOf("/", folder.length + 1)), file);
    return {
      path: folder, route: "", title: titleOf(folder.slice(folder.lastIndexOf("/") + 1)) || name, zone: "core", files: own, shared: [...outside].toSorted(),
      parts: [...parts].map(([part, some]) => ({ path: part, route: "", title: titleOf(part.slice(part.lastIndexOf("/") + 1)), files: some })),
    };
  });
}

/** The code that belongs to no place, by its folders. */
export function enginesOf(modules: ProjectModules, places: readonly Place[]): AtlasEngine[] {
  const placed = new Set(places.flatMap(({ files }) => files));
  const others = modules.files.filter((file) => !placed.has(file) && !isAside(file) && (codeFile.test(file) || /\.(?:css|s[ac]ss|less|sql|prisma|go|rs|java|cs)$/.test(file)));
  return uniqueSlugs([...byFolder(others)].map(([folder, files]) => ({
    id: `folder:${folder}`, slug: placeSlugOf(folder) || "start", title: engineTitle(folder), files,
  })));
}

function engineTitle(folder: string): string {
  if (folder === "") return "Start and settings";
  return folder === "src" ? "App start" : titleOf(folder.slice(folder.lastIndexOf("/") + 1));
}

function byFolder(files: readonly string[]): Map<string, string[]> {
  const folders = new Map<string, string[]>();
  for (const file of files) {
    const steps = file.split("/").slice(0, -1);
    const folder = steps.slice(0, holders.has(steps[0] ?? "") ? 2 : 1).join("/");
    addTo(folders, folder, file);
  }
  return folders;
}

/** One folder may hold thousands. */
function addTo(folders: Map<string, string[]>, folder: string, file: string): void {
  const known = folders.get(folder);
  if (known) known.push(file);
  else folders.set(folder, [file]);
}
