import { posix } from "node:path";
import { tidyPath, type AppRoute } from "./app-route.ts";
import type { WrittenPages } from "./written-pages.ts";

/** Files that are pages by their place. The first group is the way to the page. */
const appPage = /^((?:.*\/)?app)\/((?:[^/]+\/)*)page\.(?:[jt]sx?|mdx?)$/;
const aroundPage = /^(?:layout|template|loading|error|not-found|default)\.[jt]sx?$/;
const sveltePage = /^((?:.*\/)?src\/routes)\/((?:[^/]+\/)*)\+page\.svelte$/;
const aroundSveltePage = /^\+(?:layout|error|page)[\w.]*\.(?:svelte|[jt]s)$/;
const pagesFolder = /^(?:.*\/)?pages\/((?:[^/]+\/)*[^/]+)\.(?:[jt]sx?|vue|astro|mdx?)$/;
const plainPage = /^(?:public\/|static\/|pages\/|views\/|templates\/)?([^/]+)\.html$/;
/** Deeper ones only where they are documents of their own: many an app keeps parts of its pages so. */
const deepPage = /^(?:(?:public|static|pages|views|templates|www|htdocs)\/)?((?:[^/]+\/)*[^/]+)\.html?$/;
const phpPage = /^(?:(?:public|www|htdocs)\/)?((?:[^/]+\/)*[^/.]+\.php)$/;
/** Of these, a site generator makes a page each; what stands in capitals is for those who work on the site. */
const templatePage = /^((?:[^/]+\/)*(?![A-Z_]+\.)[^/.]+)\.(?:njk|liquid|hbs|webc|md|html|11ty\.[cm]?js)$/;

/** A folder "pages" makes pages of its files only with one of these. */
const makesPages = new Set(["next", "nuxt", "gatsby", "astro", "vite-plugin-pages", "unplugin-vue-router", "vike", "@generouted/react-router"]);

interface AboutFiles {
  /** What the app around a file uses. */
  packagesOf: (file: string) => readonly string[];
  writtenIn: (file: string) => WrittenPages | undefined;
  /** Whether others take it in. */
  isPart: (file: string) => boolean;
}

/** The pages that a project's files are by their names. */
export function fileRoutes(files: readonly string[], { packagesOf, writtenIn, isPart }: AboutFiles): AppRoute[] {
  const found = [...foldersWithPage(files, appPage, aroundPage), ...foldersWithPage(files, sveltePage, aroundSveltePage)];
  found.push(...files.flatMap((file) => {
    const way = pagesFolder.exec(file)?.[1];
    return way && packagesOf(file).some((name) => makesPages.has(name)) ? routeOf(file, way) : [];
  }));
  if (files.some((file) => packagesOf(file).includes("@11ty/eleventy"))) return [...found, ...templateRoutes(files, writtenIn)];
  const plain = files.flatMap((file) => {
    if (isPart(file)) return [];
    const { isWhole = false, hasMarkup = false } = writtenIn(file) ?? {};
    const [deep, php] = [isWhole && deepPage.exec(file)?.[1], hasMarkup && phpPage.exec(file)?.[1]];
    return routeOf(file, plainPage.exec(file)?.[1] || deep || (php || "").replace(/(?<=^|\/)index\.php$/, "index"));
  });
  // A single one is where an app begins, whatever it shows.
  return found.length > 0 || plain.length < 2 ? found : plain;
}

/** The site begins in the folder that keeps its layouts or data. */
function templateRoutes(files: readonly string[], writtenIn: AboutFiles["writtenIn"]): AppRoute[] {
  const start = files.map((file) => /^((?:[^/]+\/)*)_(?:includes|data|layouts)\//.exec(file)?.[1]).find((folder) => folder !== undefined) ?? "";
  return files.filter((file) => file.startsWith(start)).flatMap((file): AppRoute[] => {
    const way = templatePage.exec(file.slice(start.length))?.[1];
    const address = writtenIn(file)?.address;
    if (!way || address === "") return [];
    return address ? [{ path: tidyPath(address), from: "file_names", files: [file], frame: [] }] : routeOf(file, way);
  });
}

function foldersWithPage(files: readonly string[], page: RegExp, around: RegExp): AppRoute[] {
  const matches = files.flatMap((file) => {
    const [, top, way] = page.exec(file) ?? [];
    return top === undefined || way === undefined ? [] : [{ file, top, steps: way.split("/").filter(Boolean) }];
  });
  const frames = matches.length > 0 ? files.filter((file) => around.test(posix.basename(file)) && !page.test(file)) : [];
  const routes = matches.filter(({ steps }) => !steps.some((step) => /^[_@]/.test(step))).map(({ file, top, steps }): AppRoute => {
    const folders = [top, ...steps.map((_, index) => [top, ...steps.slice(0, index + 1)].join("/"))];
    const own = frames.filter((frame) => posix.dirname(frame) === posix.dirname(file));
    return {
      path: pathOf(steps),
      from: "file_names",
      files: [file, ...(steps.length > 0 ? own : [])],
      frame: frames.filter((frame) => folders.includes(posix.dirname(frame)) && (steps.length === 0 || !own.includes(frame))),
      zone: steps.map((step) => /^\((\w[\w-]*)\)$/.exec(step)?.[1]).find(Boolean),
    };
  });
  // A slot shows its part inside the page that has the same address.
  for (const { file, steps } of matches.filter(({ steps: way }) => way.some((step) => step.startsWith("@")) && !way.some((step) => step.startsWith("_")))) {
    routes.find(({ path }) => path === pathOf(steps))?.files.push(file);
  }
  return routes;
}

function routeOf(file: string, way: string | undefined): AppRoute[] {
  const steps = way ? way.split("/") : [];
  const isPart = steps.length === 0 || steps.some((step) => step.startsWith("_")) || steps[0] === "api" || /^(?:404|500)$/.test(steps.at(-1) ?? "");
  return isPart ? [] : [{ path: pathOf(steps.at(-1) === "index" ? steps.slice(0, -1) : steps), from: "file_names", files: [file], frame: [] }];
}

/** Without groups and slots; "[id]" is ":id", and "[...rest]" is "*". */
function pathOf(steps: readonly string[]): string {
  const shown = steps.filter((step) => !/^(?:\([^.)]*\)|@.*)$/.test(step)).map((step) => {
    const plain = step.replace(/^(?:\(\.+\))+/, "");
    return plain.replace(/^\[\[?\.\.\..*\]$/, "*").replace(/^\[\[?([^\]]+)\]?\]$/, ":$1");
  });
  return tidyPath(shown.join("/"));
}
