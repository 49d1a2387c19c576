/*
 * Turns the route tables of a project's modules into a flat list of pages, each with its address,
 * the files it shows and the files that frame it. Constants that serve as paths are read from disk
 * first, because the walk over the routes is synchronous and only looks them up. The walk hands
 * address and frame down to children and linked tables, and pages come back up. It also records
 * which tables were reached through others, so the final choice must wait until all tables are
 * walked.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { ProjectModules } from "../modules/project-modules.ts";
import { tidyPath, type AppRoute } from "./app-route.ts";
import { constantIn, type Constant, type Reference, type RouteTable, type WrittenRoute } from "./route-tables.ts";

const aside = /(?:^|\/)(?:tests?|__tests__|__mocks__|e2e|cypress|fixtures|stories)\/|\.(?:test|spec|stories|cy)\.\w+$|\.d\.ts$/;
const deepest = 12;

/** Tests and the like show pages of their own. */
export const isAside = (file: string): boolean => aside.test(file);

interface PlacedTable extends RouteTable {
  file: string;
}

/** The pages that the tables of a router name, with those that stand in tables of their own. */
export async function routerRoutes(modules: ProjectModules): Promise<AppRoute[]> {
  const files = modules.files.filter((file) => !isAside(file));
  const tables = files.flatMap((file): PlacedTable[] => (modules.factsOf(file)?.tables ?? []).map((table) => ({ ...table, file })));
  if (tables.length === 0) return [];
  const routers = new Set(files.filter((file) => modules.factsOf(file)?.isRouter));
  const usedByRouter = new Set([...routers].flatMap((file) => modules.importsOf(file)));
  const constants = await readConstants(modules, tables);
  const find = (file: string, reference: Reference) => findTables(modules, tables, file, reference);

  const nested = new Set<PlacedTable>();
  const walk = (file: string, route: WrittenRoute, above: { path: string; frame: string[] }, depth: number): AppRoute[] => {
    const own = typeof route.path === "object" && route.path ? constants.get(keyOf(file, route.path)) : route.path;
    // A constant without a known value drops its route and everything below it. The depth limit
    // ends the walk where tables show each other in a circle.
    if (typeof own !== "string" || depth > deepest) return [];
    // Under "/shop", "tea" becomes "/shop/tea", while "/shop/tea" already holds the address above
    // it and stays as it is.
    const path = own.startsWith("/") && own.startsWith(above.path) ? own : `${above.path}/${own}`;
    const shown = [...new Set(route.shows.flatMap((reference) => modules.find(file, reference)))];
    const inner = route.tables.flatMap((reference) => find(file, reference));
    // "/shop/*" leaves the rest to what it shows.
    if (own.endsWith("*")) inner.push(...tables.filter((table) => table.file !== file && shown.includes(table.file)));
    for (const table of inner) nested.add(table);
    const base = { path: path.replace(/\/?\*$/, ""), frame: [...above.frame, ...shown] };
    const below = [
      ...route.children.flatMap((child) => walk(file, child, base, depth + 1)),
      ...inner.flatMap((table) => table.routes.flatMap((child) => walk(table.file, child, base, depth + 1))),
    ];
    // An index route is always a place, while "" and "*" alone are not. With pages below it, a
    // route also drops out if it shows nothing, ends in a star or stands at "/".
    const isPlace = route.isIndex || (own !== "" && own !== "*" && !(below.length > 0 && (shown.length === 0 || own.endsWith("*") || tidyPath(path) === "/")));
    // A page below at the same address, such as an index child, stands for this one and already
    // has its files in the frame.
    const isShownBelow = below.some((page) => page.path === tidyPath(base.path));
    if (!isPlace || isShownBelow || route.isRedirect) return below;
    const page = { path: tidyPath(base.path), from: "router", files: shown.length > 0 ? shown : [file], frame: above.frame, table: file } as const;
    return [page, ...below];
  };

  const top = { path: "", frame: [] };
  const pages = tables.map((table) => ({ table, found: table.routes.flatMap((route) => walk(table.file, route, top, 0)) }));
  const isUsed = ({ file }: PlacedTable) => routers.has(file) || usedByRouter.has(file);
  // Pages of a nested table already came out under the route that leads to it.
  return pages.filter(({ table }) => !nested.has(table) && isUsed(table)).flatMap(({ found }) => found);
}

function findTables(modules: ProjectModules, tables: readonly PlacedTable[], from: string, reference: Reference): PlacedTable[] {
  const places = modules.find(from, reference);
  // A table in the referring file itself matches only a reference without a module.
  const there = tables.filter((table) => places.includes(table.file) && (table.file !== from || reference.module === ""));
  const named = there.filter(({ name }) => name === reference.name);
  // A default export has its own name in there.
  return named.length > 0 || reference.module === "" ? named : there;
}

async function readConstants(modules: ProjectModules, tables: readonly PlacedTable[]): Promise<Map<string, string>> {
  const found = new Map<string, string>();
  const constants = tables.flatMap(({ file, routes }) => constantsIn(routes).map((constant) => ({ file, constant })));
  for (const { file, constant } of constants) {
    const [place] = modules.find(file, constant);
    const text = place && (await readFile(join(modules.folder, place), "utf8").catch(() => ""));
    const value = place && text ? await constantIn(place, text, constant) : null;
    if (value !== null) found.set(keyOf(file, constant), value);
  }
  return found;
}

function constantsIn(routes: readonly WrittenRoute[]): Constant[] {
  return routes.flatMap(({ path, children }) => [...(typeof path === "object" && path ? [path] : []), ...constantsIn(children)]);
}

function keyOf(file: string, { module, name, keys }: Constant): string {
  // The file belongs to the key because the same module and name can mean something else in
  // another file.
  return [file, module, name, ...keys].join("\0");
}
