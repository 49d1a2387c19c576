import { inPlace, type PlainCommand } from "#common/guards/programs/commands-in.ts";
import { factsOf } from "#common/guards/programs/known-programs.ts";
import { outputBefore } from "#common/guards/programs/shell-line.ts";
import { counted } from "#common/text/counted.ts";
import { someNames } from "#common/text/some-names.ts";
import { filesGivenTo } from "./given-names.ts";
import { filesMeantBy, pattern } from "./meant-files.ts";
import { archive, tellPacked } from "./packed-files.ts";
import { rarestFirst } from "./rarest-first.ts";
import type { CommandReading } from "./read-command.ts";
import { runToRead } from "./run-to-read.ts";

const mostShown = 30;
/** Behind such an order, a program mostly sends the folder in which it runs: "firebase deploy", "netlify deploy --dir=site". */
const publishes = /^(?:deploy|publish|push|release|sync|up|upload)$/;
const buildsImages = /^(?:docker|podman)$/;

/** Which files a program gets that may send or show them: "aws s3 sync . s3://tea", "python3 -m http.server". */
export async function findHandedOver(reading: CommandReading): Promise<string[]> {
  const commands = [...reading.own, ...reading.called];
  if (commands.some(({ words: [program = "", ...rest] }) => factsOf(program).managesPackages && rest.includes("publish"))) return tellPackage(reading);
  const published = await tellPublished(reading);
  return [...(published.length > 0 ? published : commands.flatMap((command, place) => tellServed(command, reading.files.names, commands[place - 1]))), ...(await tellHandedOn(reading))];
}

/** "grep -rl tea . | xargs -I{} curl -F f=@{} …" */
async function tellHandedOn({ own, files }: CommandReading): Promise<string[]> {
  const told = own.map(async (command, place) => {
    const { words: [program = "", ...rest], folder, standsIn } = command;
    // "find … | zip week.zip -@"
    const asksForNames = factsOf(program).packs && rest.includes("-@");
    const isOnlyHandled = factsOf(program).handlesFiles && !asksForNames;
    const named = rest.filter((word) => pattern.test(word)).flatMap((word) => filesMeantBy(word.replace(/^.*[@=]/, ""), folder, files.names));
    if (isOnlyHandled || standsIn) return [];
    // What git ignores, such as "dist/*", is in no list.
    const all = named.length > 0 ? named : await listMeant(rest.filter((word) => pattern.test(word)), files.folder, folder);
    const given = all.length > 0 ? all : await filesGivenTo(asksForNames ? own.with(place, { ...command, getsWords: "whole" }) : own, place, files);
    if (!given || given.length === 0) return [];
    const packed = await tellPacked(given.filter((path) => archive.test(path)), files.folder);
    return [`${program} gets ${counted(given.length, "file")} of the project: ${someNames(rarestFirst(given), mostShown)}`, ...packed.values()].filter(Boolean);
  });
  return (await Promise.all(told)).flat();
}

