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
  const reach = new Reach(modules);
  const used = new Map([...groups].map(([path, pages]) => [path, reach.from(pages.flatMap(({ files, frame }) => [...files, ...frame]))]));
  const ofOthers = countUses([...used.values(), frameOfApp(modules, reach, [...used.values()])]);
  const tests = testsByFile(modules);

  return [...groups].map(([path, pages]): Place => {
    const files = [...(used.get(path) ?? [])];
    const own = files.filter((file) => ofOthers.get(file) === 1);
    const main = pages.find((page) => page.path === path);
    const withTests = (some: readonly string[]) => [...new Set(some.flatMap((file) => [file, ...(tests.get(nameOf(file)) ?? [])]))].toSorted();
    return {
      path,
      route: main?.path ?? pages.toSorted((one, other) => openness(one) - openness(other))[0]?.path ?? path,
      title: path === "/" ? "Home" : /\/[:*][^/]*$/.test(path) ? titleOfPage(path, main?.files[0]) : titleOf(posix.basename(path)),
      zone: pages.map(({ zone }) => zone).find(Boolean) ?? packageOf(pages[0]?.files[0] ?? ""),
      files: withTests(own),
      shared: files.filter((file) => ofOthers.get(file) !== 1).toSorted(),
      parts: partsOf(pages.filter((page) => page !== main), { main, own, reach }).map((part) => ({ ...part, files: withTests(part.files) })),
    };
  });
}

/** Each deeper page, with what no other page of its place uses. */
function partsOf(deeper: readonly AppRoute[], { main, own, reach }: { main: AppRoute | undefined; own: readonly string[]; reach: Reach }): Place["parts"] {
  const paths = [...new Set(deeper.map(({ path }) => path))];
  const used = paths.map((path) => {
    const views = deeper.filter((page) => page.path === path).flatMap(({ files }) => files);
    return { path, first: views[0], files: reach.from(views) };
  });
  const counts = countUses([...used.map(({ files }) => files), reach.from([...(main?.files ?? []), ...deeper.flatMap(({ frame }) => frame)])]);
  return used.map(({ path, first, files }) => ({
    path,
    route: path,
    title: titleOfPage(path, first),
    files: own.filter((file) => files.has(file) && counts.get(file) === 1),
  }));
}

/** What files lead to. A router's file leads to every page, so nobody goes through it. */
class Reach {
  readonly #modules: ProjectModules;

  constructor(modules: ProjectModules) {
    this.#modules = modules;
  }

  from(files: readonly string[]): Set<string> {
    const seen = new Set(files);
    for (const file of seen) {
      if (this.isRouter(file)) continue;
      for (const target of this.#modules.importsOf(file)) if (!this.isRouter(target) && !isAside(target)) seen.add(target);
    }
    return seen;
  }

  isRouter(file: string): boolean {
    const facts = this.#modules.factsOf(file);
    return Boolean(facts?.isRouter && facts.tables.length > 0);
  }
}

/** What the app shows around all pages: of the files that lead to its router, and of the router itself what no page is. */
function frameOfApp(modules: ProjectModules, reach: Reach, pages: readonly ReadonlySet<string>[]): Set<string> {
  const isOfPage = (file: string) => pages.some((files) => files.has(file));
  const routers = modules.files.filter((file) => reach.isRouter(file) && !isAside(file));
  const above = new Set(routers);
  const importers = new Map<string, string[]>();
  for (const file of modules.files.filter((one) => !isAside(one) && !isOfPage(one))) {
    for (const target of modules.importsOf(file)) importers.set(target, [...(importers.get(target) ?? []), file]);
  }
  for (const file of above) for (const importer of importers.get(file) ?? []) above.add(importer);
  const beside = routers.flatMap((file) => modules.importsOf(file).filter((target) => !isOfPage(target)));
  return reach.from([...above, ...beside]);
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
