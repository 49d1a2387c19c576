import { getShellBridge } from "#platform/shell/shell-bridge.ts";

export interface Found {
  path: string;
  text: string;
}

const mostListed = 20_000;
const missing = "File not found:";

/** A project's own files, as a command finds them. */
export class ProjectFiles {
  /** All but those that tools have put there. */
  readonly names: readonly string[];
  /** Of them and of others that were asked for, those of which nobody can say what they hold: a built program, say, or one that is too large. */
  readonly unread = new Set<string>();
  /** The project's folder on the disk. */
  readonly folder: string;
  readonly #listed: ReadonlySet<string>;
  /** "cart" for "cart.ts" and "cart/index.ts", as a program names what it loads. */
  readonly #modules: ReadonlySet<string>;

  private constructor(folder: string, names: readonly string[]) {
    this.folder = folder;
    this.names = names;
    this.#listed = new Set(names);
    this.#modules = new Set(names.map(moduleOf));
  }

  static async of(folder: string): Promise<ProjectFiles> {
    const found = await getShellBridge()?.coderListRepoFiles?.({ cwd: folder, query: "", limit: mostListed }).catch(() => null);
    return new ProjectFiles(folder, found?.ok ? found.files.filter((path) => !path.includes("node_modules/")) : []);
  }

  has(path: string): boolean {
    return this.#listed.has(path);
  }

  /** Of all names that a loaded file may have, one is right. Some stand in no list, such as links and what tools have made. */
  mayHold(path: string): boolean {
    return this.has(path) || !this.#modules.has(moduleOf(path));
  }

  /** Those of them that are there, and hold text. */
  async read(paths: readonly string[]): Promise<Found[]> {
    const texts = await Promise.all([...new Set(paths)].map(async (path) => ({ path, text: await getShellBridge()?.projectReadFile?.(this.folder, path).catch(() => null) })));
    return texts.flatMap(({ path, text }) => {
      const isReadable = typeof text === "string" && !text.includes("\0");
      // Of mere guesses, most lead nowhere.
      if (!isReadable && (this.has(path) || typeof text === "string") && !path.includes("node_modules/")) this.unread.add(path);
      return isReadable && text !== "" && !text.startsWith(missing) ? [{ path, text }] : [];
    });
  }
}

function moduleOf(path: string): string {
  return path.replace(/(?:\/(?:index|package|__main__))?\.\w+$/, "");
}
