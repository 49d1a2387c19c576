/*
 * Finds out which pages an app has and groups them into a map, from facts already gathered about
 * its files. It asks several sources in turn: the app's router together with the names of its
 * files, then views the app picks by itself, then the routes of its server, and at last its plain
 * folders. A later source counts only when the earlier ones gave nothing. The places found are
 * joined with the project's plans, and beside the map it returns the addresses the app answers.
 */
import { basename, posix } from "node:path";
import type { AtlasIndex } from "#common/operations/atlas-operations.ts";
import { readIfPossible } from "../projects/project-files.ts";
import { readPlans } from "../projects/four-plans.ts";
import type { ProjectModules } from "./modules/project-modules.ts";
import { enginesOf, placesOfFolders } from "./places/folder-places.ts";
import { groupsOf, placesOfRoutes } from "./places/route-places.ts";
import { withPlans } from "./places/with-plans.ts";
import { tidyPath, type AppRoute } from "./routes/app-route.ts";
import { fileRoutes } from "./routes/file-routes.ts";
import { isAside, routerRoutes } from "./routes/router-routes.ts";

export interface AppMap {
  index: AtlasIndex;
  /** All addresses that the app answers, those of its server too. */
  routes: string[];
}

/** The map of the app whose files these are. */
export async function mapApp(modules: ProjectModules): Promise<AppMap> {
  const files = modules.files;
  const byRouter = await routerRoutes(modules);
  // What an HTML or PHP page imports is marked as a part of it, for `fileRoutes` to tell apart
  // from a page.
  const parts = new Set(files.filter((file) => /\.(?:html?|php)$/i.test(file)).flatMap((file) => modules.importsOf(file)));
  const byName = [...routesOfPages(modules), ...fileRoutes(files.filter((file) => !isAside(file)), {
    packagesOf: packagesAround(modules), writtenIn: (file) => modules.factsOf(file)?.written, isPart: (file) => parts.has(file),
  })];
  const byServer = serverRoutes(modules);
  // Where both know the same path, the router's entry stays and the one from the file name goes.
  const named = [...byRouter, ...byName.filter(({ path }) => !byRouter.some((page) => page.path === path))];
  // From here on each line is a fallback for an empty list: the app's own table, then the server,
  // then the folders.
  const pages = named.length > 0 ? named : ownTable(modules);
  const routes = pages.length > 0 ? pages : byServer;
  const places = routes.length > 0 ? placesOfRoutes(routes, modules) : placesOfFolders(modules, basename(modules.folder));
  // The server's addresses are added even when pages were found, and the set drops those that both
  // have.
  const paths = [...new Set([...routes, ...byServer].map(({ path }) => path))];
  const sections = withPlans(places, readPlans(modules.folder).map(({ fileName, content }) => ({ fileName, text: content })), {
    files, routes: paths, groupOf: groupsOf(routes),
  });
  // `named` can be shorter than `pages` only when it was empty and the app's own table stepped in,
  // which counts as a router too. So do server routes when there are no pages.
  const routesFrom = byRouter.length > 0 || named.length < pages.length || (pages.length === 0 && byServer.length > 0) ? "router" : byName.length > 0 ? "file_names" : "folders";
  return { index: { routesFrom, sections, engines: enginesOf(modules, places), builtAt: Date.now() }, routes: [...paths, ...examplesOf(paths, modules)] };
}

/** Of an app that asks itself what to show at which address. */
function ownTable(modules: ProjectModules): AppRoute[] {
  return modules.files.filter((file) => !isAside(file)).flatMap((file) => (modules.factsOf(file)?.written.views ?? []).map(({ path, view }): AppRoute => {
    const shown = modules.find(file, view);
    // If no file can be found for the view, the file with the table stands in for it.
    return { path: tidyPath(path), from: "router", files: shown.length > 0 ? shown : [file], frame: [], table: file };
  }));
}

/** Addresses that only a value completes, as links of the app complete them. */
function examplesOf(paths: readonly string[], modules: ProjectModules): string[] {
  // `/chats/:id` becomes `^/chats/[^/]+$`, which fits `/chats/42` but not `/chats/42/edit`.
  // Special characters are escaped first; done afterwards, it would spoil the brackets just put
  // in.
  const open = paths.filter((path) => path.includes("/:")).map((path) => new RegExp(`^${path.replace(/[.*+?^${}()|[\]\\]/g, "\\$&").replace(/:[^/]+/g, "[^/]+")}$`));
  const links = new Set(modules.files.filter((file) => !isAside(file)).flatMap((file) => modules.factsOf(file)?.written.links ?? []).map(tidyPath));
  // Keeps only links that fill in an open path; one that is a path itself is in the list already.
  return [...links].filter((link) => !paths.includes(link) && open.some((path) => path.test(link)));
}

/** Of pages that say themselves where they stand. */
function routesOfPages(modules: ProjectModules): AppRoute[] {
  return modules.files.flatMap((file) => {
    // Steps that begin with `_` or stand in brackets do not show in the address:
    // `/_app/(shop)/items/$id` keeps `/items/$id`.
    const steps = modules.factsOf(file)?.ownRoute?.split("/").filter((step) => !/^(?:_.*|\(.*\))$/.test(step));
    return steps && !isAside(file) ? [{ path: tidyPath(steps.join("/").replace(/\$$/, "*").replaceAll("$", ":")), from: "file_names", files: [file], frame: [] }] : [];
  });
}

function serverRoutes(modules: ProjectModules): AppRoute[] {
  return modules.files.filter((file) => !isAside(file)).flatMap((file) => {
    return (modules.factsOf(file)?.serverRoutes ?? []).map((path): AppRoute => ({ path, from: "server", files: [file], frame: [] }));
  });
}

/** Of the app that a file belongs to: in one repository may stand several. */
function packagesAround(modules: ProjectModules): (file: string) => readonly string[] {
  const apps = modules.files.filter((file) => posix.basename(file) === "package.json").map((file) => {
    const folder = posix.dirname(file);
    // The slash at the end keeps `apps/web` from claiming files of `apps/web-admin`. At the root
    // the start is empty and fits every file.
    return { start: folder === "." ? "" : `${folder}/`, packages: packagesIn(modules.folder, file) };
  }).toSorted((one, other) => other.start.length - one.start.length);
  return (file) => apps.find(({ start }) => file.startsWith(start))?.packages ?? [];
}

function packagesIn(folder: string, file: string): string[] {
  // A package file that cannot be parsed counts as one without packages, so one broken file does
  // not stop the whole map. A missing list of dependencies adds nothing.
  try {
    const { dependencies, devDependencies } = JSON.parse(readIfPossible(folder, file)) as Record<string, object | undefined>;
    return Object.keys({ ...dependencies, ...devDependencies });
  } catch {
    return [];
  }
}
