import { statSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { setImmediate } from "node:timers/promises";
import { listRepoFiles } from "../../coder/repo-files.ts";
import type { Reference } from "../routes/route-tables.ts";
import { templateFile } from "../routes/written-pages.ts";
import { moduleFacts, type ModuleFacts } from "./module-facts.ts";
import { ModuleFinder } from "./module-finder.ts";

export const codeFile = /\.(?:[cm]?[jt]sx?|vue|svelte|astro|mdx|html?|py|rb|php)$/i;
/** What tells where an import leads. */
const settingsFile = /(?:^|\/)(?:package|[jt]sconfig[\w.-]*)\.json$/;
const largestFile = 500_000;
const atOnce = 64;

interface KnownFile {
  /** Size and time of the last change. */
  state: string;
  facts: ModuleFacts | null;
}

/** A project's files and what leads from one to another. Only what has changed since the last look is read again. */
export class ProjectModules {
  readonly folder: string;
  #known = new Map<string, KnownFile>();
  #finder: ModuleFinder;
  #targets = new Map<string, readonly string[]>();

  constructor(folder: string) {
    this.folder = folder;
    this.#finder = new ModuleFinder(folder, new Set());
  }

  get files(): string[] {
    return [...this.#known.keys()];
  }

  /** Whether anything is other than at the last look. */
  async look(): Promise<boolean> {
    const files = await listRepoFiles(this.folder);
    const states = await this.#statesOf(files);
    const changed = files.filter((_, index) => this.#known.get(files[index] ?? "")?.state !== states[index]);
    const isOtherList = files.length !== this.#known.size || changed.some((file) => !this.#known.has(file));
    if (changed.length === 0 && !isOtherList) return false;
    const read = new Map<string, ModuleFacts | null>();
    for (let start = 0; start < changed.length; start += atOnce) {
      await Promise.all(changed.slice(start, start + atOnce).map(async (file) => read.set(file, await this.#read(file))));
    }
    this.#known = new Map(files.map((file, index) => [file, { state: states[index] ?? "", facts: read.get(file) ?? this.#known.get(file)?.facts ?? null }]));
    if (isOtherList || changed.some((file) => settingsFile.test(file))) {
      this.#finder = new ModuleFinder(this.folder, new Set(files));
      this.#targets.clear();
    }
    // What a file hands on, others reach through it.
    if (changed.some((file) => read.get(file)?.handsOn.length)) this.#targets.clear();
    else for (const file of changed) this.#targets.delete(file);
    return true;
  }

  factsOf(file: string): ModuleFacts | null {
    return this.#known.get(file)?.facts ?? null;
  }

  /** The project's own files that a file imports. */
  importsOf(file: string): readonly string[] {
    const known = this.#targets.get(file);
    if (known) return known;
    const facts = this.factsOf(file);
    const references = facts ? [...facts.imports, ...facts.handsOn] : [];
    const targets = [...new Set(references.flatMap((reference) => this.find(file, reference)))];
    this.#targets.set(file, targets);
    return targets;
  }

  /** Where the thing that a file imports is made: files that only hand things on are passed through. */
  find(importer: string, { module, name }: Reference, seen = new Set<string>()): string[] {
    const file = module === "" ? importer : this.#finder.find(importer, module);
    if (file === null || seen.has(file)) return [];
    const facts = this.factsOf(file);
    if (!facts || name === "*" || facts.handsOn.length === 0 || facts.offers.has(name)) return [file];
    const through = new Set([...seen, file]);
    const named = facts.handsOn.find(({ as }) => as === name && name !== "*");
    if (named) return this.find(file, named, through);
    for (const all of facts.handsOn.filter(({ as }) => as === "*")) {
      const found = this.find(file, { module: all.module, name }, through);
      if (found.some((one) => this.factsOf(one)?.offers.has(name))) return found;
    }
    return [file];
  }

  async #read(file: string): Promise<ModuleFacts | null> {
    if (!codeFile.test(file) && !templateFile.test(file)) return null;
    const text = await readFile(join(this.folder, file), "utf8").catch(() => "");
    return text.length > largestFile ? null : moduleFacts(file, text);
  }

  async #statesOf(files: readonly string[]): Promise<string[]> {
    const states: string[] = [];
    for (const [index, file] of files.entries()) {
      const found = statSync(join(this.folder, file), { throwIfNoEntry: false });
      states.push(found ? `${found.size} ${found.mtimeMs}` : "");
      // The host has others to answer.
      if (index % 500 === 499) await setImmediate();
    }
    return states;
  }
}
