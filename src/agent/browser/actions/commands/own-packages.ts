/*
 * Turns the packages that program texts load into the paths at which each may begin, and tells
 * whether a path in node_modules counts as the project's own. `loadedBy` notes in `#folders` each
 * folder that it gives out, and `isOwn` looks there, so an unlisted package counts as own only
 * after `loadedBy` has met it.
 */
import { packagesLoadedBy } from "#common/guards/programs/reaching-lines.ts";
import type { Found, ProjectFiles } from "./project-files.ts";

const lists = ["package-lock.json", "pnpm-lock.yaml", "yarn.lock", "bun.lock"];
const mostManifests = 100;

/** What packages load, others answer for, unless they are the project's own: git keeps them with it, they are a part of it, or no list names them. */
export class OwnPackages {
  readonly #files: ProjectFiles;
  readonly #folders = new Set<string>();
  #known: Promise<{ manifests: readonly Found[]; listed: string }> | null = null;

  constructor(files: ProjectFiles) {
    this.#files = files;
  }

  isOwn(path: string): boolean {
    const [, folder = ""] = /^(.*node_modules\/(?:@[^/]+\/)?[^/]+)\//.exec(path) ?? [];
    return folder === "" || this.#files.has(path) || this.#folders.has(folder);
  }

  /** Where they begin. */
  async loadedBy(texts: readonly Found[]): Promise<string[]> {
    const names = [...new Set(texts.filter(({ path }) => !path.endsWith(".py")).flatMap(({ text }) => packagesLoadedBy(text)))];
    if (names.length === 0) return [];
    // The promise itself is kept, so calls that overlap share one reading.
    const { manifests, listed } = await (this.#known ??= this.#read());
    return names.flatMap((name) => {
      const part = manifests.find(({ text }) => text.replace(/\s/g, "").includes(`"name":"${name}"`));
      if (part) return part.path.replace(/[^/]*$/, "");
      const isListed = [`"${name}"`, `/${name}"`, `${name}@`].some((entry) => listed.includes(entry));
      // A package that some list names is left out, unless its package.json is among the project's
      // files.
      return isListed && !this.#files.has(`node_modules/${name}/package.json`) ? [] : `node_modules/${name}/`;
    }).flatMap((folder) => {
      // Without the last slash, as `isOwn` cuts its folders.
      this.#folders.add(folder.slice(0, -1));
      return [`${folder}package.json`, `${folder}index.js`];
    });
  }

  async #read(): Promise<{ manifests: readonly Found[]; listed: string }> {
    const paths = this.#files.names.filter((path) => /(?:^|\/)package\.json$/.test(path) && !path.includes("node_modules/")).slice(0, mostManifests);
    const [manifests, locks] = await Promise.all([this.#files.read(paths), this.#files.read(lists)]);
    return { manifests, listed: [...manifests, ...locks].map(({ text }) => text).join("\n") };
  }
}
