import { posix } from "node:path";
import { tidyPath, type AppRoute } from "./app-route.ts";

/** Files that are pages by their place. The first group is the way to the page. */
const appPage = /^((?:.*\/)?app)\/((?:[^/]+\/)*)page\.(?:[jt]sx?|mdx?)$/;
const aroundPage = /^(?:layout|template|loading|error|not-found|default)\.[jt]sx?$/;
const sveltePage = /^((?:.*\/)?src\/routes)\/((?:[^/]+\/)*)\+page\.svelte$/;
const aroundSveltePage = /^\+(?:layout|error|page)[\w.]*\.(?:svelte|[jt]s)$/;
const pagesFolder = /^(?:.*\/)?pages\/((?:[^/]+\/)*[^/]+)\.(?:[jt]sx?|vue|astro|mdx?)$/;
const plainPage = /^(?:public\/|static\/|pages\/|views\/|templates\/)?([^/]+)\.html$/;

/** A folder "pages" makes pages of its files only with one of these. */
const makesPages = new Set(["next", "nuxt", "gatsby", "astro", "vite-plugin-pages", "unplugin-vue-router", "vike", "@generouted/react-router"]);

/** The pages that a project's files are by their names. `packagesOf` tells what the app around a file uses. */
export function fileRoutes(files: readonly string[], packagesOf: (file: string) => readonly string[]): AppRoute[] {
  const found = [...foldersWithPage(files, appPage, aroundPage), ...foldersWithPage(files, sveltePage, aroundSveltePage)];
  found.push(...files.flatMap((file) => {
    const way = pagesFolder.exec(file)?.[1];
    return way && packagesOf(file).some((name) => makesPages.has(name)) ? routeOf(file, way) : [];
  }));
  const plain = files.flatMap((file) => routeOf(file, plainPage.exec(file)?.[1]));
  // A single one is where an app begins, whatever it shows.
  return found.length > 0 || plain.length < 2 ? found : plain;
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
  const steps = way?.split("/") ?? [];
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
