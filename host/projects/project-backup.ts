import { closeSync, createReadStream, lstatSync, mkdirSync, openSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { Zip, ZipDeflate } from "fflate";
import { projectSlug } from "#common/projects/new-project-record.ts";
import { isSensitiveConsultFile } from "#common/projects/sensitive-files.ts";
import { localDay } from "#common/text/local-day.ts";
import { claimFreeName } from "../browser/claim-free-name.ts";
import { listRepoFiles } from "../coder/repo-files.ts";
import { namesIn, runGit } from "../coder/run-git.ts";

/** What an archive of this kind can hold. */
const largestTotal = 4_000_000_000;
const mostFiles = 65_000;
const exampleFile = /\.(?:example|sample|template|dist)$/i;

interface Backup {
  folder: string;
  project: { id: string; name?: unknown };
  sessions: readonly unknown[];
  downloadsFolder: string;
}

/** Packs record, chats and files into one archive, and says where it is. Keys stay out, as does what git ignores. */
export async function exportBackup({ folder, project, sessions, downloadsFolder }: Backup): Promise<string> {
  const listed = await runGit(folder, ["ls-files", "--cached", "--others", "--exclude-standard", "-z"]).then(namesIn, () => listRepoFiles(folder));
  // A link may lead to what isn't the project's.
  const files = [...new Set(listed)].filter((file) => lstatSync(join(folder, file), { throwIfNoEntry: false })?.isFile());
  const keys = files.filter((file) => isSensitiveConsultFile(file) && !exampleFile.test(file));
  const packed = files.filter((file) => !keys.includes(file));
  const total = packed.reduce((sum, file) => sum + lstatSync(join(folder, file)).size, 0);
  if (total > largestTotal || packed.length > mostFiles) throw new Error("The project is too large for one archive. Copy its folder instead.");

  mkdirSync(downloadsFolder, { recursive: true });
  const name = `${projectSlug(String(project.name || project.id))}-backup-${localDay()}.zip`;
  const path = await claimFreeName(downloadsFolder, name);
  let count = 0;
  function* entries(): Iterable<Entry> {
    yield ["project.json", [Buffer.from(JSON.stringify(project, null, 2))]];
    yield ["chats.json", [Buffer.from(JSON.stringify(sessions, null, 2))]];
    for (const file of packed) {
      // Others go on working in the folder, and may take a file away before its turn comes.
      if (!lstatSync(join(folder, file), { throwIfNoEntry: false })?.isFile()) continue;
      count += 1;
      yield [`files/${file}`, createFileReader(join(folder, file))];
    }
  }
  try {
    await writeArchive(path, entries());
  } catch (error) {
    rmSync(path, { force: true });
    throw error;
  }
  const leftOut = keys.length > 0 ? ` Left out, because they hold keys: ${keys.join(", ")}.` : "";
  return `Backup with ${count} files saved as ${path}.${leftOut}`;
}

type Content = Iterable<Uint8Array> | AsyncIterable<Uint8Array>;
type Entry = readonly [name: string, content: Content];

/** Opens the file only when its turn has come. */
function createFileReader(path: string): Content {
  return { [Symbol.asyncIterator]: () => createReadStream(path)[Symbol.asyncIterator]() as AsyncIterator<Uint8Array> };
}

/** Piece by piece: a project may be larger than the memory, and the studio goes on meanwhile. */
async function writeArchive(path: string, entries: Iterable<Entry>): Promise<void> {
  const output = openSync(path, "w");
  try {
    const archive = new Zip((error, piece) => {
      if (error) throw error;
      writeFileSync(output, piece);
    });
    for (const [name, content] of entries) {
      const entry = new ZipDeflate(name);
      archive.add(entry);
      for await (const piece of content) entry.push(piece);
      entry.push(new Uint8Array(), true);
    }
    archive.end();
  } finally {
    closeSync(output);
  }
}
