import { createHash, randomUUID } from "node:crypto";
import { mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { z } from "zod";
import { parseJson } from "#common/text/parse-json.ts";
import { writeFileAtomically } from "../../data/atomic-file.ts";
import { look } from "../kept-files.ts";
import { fileStateSchema } from "./file-state.ts";

const stateSchema = fileStateSchema.nullable();
/** A file as it stood before and, once the change has ended, afterwards. Null stands for nothing. */
const besideFileSchema = z.tuple([z.string(), stateSchema, stateSchema.optional()]);
const recordSchema = z.object({ folder: z.string(), files: z.array(besideFileSchema) });
export type BesideFile = z.infer<typeof besideFileSchema>;

/** The names stand in the project's repository, where a stranger may have written them. */
const recordName = /^[\da-f]{16}\/[\da-f-]{36}$/;
const month = 30 * 24 * 60 * 60 * 1000;

/** What is known of the files that git doesn't keep in a project's folder, and their copies. All of it lies in the studio's own folder. */
export class BesideRecords {
  readonly #root: string;
  readonly #folder: string;
  readonly #name: string;

  constructor(dataFolder: string, folder: string) {
    this.#root = join(dataFolder, "kept-files");
    this.#folder = folder;
    this.#name = createHash("sha256").update(folder).digest("hex").slice(0, 16);
  }

  /** Where the copies lie that a record names: the project may have been in another folder then. */
  copiesFor(record = `${this.#name}/`): string {
    const place = join(this.#root, dirname(`${record}.`), "copies");
    mkdirSync(place, { recursive: true, mode: 0o700 });
    return place;
  }

  /** The record that belongs to a checkpoint. */
  nameFor(tag: string): string {
    return `${this.#name}/${createHash("sha256").update(tag).digest("hex").slice(0, 36)}`;
  }

  /** How the files stood when they were last looked at. */
  readLatest(): BesideFile[] {
    return this.#readFile(join(this.#root, this.#name, "latest.json"));
  }

  writeLatest(files: readonly BesideFile[]): void {
    // Without it, they are only copied anew.
    writeFileSync(join(this.#root, this.#name, "latest.json"), this.#textOf(files), { mode: 0o600 });
  }

  read(record: string): BesideFile[] {
    return recordName.test(record) ? this.#readFile(join(this.#root, `${record}.json`)) : [];
  }

  write(files: readonly BesideFile[], record = `${this.#name}/${randomUUID()}`): string {
    writeFileAtomically(join(this.#root, `${record}.json`), this.#textOf(files), 0o600);
    return record;
  }

  /** Forgets all records but those that are still in use, and the copies that none of them names. */
  tidyUp(used: ReadonlySet<string>): void {
    const place = join(this.#root, this.#name);
    const records = namesIn(place).filter((name) => recordName.test(`${this.#name}/${name.replace(".json", "")}`));
    const isUsed = (name: string) => used.has(`${this.#name}/${name.replace(".json", "")}`);
    for (const name of records) if (!isUsed(name)) rmSync(join(place, name), { force: true });
    const files = [...this.readLatest(), ...records.filter(isUsed).flatMap((name) => this.#readFile(join(place, name)))];
    const copies = new Set(files.flatMap(([, before]) => (before ?? []).map(({ copy }) => copy)));
    for (const copy of namesIn(join(place, "copies"))) if (!copies.has(copy)) rmSync(join(place, "copies", copy), { force: true });
  }

  #textOf(files: readonly BesideFile[]): string {
    return JSON.stringify({ folder: this.#folder, files });
  }

  #readFile(path: string): BesideFile[] {
    return readRecord(path)?.files ?? [];
  }
}

function namesIn(place: string): string[] {
  return look(place) ? readdirSync(place) : [];
}

/** Missing where it was damaged as well: the rest of the change can be taken back all the same. */
function readRecord(path: string): z.infer<typeof recordSchema> | undefined {
  return look(path) ? recordSchema.safeParse(parseJson(readFileSync(path, "utf8"))).data : undefined;
}

/** A project that was deleted or moved away keeps its copies as long as other changes are kept. */
export function forgetGoneFolders(dataFolder: string): void {
  const root = join(dataFolder, "kept-files");
  for (const name of namesIn(root)) {
    const folder = readRecord(join(root, name, "latest.json"))?.folder;
    const isOld = statSync(join(root, name)).mtimeMs < Date.now() - month;
    if (isOld && !(folder && look(folder))) rmSync(join(root, name), { recursive: true, force: true });
  }
}
