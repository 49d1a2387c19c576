/*
 * Collects the addresses of an app's pages without running it. `routeOfFile` derives them from
 * where files lie, `routesIn` from what the code says, and `findRoutes` brings both into one form,
 * removes doubles and drops what can't be opened as it stands. Files that can't be read or are too
 * large count as empty.
 */
import { readFile, stat } from "node:fs/promises";
import { join } from "node:path";

const mostRoutes = 100;
const mostFilesRead = 400;
const largestFile = 200_000;
const atOnce = 32;

/** Files that are pages by their place. The first group is the way to the page. */
const pageFiles = [
  /(?:^|\/)app\/((?:[^/]+\/)*)page\.(?:[jt]sx?|mdx?)$/,
  /(?:^|\/)src\/routes\/((?:[^/]+\/)*)\+page\.svelte$/,
  /(?:^|\/)pages\/((?:[^/]+\/)*[^/]+)\.(?:[jt]sx|vue|astro|mdx?)$/,
];
const plainPage = /^(?:public\/|static\/)?([^/]+\.html)$/;

const code = /\.(?:[cm]?[jt]sx?|vue|svelte|py|rb|php)$/;
const aside = /(?:^|\/)(?:tests?|__tests__|fixtures|scripts)\/|\.(?:test|spec|d)\.|(?:^|\/)test_/;
/** Where a router's table or a server's own code names a page. */
const namedRoutes: readonly { in: RegExp; route: RegExp }[] = [
  { in: /<Route\b/, route: /<Route\b[^>]*?\bpath=\{?["'`](\/?[^"'`]*)["'`]/g },
  { in: /\b(?:createRouter|create\w*Router|RouteObject|useRoutes|VueRouter)\b/, route: /\bpath:\s*["'`](\/?[^"'`]*)["'`]/g },
  { in: /\b(?:express|fastify|hono|koa|polka|Flask|FastAPI|sinatra)\b/i, route: /(?:\.(?:get|route|all)|^\s*get)\s*\(?\s*["'`](\/[^"'`]*)["'`]/gm },
  { in: /\bcreateServer\b|\bBun\.serve\b|\bfetch\(request/, route: /\b(?:pathname|url|path)\s*===?\s*["'`](\/[^"'`]*)["'`]|\bcase\s+["'`](\/[^"'`]*)["'`]/g },
];

/** The app's pages, as its files and its code name them. What only a value completes can't be opened, and is left out. */
export async function findRoutes(folder: string, files: readonly string[]): Promise<string[]> {
  const byPlace = files.flatMap(routeOfFile);
  // Filtered before the cut, so that tests and scripts don't use up the 400 places.
  const sources = files.filter((file) => code.test(file) && !aside.test(file)).slice(0, mostFilesRead);
  const named: string[] = [];
  // At most 32 files are read at a time; 400 take 13 rounds.
  for (let start = 0; start < sources.length; start += atOnce) {
    const texts = await Promise.all(sources.slice(start, start + atOnce).map((file) => readSmall(join(folder, file))));
    named.push(...texts.flatMap(routesIn));
  }
  // "users/" and "//users" both become "/users", while an empty route becomes "/" and keeps its
  // slash.
  const routes = new Set([...byPlace, ...named].map((route) => `/${route}`.replace(/\/{2,}/g, "/").replace(/(?<=.)\/$/, "")));
  // Drops routes with signs such as ":", "*" or "[", and those under /api. Sorting before the cut
  // makes the remaining 100 independent of the order of the files.
  return [...routes].filter((route) => /^\/[\w./~-]*$/.test(route) && !/^\/api(?:\/|$)/i.test(route)).sort().slice(0, mostRoutes);
}

function routeOfFile(file: string): string[] {
  const plain = plainPage.exec(file)?.[1];
  if (plain) return [plain === "index.html" ? "/" : plain];
  // Compared with undefined, because the page at the root, "app/page.tsx", gives an empty string.
  const way = pageFiles.map((pattern) => pattern.exec(file)?.[1]).find((found) => found !== undefined);
  if (way === undefined) return [];
  // Folders in round brackets don't show in the address: "app/(shop)/cart/page.tsx" gives "cart".
  const steps = way.split("/").filter((step) => step && !/^\(.*\)$/.test(step));
  const isPart = steps.some((step) => /^[_@]/.test(step));
  return isPart ? [] : [steps.join("/").replace(/(?:^|\/)index$/, "")];
}

function routesIn(text: string): string[] {
  return namedRoutes.filter((kind) => kind.in.test(text)).flatMap(({ route }) => {
    // The last kind has two groups, and just one of them matches at a time.
    return [...text.matchAll(route)].map(([, one, other]) => one ?? other ?? "");
  });
}

async function readSmall(path: string): Promise<string> {
  const isSmall = await stat(path).then((file) => file.isFile() && file.size <= largestFile, () => false);
  return isSmall ? readFile(path, "utf8").catch(() => "") : "";
}
