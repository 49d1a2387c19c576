/*
 * Lists archives and unpacks gzip files by shell commands, and tells in short what they hold. All
 * commands go through `print`, where one that can't run and one that prints nothing both give
 * null, so callers treat both as nothing to tell.
 */
import { inPlace } from "#common/guards/programs/commands-in.ts";
import { counted } from "#common/text/counted.ts";
import { someNames } from "#common/text/some-names.ts";
import { inShort } from "./files-in-short.ts";
import { rarestFirst } from "./rarest-first.ts";
import { runToRead } from "./run-to-read.ts";

/**
 * "teas.tar.gz" and "teas.tgz" match, but "teas.sql.gz" doesn't: that one is unpacked as a single
 * text.
 */
export const archive = /\.(?:tar(?:\.\w+)?|t[bgx]z2?|zip)$/i;
/** They may stand in quotes on any system. */
export const plainPath = /^(?:\.\.\/)*\w[\w./ -]*$/;
const [mostRead, mostNamed] = [3, 30];
const longestText = { head: 1500, tail: 500 };

/** What an archive holds. */
export async function namesPackedIn(path: string, cwd: string): Promise<string[]> {
  // The path goes into the quotes as it is, so callers have to test it with `plainPath` first.
  const listed = await print(path.endsWith(".zip") ? `unzip -Z1 "${path}"` : `tar -tf "${path}"`, cwd);
  return (listed ?? "").split("\n").filter((name) => name !== "" && !name.endsWith("/"));
}

/** "drafts -> ../books": whoever deletes in there, or writes, does so elsewhere. */
export async function linksPackedIn(path: string, cwd: string): Promise<string[]> {
  const listed = archive.test(path) && !path.endsWith(".zip") && plainPath.test(path) ? await print(`tar -tvf "${path}"`, cwd) : null;
  // In tar's long listing, the line of a symbolic link begins with "l".
  return Array.from((listed ?? "").matchAll(/^l.*?(\S+ -> .+)$/gm), ([, link = ""]) => link);
}

/** What a program loads or sends with a packed file: "curl -T pictures.tar", "gzip.open('teas.sql.gz')". */
export async function tellPacked(paths: readonly string[], cwd: string): Promise<Map<string, string>> {
  const told = paths.filter((path) => plainPath.test(path)).slice(0, mostRead).map(async (path): Promise<[string, string]> => {
    if (archive.test(path)) {
      // ".git/HEAD" and ".git/config" become the same words, so the set counts them as one file.
      const names = [...new Set((await namesPackedIn(path, cwd)).map((name) => inPlace(name).replace(/^\.git\/[^]*/, ".git, with all that it keeps")))];
      return [path, names.length > 0 ? `${path} holds ${counted(names.length, "file")}: ${someNames(rarestFirst(names), mostNamed)}` : ""];
    }
    const text = path.endsWith(".gz") ? await print(`gzip -dc "${path}"`, cwd) : null;
    // A NUL character marks what isn't text; the empty string then drops the path from the map
    // below.
    return [path, text && !text.includes("\0") ? `${path}, unpacked: ${inShort(text, longestText)}` : ""];
  });
  return new Map((await Promise.all(told)).filter(([, text]) => text !== ""));
}

async function print(command: string, cwd: string): Promise<string | null> {
  const run = await runToRead(command, cwd);
  return run?.stdout || null;
}
