import { unpacks } from "#common/guards/programs/brings-files.ts";
import { inPlace, type PlainCommand } from "#common/guards/programs/commands-in.ts";
import { factsOf } from "#common/guards/programs/known-programs.ts";
import { counted } from "#common/text/counted.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { someNames } from "#common/text/some-names.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { ProjectFiles } from "./project-files.ts";
import { findUnkept } from "./removed-files.ts";

interface Arrival {
  /** What brings them, and the names that they get in the project. */
  from: string;
  names: readonly string[];
}

const archive = /\.(?:tar(?:\.\w+)?|t[bgx]z2?|zip)$/i;
/** They may stand in quotes on any system. */
const plainPath = /^\w[\w./ -]*$/;
const mostShown = 20;

/** Files that go because others come under their names: "tar xzf photos.tar.gz" and "cp -r photos/. ." don't say which. */
export async function findLaidOver(commands: readonly PlainCommand[], files: ProjectFiles): Promise<string[]> {
  const arrivals = await Promise.all(commands.map(async (command) => [...copiedBy(command, files), ...(await unpackedBy(command, files))]));
  const told = arrivals.flat().map(async ({ from, names }) => {
    const gone = [...new Set(names)].filter((name) => files.has(name));
    const unkept = await findUnkept(gone, files.folder);
    const lines = new Map((await files.read(gone.slice(0, mostShown))).map(({ path, text }) => [path, ` (${counted(text.split("\n").length, "line")})`]));
    return gone.length > 0 ? [...unkept, `${counted(gone.length, "file")} of the project, in place of which ${from} puts its own: ${someNames(gone.map((name) => name + (lines.get(name) ?? "")), mostShown)}`] : [];
  });
  return (await Promise.all(told)).flat();
}

function copiedBy({ folder, words: [program = "", ...rest] }: PlainCommand, files: ProjectFiles): Arrival[] {
  if (factsOf(program).brings !== "copies") return [];
  const operands = rest.filter((word) => !word.startsWith("-"));
  const aim = inPlace(folder, operands.at(-1) ?? "");
  return operands.slice(0, -1).map((source) => {
    const isInside = source.endsWith("/.") || (program === "rsync" && source.endsWith("/"));
    const path = inPlace(folder, source);
    const matching = new RegExp(`^${path.split(/\*+/).map(escapePattern).join("[^/]*")}(?:/|$)`);
    // "cp .env.example .env"
    if (files.has(aim)) return { from: source, names: [aim] };
    const start = isInside ? path.length + 1 : path.lastIndexOf("/") + 1;
    return { from: source, names: files.names.filter((name) => matching.test(name)).map((name) => inPlace(aim, name.slice(start))) };
  });
}

async function unpackedBy(command: PlainCommand, files: ProjectFiles): Promise<Arrival[]> {
  if (!unpacks(command)) return [];
  const { folder, words: [program, ...rest] } = command;
  const aim = program === "unzip" ? inPlace(folder, rest[rest.indexOf("-d") + 1 || rest.length] ?? "") : folder;
  const [, skipped = "0"] = /--strip(?:-components)?[= ](\d+)/.exec(rest.join(" ")) ?? [];
  // "-C photos" says only where to.
  const packed = rest.filter((word) => archive.test(word)).flatMap((word) => [inPlace(folder, word), inPlace(word)].find((path) => files.has(path) && plainPath.test(path)) ?? []);
  return Promise.all(packed.map(async (path) => {
    const listing = path.endsWith(".zip") ? `unzip -Z1 "${path}"` : `tar -tf "${path}"`;
    const listed = await getShellBridge()?.coderRunScript?.({ command: listing, cwd: files.folder }).catch(() => null);
    const names = (listed?.stdout ?? "").split("\n").filter((name) => name !== "" && !name.endsWith("/"));
    return { from: path, names: names.map((name) => inPlace(aim, inPlace(name).split("/").slice(Number(skipped)).join("/"))) };
  }));
}
