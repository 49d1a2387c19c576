import { posix } from "node:path";
import type { ProjectModules } from "../modules/project-modules.ts";
import type { AppRoute } from "../routes/app-route.ts";
import { isAside } from "../routes/router-routes.ts";
import type { Place } from "./place.ts";
import { titleOf, titleOfPage } from "./place-names.ts";

/** Groups an app's pages by the first part of their address, and tells which files each group has for itself. */
export function placesOfRoutes(routes: readonly AppRoute[], modules: ProjectModules): Place[] {
  const groupOf = groupsOf(routes);
  const groups = new Map<string, AppRoute[]>();
  for (const route of routes) {
    const path = groupOf(route.path);
    groups.set(path, [...(groups.get(path) ?? []), route]);
  }
  const reach = new Reach(modules, routes);
  const used = new Map([...groups].map(([path, pages]) => [path, reach.from(pages.flatMap(({ files, frame }) => [...files, ...frame]))]));
  const ofOthers = countUses([...used.values(), frameOfApp(modules, reach, [...used.values()])]);
  const tests = testsByFile(modules);

  const homeFirst = [...groups].toSorted(([one], [other]) => Number(other === "/") - Number(one === "/"));
  return homeFirst.map(([path, pages]): Place => {
    const files = [...(used.get(path) ?? [])];
    const own = files.filter((file) => ofOthers.get(file) === 1);
    const main = pages.find((page) => page.path === path) ?? (path === "/" || new Set(pages.map((page) => page.path)).size === 1 ? pages[0] : undefined);
    const withTests = (some: readonly string[]) => [...new Set(some.flatMap((file) => [file, ...(tests.get(nameOf(file)) ?? [])]))].toSorted();
    return {
      path,
      route: main?.path ?? pages.toSorted((one, other) => openness(one) - openness(other))[0]?.path ?? path,
      title: path === "/" ? "Home" : /\/[:*][^/]*$/.test(path) ? titleOfPage(path, main?.files[0]) : titleOf(posix.basename(path)),
      zone: pages.map(({ zone }) => zone).find(Boolean) ?? packageOf(pages[0]?.files[0] ?? ""),
      files: withTests(own),
      shared: files.filter((file) => ofOthers.get(file) !== 1).toSorted(),
      parts: partsOf(pages.filter((page) => page.path !== main?.path), own, reach).map((part) => ({ ...part, files: withTests(part.files) })),
    };
  });
}

/** Each deeper page, with all that it uses of its place's own files. */
function partsOf(deeper: readonly AppRoute[], own: readonly string[], reach: Reach): Place["parts"] {
  return [...new Set(deeper.map(({ path }) => path))].map((path) => {
    const views = deeper.filter((page) => page.path === path).flatMap(({ files }) => files);
    const used = reach.from(views);
    return { path, route: path, title: titleOfPage(path, views[0]), files: own.filter((file) => used.has(file)) };
  });
}

/** What files lead to. A list of routes leads to every page, so those aren't followed from there. */
class Reach {
  readonly tables: ReadonlySet<string>;
  readonly #pages: ReadonlySet<string>;
  readonly #modules: ProjectModules;

  constructor(modules: ProjectModules, routes: readonly AppRoute[]) {
    this.#modules = modules;
    this.tables = new Set(routes.flatMap(({ table }) => table ?? []));
    this.#pages = new Set(routes.flatMap(({ files, frame }) => [...files, ...frame]));
  }

  from(files: Iterable<string>): Set<string> {
    const seen = new Set(files);
    for (const file of seen) {
      const isTable = this.tables.has(file);
      for (const target of this.#modules.importsOf(file)) {
        if (!this.tables.has(target) && !isAside(target) && !(isTable && this.#pages.has(target))) seen.add(target);
      }
    }
    return seen;
  }
}

/** What the app shows around all pages: what leads to its lists of routes, with all that this uses. */
function frameOfApp(modules: ProjectModules, reach: Reach, pages: readonly ReadonlySet<string>[]): Set<string> {
  const ofPages = new Set(pages.flatMap((files) => [...files]));
  const importers = new Map<string, string[]>();
  for (const file of modules.files.filter((one) => !isAside(one) && !ofPages.has(one))) {
    for (const target of modules.importsOf(file)) importers.set(target, [...(importers.get(target) ?? []), file]);
  }
  const above = new Set([...reach.tables].filter((file) => !ofPages.has(file)));
  for (const file of above) for (const importer of importers.get(file) ?? []) above.add(importer);
  return reach.from(above);
}

function countUses(sets: readonly ReadonlySet<string>[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const files of sets) for (const file of files) counts.set(file, (counts.get(file) ?? 0) + 1);
  return counts;
}

/** By the name of the file that they test, in its folder or in one beside it. */
function testsByFile(modules: ProjectModules): Map<string, string[]> {
  const tests = new Map<string, string[]>();
  for (const file of modules.files) {
    const tested = /^(.*?)(?:__tests__\/)?([^/]+)\.(?:test|spec|stories|cy)\.\w+$/.exec(file);
    if (tested) tests.set(`${tested[1]}${tested[2]}`, [...(tests.get(`${tested[1]}${tested[2]}`) ?? []), file]);
  }
  return tests;
}

const nameOf = (file: string) => file.replace(/\.\w+$/, "");

/** In a repository of several apps, the one that a file belongs to. */
const packageOf = (file: string) => /^(?:apps|packages)\/([^/]+)\//.exec(file)?.[1] ?? "core";

/** Pages that open as they are come first, then those nearer to the top. */
const openness = ({ path }: AppRoute) => (/[:*]/.test(path) ? 100 : 0) + stepsOf(path).length;

const stepsOf = (path: string) => path.split("/").filter(Boolean);

/** Tells for an address what all of its place begin with. */
export function groupsOf(routes: readonly AppRoute[]): (path: string) => string {
  const start = commonStart(routes);
  return (path) => {
    const steps = stepsOf(path);
    const isInside = steps.length > start.length && start.every((step, index) => steps[index] === step);
    // What is shorter than the common start is where the app begins.
    return isInside ? `/${steps.slice(0, start.length + 1).join("/")}` : start.length > 0 && steps.length <= start.length ? "/" : `/${steps[0] ?? ""}`;
  };
}

/** What all addresses begin with and what is no place itself, such as a language or "app". */
function commonStart(routes: readonly AppRoute[]): string[] {
  const all = routes.map(({ path }) => stepsOf(path)).filter((steps) => steps.length > 0);
  const start: string[] = [];
  for (;;) {
    const depth = start.length;
    const deeper = all.filter((steps) => steps.length > depth + 1);
    const next = deeper[0]?.[depth];
    const isPlace = !next?.startsWith(":") && all.some((steps) => steps.length === depth + 1);
    const isCommon = all.every((steps) => steps.length <= depth || steps[depth] === next);
    if (next === undefined || isPlace || !isCommon || new Set(deeper.map((steps) => steps[depth + 1])).size < 2) return start;
    start.push(next);
  }
}
