import { mapApp, type AppMap } from "./app-index.ts";
import { ProjectModules } from "./modules/project-modules.ts";

interface Known {
  modules: ProjectModules;
  map: AppMap | null;
  /** Each look begins when the one before has ended, and sees what has changed since. */
  last: Promise<unknown>;
}

/** The maps of the owner's apps, each as its folder is at the moment. */
export class AppMaps {
  readonly #known = new Map<string, Known>();

  /** `folder` is a real path. */
  async read(folder: string, { isAnew = false } = {}): Promise<AppMap> {
    if (isAnew) this.#known.delete(folder);
    const known = this.#known.get(folder) ?? { modules: new ProjectModules(folder), map: null, last: Promise.resolve() };
    this.#known.set(folder, known);
    const map = known.last.then(() => bringUpToDate(known));
    known.last = map.catch(() => {});
    return map;
  }

  /** The app's own files that one of its files imports, as of now. */
  async importsOf(folder: string, file: string): Promise<readonly string[]> {
    await this.read(folder);
    return this.#known.get(folder)?.modules.importsOf(file) ?? [];
  }
}

async function bringUpToDate(known: Known): Promise<AppMap> {
  const hasChanged = await known.modules.look();
  known.map = hasChanged || !known.map ? await mapApp(known.modules) : known.map;
  return known.map;
}
