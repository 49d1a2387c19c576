import { inPlace, isAway, type PlainCommand } from "#common/guards/programs/commands-in.ts";
import { factsOf } from "#common/guards/programs/known-programs.ts";
import { unknownPart } from "#common/guards/programs/shell-line.ts";
import type { ToolStep } from "../tool-step.ts";
import { findBeyond, losesAll } from "./beyond-project.ts";
import { pattern } from "./meant-files.ts";
import { changedAt, placesNamedBy } from "./places-in-texts.ts";
import { quotedWay } from "./quoted-way.ts";
import { readingOf } from "./read-command.ts";
import { runToRead } from "./run-to-read.ts";
import { findUnpackedOutside } from "./unpacked-outside.ts";

const actsOnFound = /^-(?:delete|(?:exec|ok)(?:dir)?)$/;
const editsInPlace = /^(?:-\w*i|--in-place)/;
const writes = /^(?:tee|touch)$/;
const plainWay = /^[~/][\w./*-]+$/;
const mostMeant = 1000;

/** What a command names to change or delete it outside of the project. Where that may be a folder with all that lies in it, it ends with "/", and with "/*" for what lies there directly. */
export async function findWrittenOutside(step: Pick<ToolStep, "action" | "task" | "readCommand">): Promise<string[]> {
  const reading = await readingOf(step);
  const commands = [...(reading?.own ?? []), ...(reading?.called ?? [])];
  const unpacked = await Promise.all(commands.map((command) => findUnpackedOutside(command, reading?.files.folder ?? "")));
  const meant = await Promise.all(commands.filter(mayWrite).flatMap(({ folder, words: [, ...rest] }) => rest.filter((word) => pattern.test(word) && plainWay.test(word) && isAway(word) && !isAway(folder)).map((word) => listMeant(word, reading?.files.folder ?? ""))));
  const moved = await Promise.all(commands.map((command) => findNewPlaces(command, reading?.files.folder ?? "")));
  const ofGit = reading && commands.some(losesAll) ? (await findBeyond(reading.files.folder)).uncommitted : [];
  const inTexts = placesNamedBy(step.action, reading).flatMap(changedAt);
  const named = [...ofGit, ...unpacked.flat(), ...meant.flat(), ...moved.flat(), ...inTexts, ...commands.flatMap(placesOfWork), ...commands.flatMap((command) => [...command.into, ...writtenBy(command)].map((word) => wayTo(command.folder, word)))];
  return [...new Set(named)].filter((path) => (path.startsWith("../") || isAway(path)) && !path.includes(unknownPart) && !/\$(?!HOME\/)/.test(path));
}

/** "cd ~/Documents && curl -O …/menu.txt": what a program does in such a folder, its words may not say. */
function placesOfWork({ folder, words: [program = ""], standsIn }: PlainCommand): string[] {
  const { startsNothing, removes, brings } = factsOf(program);
  const isOutside = isAway(folder) || folder.startsWith("..");
  return isOutside && standsIn !== "text" && program !== "" && !(startsNothing && !removes && !brings) ? [`${folder}/*`, `${folder}/`] : [];
}

function writtenBy({ words: [program = "", ...rest], standsIn }: PlainCommand): string[] {
  if (standsIn === "text") return [];
  const { removes, brings, followsText } = factsOf(program);
  const operands = rest.filter((word) => !word.startsWith("-"));
  const [sources, aim = ""] = [operands.slice(0, -1), operands.at(-1)];
  if (brings === "copies") return [aim, ...sources.map((source) => `${aim}/${source.split("/").at(-1)}`), ...(removes ? sources.map(withAll) : [])];
  if (removes) return operands.map(withAll);
  if (program === "find" && rest.some((word) => actsOnFound.test(word))) return rest.slice(0, rest.findIndex((word) => word.startsWith("-"))).map(withAll);
  // "soffice --outdir ~/Documents offer.odt" gives its file a name of its own.
  if (mayWrite({ words: [program], standsIn })) return rest.map(aimIn).filter((word) => word && !pattern.test(word) && !word.includes("://")).flatMap((word) => [word, `${word.replace(/\/$/, "")}/*`]);
  return followsText || writes.test(program) || rest.some((word) => editsInPlace.test(word)) ? operands : [];
}

/** "pandoc offer.md -o ~/Documents/offer.pdf", "mogrify -resize 800 ~/Pictures/*.jpg": what a program does with a name, only few are known for. */
function mayWrite({ words: [program = ""], standsIn }: Pick<PlainCommand, "words" | "standsIn">): boolean {
  return !standsIn && program !== "" && !factsOf(program).handlesFiles;
}

/** "--outdir=/home/ana/bills". */
function aimIn(word: string): string {
  return word.startsWith("-") ? (/^-[\w-]*=(.+)/.exec(word)?.[1] ?? "") : word;
}

/** Of "mv ~/Downloads/*.pdf ~/bills", the names that the files get there: taken back, they would else lie in both. */
async function findNewPlaces({ folder, words: [program = "", ...rest] }: PlainCommand, cwd: string): Promise<string[]> {
  const operands = rest.filter((word) => !word.startsWith("-"));
  const [sources, aim = ""] = [operands.slice(0, -1).filter((word) => pattern.test(word)), operands.at(-1)];
  if (factsOf(program).brings !== "copies" || sources.length === 0 || isAway(folder)) return [];
  const found = await Promise.all(sources.map((word) => listMeant(quotedWay(isAway(word) ? word : inPlace(folder, word)) ?? "", cwd)));
  return found.flat().map((path) => wayTo(folder, `${aim.replace(/\/$/, "")}/${path.split("/").at(-1)}`));
}

async function listMeant(word: string, cwd: string): Promise<string[]> {
  const run = word ? await runToRead(`ls -d ${word}`, cwd) : null;
  return run?.stdout.split("\n").filter(Boolean).slice(0, mostMeant) ?? [];
}

/** "../old/*.png" may be any file in that folder. */
function withAll(word: string): string {
  const start = word.search(pattern);
  return start === -1 ? `${word.replace(/\/$/, "")}/` : word.slice(0, word.lastIndexOf("/", start) + 1);
}

function wayTo(folder: string, word: string): string {
  if (isAway(word)) return word;
  const end = word.endsWith("/") ? "/" : "";
  return (isAway(folder) ? `${folder}/${word.replace(/\/$/, "")}` : inPlace(folder, word)) + end;
}
