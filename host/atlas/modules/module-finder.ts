import { join, posix, relative, sep } from "node:path";
import { ResolverFactory } from "oxc-resolver";

const endings = [".tsx", ".ts", ".jsx", ".js", ".mjs", ".cjs", ".vue", ".svelte", ".astro", ".mdx", ".css", ".json"];
const options = {
  extensions: endings,
  extensionAlias: { ".js": [".ts", ".tsx", ".js", ".jsx"], ".jsx": [".tsx", ".jsx"], ".mjs": [".mts", ".mjs"], ".cjs": [".cts", ".cjs"] },
  conditionNames: ["import", "require", "browser", "development", "default"],
  mainFields: ["module", "main"],
};

/** Finds the file of a project that an import means, also where the project's settings give names to its folders. */
export class ModuleFinder {
  readonly #folder: string;
  readonly #files: ReadonlySet<string>;
  readonly #withSettings = new ResolverFactory({ ...options, tsconfig: "auto" });
  readonly #plain: ResolverFactory;
  readonly #packages = new Map<string, string | null>();

  constructor(folder: string, files: ReadonlySet<string>) {
    this.#folder = folder;
    this.#files = files;
    // Where only the bundler's own settings name a folder, it is nearly always one of these.
    const usual = [join(folder, "src"), folder];
    this.#plain = new ResolverFactory({ ...options, alias: { "@": usual, "~": usual } });
  }

  /** Null for a package, and for what isn't there. */
  find(importer: string, name: string): string | null {
    if (name.startsWith(".")) return this.#beside(importer, name);
    const folder = posix.dirname(importer);
    const key = `${folder}\0${name}`;
    const known = this.#packages.get(key);
    if (known !== undefined) return known;
    const found = this.#resolve(importer, name);
    this.#packages.set(key, found);
    return found;
  }

  #beside(importer: string, name: string): string | null {
    const path = posix.join(posix.dirname(importer), name.replace(/[?#].*$/, "")).replace(/\/$/, "");
    const other = path.replace(/\.[cm]?jsx?$/, "");
    const names = [path, ...endings.map((ending) => `${path}${ending}`), ...endings.map((ending) => posix.join(path, `index${ending}`)), ...endings.map((ending) => `${other}${ending}`)];
    return names.find((file) => this.#files.has(file)) ?? null;
  }

  #resolve(importer: string, name: string): string | null {
    const file = join(this.#folder, importer);
    // Settings that can't be read fail every import.
    const path = this.#withSettings.resolveFileSync(file, name).path ?? this.#plain.sync(join(file, ".."), name).path;
    const found = path ? relative(this.#folder, path).split(sep).join("/") : "";
    return this.#files.has(found) ? found : null;
  }
}
