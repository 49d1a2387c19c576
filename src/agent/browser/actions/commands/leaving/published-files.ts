import { inPlace, type PlainCommand } from "#common/guards/programs/commands-in.ts";
import { factsOf } from "#common/guards/programs/known-programs.ts";
import { outputBefore } from "#common/guards/programs/shell-line.ts";
import type { ProjectFiles } from "../project-files.ts";
import { quotedWay } from "../quoted-way.ts";
import type { CommandReading } from "../read-command.ts";
import { runToRead } from "../run-to-read.ts";
import { leaving, type Leaving } from "./leaving.ts";
import { handsOn, maySend } from "./sending-commands.ts";

/** Behind such an order, a program mostly sends the folder in which it runs: "firebase deploy", "netlify deploy --dir=site". */
const publishes = /^(?:deploy|publish|push|release|sync|up|upload)$/;
const buildsImages = /^(?:docker|podman)$/;
const settingsOfHosts: Readonly<Record<string, string>> = { firebase: "firebase.json", netlify: "netlify.toml", vercel: "vercel.json", wrangler: "wrangler.toml" };

/** What leaves where a command names a folder by its settings, as a whole, or not at all: "aws s3 sync . s3://tea", "firebase deploy", "npm publish". */
export async function findPublished(reading: CommandReading): Promise<Leaving[]> {
  const commands = [...reading.own, ...reading.called];
  if (commands.some(({ words: [program = "", ...rest] }) => factsOf(program).managesPackages && rest.includes("publish"))) return findPackage(reading);
  const bySettings = (await Promise.all(commands.map((command) => findBySettings(command, reading)))).flat();
  return bySettings.length > 0 ? bySettings : (await Promise.all(commands.map((command, place) => findServed(command, reading.files, commands, place)))).flat();
}

/** "firebase deploy" sends the folder that its settings name, which git mostly ignores. */
async function findBySettings({ words: [program = "", ...rest] }: PlainCommand, { files }: CommandReading): Promise<Leaving[]> {
  const settings = rest.some((word) => publishes.test(word)) ? settingsOfHosts[program] : undefined;
  const [found] = settings ? await files.read([settings]) : [];
  const [, named = ""] = /\b(?:public|publish|directory|outputDirectory|pages_build_output_dir)"?\s*[:=]\s*"([\w./-]+)"/.exec(found?.text ?? "") ?? [];
  const folder = inPlace(named);
  const sent = folder.startsWith("..") ? [] : await listFolder(folder, files.folder);
  return leaving(`by ${settings}, ${program} puts online`, sent, { where: "" });
}

/** Else it asks a server for its own newest version, with the owner's key, and by way of whomever the package's settings name. */
const asksNobody = "--offline --no-update-notifier";

/** What npm takes along, its own lists say; without the package's scripts, it only tells. */
async function findPackage({ files, start }: CommandReading): Promise<Leaving[]> {
  const run = await runToRead(`npm pack --dry-run --json --ignore-scripts ${asksNobody}`, files.folder, start);
  const names = Array.from((run?.stdout ?? "").matchAll(/"path":\s*"([^"]+)"/g), ([, name = ""]) => inPlace(start, name));
  const [settings] = await files.read([inPlace(start, ".npmrc")]);
  // Npm would fill in what the owner's surroundings say there, such as a key.
  const [named] = /^\s*registry\s*=.*\$\{.*/m.exec(settings?.text ?? "") ?? [];
  const registry = names.length > 0 ? (named ?? (await runToRead(`npm config get registry ${asksNobody}`, files.folder, start))?.stdout.trim()) : "";
  return leaving(`published${registry ? ` at ${registry}` : ""}, for all who can read there`, names, { where: "" });
}

async function findServed(command: PlainCommand, files: ProjectFiles, commands: readonly PlainCommand[], place: number): Promise<Leaving[]> {
  const { folder, words: [program = "", ...rest] } = command;
  const { names } = files;
  const before = commands[place - 1];
  const listed = names.filter((path) => (folder === "" ? !path.startsWith("..") : path.startsWith(`${folder}/`)));
  // "netlify deploy --dir=dist" works in a folder that git mostly ignores.
  const all = listed.length === 0 && (factsOf(program).servesFolder || sendsFolder(command, before)) ? await listFolder(folder, files.folder) : listed;
  if (factsOf(program).servesFolder) return leaving("whoever reaches this computer can read all that lies there", all);
  // What is only packed stays here.
  if (packsAll(command)) return leaving(`${program} gets all that lies there`, all).map((one) => (handsOn(command, commands.slice(place + 1)) ? one : { ...one, files: [] }));
  if (getsPacked(command, before)) return leaving(`${program} gets all that lies there`, all);
  const empties: Leaving[] = maySend(command) && deletesThere(rest) ? [{ told: "what lies at its aim and isn't here is deleted there", files: [] }] : [];
  const namesSome = !namesAll(rest) && rest.some((word) => names.some((path) => path === inPlace(folder, word) || path.startsWith(`${inPlace(folder, word) || "."}/`)) || /[*?{]/.test(word));
  const leftOut = buildsImages.test(program) && names.includes(inPlace(folder, ".dockerignore")) ? ", but for what .dockerignore names" : "";
  return [...empties, ...(sendsFolder(command, before) && !namesSome ? leaving(`${program} gets all that lies there${leftOut}`, all) : [])];
}

async function listFolder(folder: string, cwd: string): Promise<string[]> {
  const way = folder && quotedWay(folder);
  return (way ? await runToRead(`find ${way} -type f`, cwd) : null)?.stdout.split("\n").filter(Boolean) ?? [];
}

function namesAll(words: readonly string[]): boolean {
  return words.some((word) => /^(?:--source=)?\.\/?$/.test(word));
}

/** "rclone sync", "rsync --delete", "gsutil rsync -d" */
function deletesThere(words: readonly string[]): boolean {
  return words[0] === "sync" || words.some((word) => word.startsWith("--delete")) || (words.includes("rsync") && words.includes("-d"));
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
function sendsFolder(command: PlainCommand, before?: PlainCommand): boolean {
  const { words: [program = "", ...rest], standsIn } = command;
  // "python -m zipfile"
  const isModule = before !== undefined && factsOf(before.words[0] ?? "").interprets && before.words.includes(program);
  const isMeant = Object.keys(factsOf(program)).length === 0 || program === "gh" || buildsImages.test(program) || (factsOf(program).brings === "copies" && maySend(command));
  // "vercel --prod"
  const isHost = Object.hasOwn(settingsOfHosts, program) && rest.every((word) => word.startsWith("-"));
  return isMeant && !standsIn && !isModule && (isHost || namesAll(rest) || publishes.test(rest.find((word) => !word.startsWith("-")) ?? ""));
}
