/*
 * Takes the programs of a command that `factsOf` knows nothing about, asks the shell where each
 * one lies, and quotes the beginning of those that are scripts outside the folders of the system
 * and of packages.
 */
import { isAway } from "#common/guards/programs/commands-in.ts";
import { factsOf } from "#common/guards/programs/known-programs.ts";
import { inShort } from "../files-in-short.ts";
import type { CommandReading } from "../read-command.ts";
import { runToRead } from "../run-to-read.ts";

const mostTools = 3;
const longest = { head: 2000, tail: 500 };
/**
 * Names and paths go unquoted into a shell command below, so these patterns admit no spaces,
 * quotes or other signs that a shell would act on.
 */
const plainName = /^[\w.+-]+$/;
const plainWay = /^~?\/[\w./+-]+$/;
/**
 * Also turns away what `command -v` prints for an alias or a builtin, which is no absolute path.
 */
const plainPlace = /^\/[\w./+-]+$/;
/** Where packages put their programs. */
const ofPackages = /\/(?:node_modules|\.(?:cargo|nvm|npm|pyenv|rbenv|volta|bun|deno|asdf|local\/share)|site-packages|venv|go\/bin)\//;

/** "tell-team Tea is in": what a small program of the owner's own does, only its text says. */
export async function findOwnTools({ own, files }: CommandReading): Promise<string[]> {
  const named = own.flatMap(({ words: [program = ""], standsIn }) => (!standsIn && (plainName.test(program) || isAway(program)) && Object.keys(factsOf(program)).length === 0 ? program : []));
  const told = [...new Set(named)].slice(0, mostTools).map(async (program) => {
    const asked = plainName.test(program) ? `command -v ${program}` : plainWay.test(program) ? `ls -d ${program}` : "";
    const place = asked ? ((await runToRead(asked, files.folder))?.stdout.trim() ?? "") : "";
    const isOwn = plainPlace.test(place) && !/^\/(?:bin|nix|opt|sbin|snap|usr)\//.test(place) && !ofPackages.test(place);
    const text = isOwn ? ((await runToRead(`head -c 6000 ${place}`, files.folder))?.stdout ?? "") : "";
    // A NUL byte or a missing “#!” means that it is no script to quote.
    return text && !text.includes("\0") && text.startsWith("#!") ? `${program} is ${place}, which says:\n${inShort(text, longest)}` : "";
  });
  return (await Promise.all(told)).filter(Boolean);
}
