import { inPlace, type PlainCommand } from "#common/guards/programs/commands-in.ts";
import { factsOf } from "#common/guards/programs/known-programs.ts";
import { outputBefore } from "#common/guards/programs/shell-line.ts";
import { counted } from "#common/text/counted.ts";
import { someNames } from "#common/text/some-names.ts";
import { filesGivenTo } from "./given-names.ts";
import { filesMeantBy, pattern } from "./meant-files.ts";
import { rarestFirst } from "./rarest-first.ts";
import type { CommandReading } from "./read-command.ts";
import { runToRead } from "./run-to-read.ts";

const mostShown = 30;
/** Behind such an order, a program mostly sends the folder in which it runs: "firebase deploy", "netlify deploy --dir=site". */
const publishes = /^(?:deploy|publish|push|release|sync|up|upload)$/;
const packs = /^(?:7z|7za|bsdtar|gtar|tar|zip)$/;

/** Which files a program gets that may send or show them: "aws s3 sync . s3://tea", "python3 -m http.server". */
export async function findHandedOver(reading: CommandReading): Promise<string[]> {
  const commands = [...reading.own, ...reading.called];
  if (commands.some(({ words: [program = "", ...rest] }) => factsOf(program).managesPackages && rest.includes("publish"))) return tellPackage(reading);
  return [...commands.flatMap((command, place) => tellServed(command, reading.files.names, commands[place - 1])), ...(await tellHandedOn(reading))];
}

/** "grep -rl tea . | xargs -I{} curl -F f=@{} …" */
async function tellHandedOn({ own, files }: CommandReading): Promise<string[]> {
  const told = own.map(async (command, place) => {
    const { words: [program = "", ...rest], folder, standsIn } = command;
    // "find … | zip week.zip -@"
    const asksForNames = packs.test(program) && rest.includes("-@");
    const isOnlyHandled = factsOf(program).handlesFiles && !asksForNames;
    const named = rest.filter((word) => pattern.test(word)).flatMap((word) => filesMeantBy(word.replace(/^.*[@=]/, ""), folder, files.names));
    const given = isOnlyHandled || standsIn ? null : named.length > 0 ? named : await filesGivenTo(asksForNames ? own.with(place, { ...command, getsWords: "whole" }) : own, place, files);
    return given && given.length > 0 ? [`${program} gets ${counted(given.length, "file")} of the project: ${someNames(rarestFirst(given), mostShown)}`] : [];
  });
  return (await Promise.all(told)).flat();
}

/** What npm takes along, its own lists say; without the package's scripts, it only tells. */
async function tellPackage({ files, start }: CommandReading): Promise<string[]> {
  const run = await runToRead("npm pack --dry-run --json --ignore-scripts", files.folder, start);
  const names = Array.from((run?.stdout ?? "").matchAll(/"path":\s*"([^"]+)"/g), ([, name = ""]) => name);
  return names.length > 0 ? [`everybody can read what is published: ${counted(names.length, "file")}: ${someNames(rarestFirst(names), mostShown)}`] : [];
}

function tellServed({ folder, words: [program = "", ...rest], standsIn, reads }: PlainCommand, files: readonly string[], before?: PlainCommand): string[] {
  const takesAll = (words: readonly string[]) => words.some((word) => /^(?:--source=)?\.\/?$/.test(word));
  const isPacked = reads === outputBefore && !factsOf(program).handlesFiles && before !== undefined && (before.words.includes("archive") || (/^(?:tar|zip)$/.test(before.words[0] ?? "") && takesAll(before.words)));
  const packsAll = packs.test(program) && !/^-?\w*x/.test(rest[0] ?? "") && rest.slice(1).some((word) => /^(?:\.\/?|\*)$/.test(word)) && reads !== outputBefore;
  // "python -m zipfile"
  const isModule = before !== undefined && factsOf(before.words[0] ?? "").interprets && before.words.includes(program);
  const maySend = (Object.keys(factsOf(program)).length === 0 || /^(?:docker|gh|podman)$/.test(program)) && !standsIn && !isModule;
  const isGiven = isPacked || packsAll || (maySend && (takesAll(rest) || publishes.test(rest.find((word) => !word.startsWith("-")) ?? "")));
  // "rclone sync invoices drive:backup"
  const named = isGiven && !takesAll(rest) && !packsAll && !isPacked ? rest.flatMap((word) => files.filter((path) => path === inPlace(folder, word) || path.startsWith(`${inPlace(folder, word) || "."}/`))) : [];
  const all = files.filter((path) => (folder === "" ? !path.startsWith("..") : path.startsWith(`${folder}/`)));
  const served = !factsOf(program).servesFolder && !isGiven ? [] : named.length > 0 ? named : rest.some((word) => pattern.test(word)) && !packsAll ? [] : all;
  const empties = maySend && (rest[0] === "sync" || rest.some((word) => /^--delete/.test(word))) && program !== "git" ? ["what lies at its aim and isn't here is deleted there"] : [];
  const leftOut = files.includes(inPlace(folder, ".dockerignore")) && /^(?:docker|podman)$/.test(program) ? ", but for what .dockerignore names" : "";
  return served.length > 0 ? [...empties, `${isGiven ? `${program} gets ${named.length > 0 ? "what it names" : `all that lies there${leftOut}`}` : "whoever reaches this computer can read all that lies there"}: ${counted(served.length, "file")} of the project: ${someNames(rarestFirst(served), mostShown)}`] : [];
}
