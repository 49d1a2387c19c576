import { inPlace } from "#common/guards/programs/commands-in.ts";
import { quotedWay } from "./quoted-way.ts";
import type { CommandReading } from "./read-command.ts";
import { runToRead } from "./run-to-read.ts";

const mostFolders = 20;

/** A copy that a backup program has made may be the same file, and change with it. */
export async function findOtherNames({ own, files }: CommandReading): Promise<string[]> {
  const written = own.flatMap(({ folder, into }) => into.map((word) => inPlace(folder, word))).filter((path) => files.has(path)).flatMap((path) => quotedWay(path) ?? []);
  const run = written.length > 0 ? await runToRead(`find ${written.join(" ")} -maxdepth 0 -type f -links +1`, files.folder) : null;
  return run?.stdout.split("\n").filter(Boolean).map((path) => `${path} also stands under another name on this disk, as in a backup, and changes there as well`) ?? [];
}

/** "cp payroll.csv ~/Backups", where that folder lies in one that all can read. */
export async function findLinkedFolders({ own, files }: CommandReading): Promise<string[]> {
  const places = own.flatMap(({ words, into }) => [...words.slice(1), ...into]).filter((word) => /^(?:~|\/(?:home|Users))\/./.test(word)).flatMap(foldersOnTheWay);
  const ways = [...new Set(places)].slice(0, mostFolders).flatMap((path) => quotedWay(path) ?? []);
  const run = ways.length > 0 ? await runToRead(`find ${ways.join(" ")} -maxdepth 0 -type l -printf "%p is a link, and leads to %l\\n"`, files.folder) : null;
  return run?.stdout.split("\n").filter(Boolean) ?? [];
}

/** "~/a/b" → "~/a", "~/a/b" */
function foldersOnTheWay(path: string): string[] {
  const parts = path.split("/").filter(Boolean);
  return parts.slice(1).map((_, place) => `${path.startsWith("/") ? "/" : ""}${parts.slice(0, place + 2).join("/")}`);
}
