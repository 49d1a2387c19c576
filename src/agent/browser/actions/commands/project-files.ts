import { inPlace, projectRoot } from "#common/guards/programs/commands-in.ts";
import type { FileNames } from "#common/guards/programs/files-run.ts";
import { NamedFiles, withoutEnding } from "#common/guards/programs/named-files.ts";
import type { FileTime } from "#common/operations/project-file-operations.ts";
import { isEnvFile } from "#common/projects/env-files.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";

export interface Found {
  path: string;
  text: string;
}

interface OtherProject {
  folder: string;
  /** Seen from this one: "../candles". */
  way: string;
}

const mostListed = 20_000;
/** The host answers others in between. */
const readAtOnce = 100;

/** A project's own files, as a command finds them, and those of the owner's other projects to which it leads. */
export class ProjectFiles implements FileNames {
  /** Of them and of others that were asked for, those of which nobody can say what they hold: a built program, say, or one that is too large. */
  readonly unread = new Set<string>();
  /** The project's folder on the disk. */
  readonly folder: string;
  /** Where links lead, seen from the project: "../candles" for "dist". */
  readonly links = new Map<string, string>();
  readonly #listed = new Set<string>();
  /** "cart" for "cart.ts" and "cart/index.ts", as a program names what it loads. */
  readonly #modules = new Set<string>();
  readonly #others: readonly OtherProject[];
  readonly #opened = new Set<OtherProject>();
  readonly #texts = new Map<string, Promise<string | null>>();
  #names: readonly string[] = [];
  #named: NamedFiles | null = null;

  private constructor(folder: string, others: readonly OtherProject[]) {
    this.folder = folder;
    this.#others = others;
  }

  static async of(folder: string): Promise<ProjectFiles> {
    const hub = await getShellBridge()?.projectsGetHub?.().catch(() => null);
    const others = (hub?.projects ?? []).flatMap(({ path = "" }) => (path && path !== folder ? [{ folder: path, way: wayTo(path, folder) }] : []));
    // A project may lie in another one.
    const files = new ProjectFiles(folder, others.filter(({ way }) => way.startsWith("..")).toSorted((one, other) => other.way.length - one.way.length));
    await files.#list(folder, "");
    return files;
  }

  /** All but those that tools have put there. */
  get names(): readonly string[] {
    return this.#names;
  }