async function listMeant(patterns: readonly string[], cwd: string, within: string): Promise<string[]> {
  const plain = patterns.filter((word) => /^\w[\w./*-]*$/.test(word) && !word.includes(".."));
  const run = plain.length > 0 && !within.startsWith("..") ? await runToRead(`ls -d ${plain.join(" ")}`, cwd, within) : null;
  return run?.stdout.split("\n").filter(Boolean).map((name) => inPlace(within, name)) ?? [];
}

const settingsOfHosts: Readonly<Record<string, string>> = { firebase: "firebase.json", netlify: "netlify.toml", vercel: "vercel.json", wrangler: "wrangler.toml" };

/** "firebase deploy" sends the folder that its settings name, which git mostly ignores. */
async function tellPublished({ own, called, files }: CommandReading): Promise<string[]> {
  const told = [...own, ...called].map(async ({ words: [program = "", ...rest] }) => {
    const settings = rest.some((word) => publishes.test(word)) ? settingsOfHosts[program] : undefined;
    const [found] = settings ? await files.read([settings]) : [];
    const [, named = ""] = /\b(?:public|publish|directory|outputDirectory|pages_build_output_dir)"?\s*[:=]\s*"([\w./-]+)"/.exec(found?.text ?? "") ?? [];
    const folder = inPlace(named);
    const run = folder && !folder.startsWith("..") ? await runToRead(`find ${folder} -type f`, files.folder) : null;
    const names = run?.stdout.split("\n").filter(Boolean) ?? [];
    return names.length > 0 ? [`by ${settings}, ${program} puts ${counted(names.length, "file")} online: ${someNames(rarestFirst(names), mostShown)}`] : [];
  });
  return (await Promise.all(told)).flat();
}

/** What npm takes along, its own lists say; without the package's scripts, it only tells. */
async function tellPackage({ files, start }: CommandReading): Promise<string[]> {
  const run = await runToRead("npm pack --dry-run --json --ignore-scripts", files.folder, start);
  const names = Array.from((run?.stdout ?? "").matchAll(/"path":\s*"([^"]+)"/g), ([, name = ""]) => name);
  const registry = names.length > 0 ? (await runToRead("npm config get registry", files.folder, start))?.stdout.trim() : "";
  return names.length > 0 ? [`published${registry ? ` at ${registry}` : ""}, for all who can read there: ${counted(names.length, "file")}: ${someNames(rarestFirst(names), mostShown)}`] : [];
}

/** What leaves where a command names a folder, or nothing at all: "aws s3 sync . s3://tea", "firebase deploy", "tar cz . | curl -T -". */
function tellServed(command: PlainCommand, files: readonly string[], before?: PlainCommand): string[] {
  const { folder, words: [program = "", ...rest] } = command;
  const all = files.filter((path) => (folder === "" ? !path.startsWith("..") : path.startsWith(`${folder}/`)));
  const tell = (what: string, some: readonly string[]) => (some.length > 0 ? [`${what}: ${counted(some.length, "file")} of the project: ${someNames(rarestFirst(some), mostShown)}`] : []);
  if (factsOf(program).servesFolder) return tell("whoever reaches this computer can read all that lies there", all);
  if (packsAll(command) || getsPacked(command, before)) return tell(`${program} gets all that lies there`, all);
  if (!maySend(command, before)) return [];
  const empties = rest[0] === "sync" || rest.some((word) => word.startsWith("--delete")) ? ["what lies at its aim and isn't here is deleted there"] : [];
  // "rclone sync invoices drive:backup"
  const named = namesAll(rest) ? [] : rest.flatMap((word) => files.filter((path) => path === inPlace(folder, word) || path.startsWith(`${inPlace(folder, word) || "."}/`)));
  if (named.length > 0) return [...empties, ...tell(`${program} gets what it names`, named)];
  const isToldElsewhere = rest.some((word) => pattern.test(word));
  const leftOut = buildsImages.test(program) && files.includes(inPlace(folder, ".dockerignore")) ? ", but for what .dockerignore names" : "";
  return [...empties, ...(isToldElsewhere ? [] : tell(`${program} gets all that lies there${leftOut}`, all))];
}

function namesAll(words: readonly string[]): boolean {
  return words.some((word) => /^(?:--source=)?\.\/?$/.test(word));
}

function packsAll({ words: [program = "", ...rest], reads }: PlainCommand): boolean {
  const unpacks = /^-?\w*x/.test(rest[0] ?? "");
  return factsOf(program).packs === true && !unpacks && reads !== outputBefore && rest.slice(1).some((word) => /^(?:\.\/?|\*)$/.test(word));
}

function getsPacked({ words: [program = ""], reads }: PlainCommand, before?: PlainCommand): boolean {
  if (reads !== outputBefore || factsOf(program).handlesFiles || !before) return false;
  return before.words.includes("archive") || (/^(?:tar|zip)$/.test(before.words[0] ?? "") && namesAll(before.words));
}

/** A program that isn't known, or is for sending, where it gets all of a folder or is told to publish. */
function maySend({ words: [program = "", ...rest], standsIn }: PlainCommand, before?: PlainCommand): boolean {
  // "python -m zipfile"
  const isModule = before !== undefined && factsOf(before.words[0] ?? "").interprets && before.words.includes(program);
  const isMeant = Object.keys(factsOf(program)).length === 0 || program === "gh" || buildsImages.test(program);
  // "vercel --prod"
  const isHost = Object.hasOwn(settingsOfHosts, program) && rest.every((word) => word.startsWith("-"));
  return isMeant && !standsIn && !isModule && (isHost || namesAll(rest) || publishes.test(rest.find((word) => !word.startsWith("-")) ?? ""));
}