  get named(): NamedFiles {
    return (this.#named ??= new NamedFiles(this.#names));
  }

  has(path: string): boolean {
    return this.#listed.has(path);
  }

  /** Whether passwords and keys stand there, if only by way of a link. */
  keepsSecrets(path: string): boolean {
    const link = [...this.links].find(([name]) => path === name || path.startsWith(`${name}/`));
    return isEnvFile(path) || (link !== undefined && isEnvFile(link[1] + path.slice(link[0].length)));
  }

  /** Of all names that a loaded file may have, one is right. Some stand in no list, such as links and what tools have made. */
  mayHold(path: string): boolean {
    return this.has(path) || !this.#modules.has(withoutEnding(path));
  }

  /** Also one in which only tools have put something. */
  async hasFolder(path: string): Promise<boolean> {
    if (path === "" || this.#names.some((name) => name.startsWith(`${path}/`))) return true;
    const found = await getShellBridge()?.coderListRepoFiles?.({ cwd: `${this.folder}/${path}`, query: "", limit: 1 }).catch(() => null);
    return found?.ok !== false;
  }

  /** A line may name the whole way to a project. */
  seenFromHere(line: string): string {
    const isWhole = (path: string) => new RegExp(`${escapePattern(path)}(?![\\w.-])`, "g");
    return [{ folder: this.folder, way: "" }, ...this.#others].toSorted((one, other) => other.folder.length - one.folder.length)
      .reduce((text, { folder, way }) => text.replace(isWhole(folder), () => `/${projectRoot}${way && `/${way}`}`), line);
  }

  /** Whether a path outside leads to another project of the owner's. Its files count from then on. */
  async open(path: string): Promise<void> {
    const other = this.#otherAround(path);
    if (!other || this.#opened.has(other)) return;
    this.#opened.add(other);
    await this.#list(other.folder, `${other.way}/`);
  }

  isOfOwner(path: string): boolean {
    return !path.startsWith("..") || this.#otherAround(path) !== null;
  }

  /** Whatever they hold; null for each that can't be read. As they stood when somebody first asked for them here. */
  async readWhole(paths: readonly string[]): Promise<{ path: string; text: string | null }[]> {
    const wanted = [...new Set(paths)];
    this.#fetch(wanted.filter((path) => !this.#texts.has(path)));
    return Promise.all(wanted.map(async (path) => ({ path, text: (await this.#texts.get(path)) ?? null })));
  }

  /** Those of them that are there, and hold text. */
  async read(paths: readonly string[]): Promise<Found[]> {
    return (await this.readWhole(paths)).flatMap(({ path, text }) => {
      const isReadable = text !== null && !text.includes("\0");
      // Of mere guesses, most lead nowhere.
      if (!isReadable && (this.has(path) || text !== null) && !path.includes("node_modules/")) this.unread.add(path);
      return isReadable && text !== "" ? [{ path, text }] : [];
    });
  }

  /** As they stand now. Those that aren't there have none. */
  async readTimes(paths: readonly string[]): Promise<ReadonlyMap<string, FileTime>> {
    const read = this.#inParts(paths).map(async ({ folder, names, some }) => {
      const times = await getShellBridge()?.projectReadTimes?.(folder, names).catch(() => null);
      return some.flatMap((path, place) => (times?.[place] ? [[path, times[place]] as const] : []));
    });
    return new Map((await Promise.all(read)).flat());
  }

  #fetch(paths: readonly string[]): void {
    for (const { folder, names, some } of this.#inParts(paths)) {
      const read = getShellBridge()?.projectReadFiles?.(folder, names).catch(() => []);
      some.forEach((path, place) => this.#texts.set(path, Promise.resolve(read).then((texts) => texts?.[place] ?? null)));
    }
  }

  /** As the host is asked for them: by their `names` in the `folder` of one project. */
  #inParts(paths: readonly string[]): { folder: string; names: string[]; some: string[] }[] {
    return [...new Set(paths.map((path) => this.#otherAround(path)))].flatMap((other) => {
      const own = paths.filter((path) => this.#otherAround(path) === other);
      return Array.from({ length: Math.ceil(own.length / readAtOnce) }, (_, part) => {
        const some = own.slice(part * readAtOnce, (part + 1) * readAtOnce);
        return { folder: other?.folder ?? this.folder, some, names: other ? some.map((path) => path.slice(other.way.length + 1)) : some };
      });
    });
  }

  #otherAround(path: string): OtherProject | null {
    return (path.startsWith("..") && this.#others.find(({ way }) => path === way || path.startsWith(`${way}/`))) || null;
  }

  async #list(folder: string, way: string): Promise<void> {
    const found = await getShellBridge()?.coderListRepoFiles?.({ cwd: folder, query: "", limit: mostListed, withKept: true }).catch(() => null);
    if (!found?.ok) return;
    const names = found.files.map((path) => way + path);
    this.#names = [...this.#names, ...names];
    this.#named = null;
    for (const [link, end] of Object.entries(found.links ?? {})) this.links.set(way + link, inPlace(way, end));
    for (const name of names) {
      this.#listed.add(name);
      this.#modules.add(withoutEnding(name));
    }
  }
}

function wayTo(folder: string, from: string): string {
  const [to, start] = [folder, from].map((path) => path.split(/[\\/]/).filter(Boolean)) as [string[], string[]];
  const shared = to.findIndex((name, place) => name !== start[place]);
  const same = shared === -1 ? to.length : shared;
  return [...start.slice(same).map(() => ".."), ...to.slice(same)].join("/");
}
