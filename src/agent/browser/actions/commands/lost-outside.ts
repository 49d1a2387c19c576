import { inPlace, isAway, type PlainCommand } from "#common/guards/programs/commands-in.ts";
import { factsOf } from "#common/guards/programs/known-programs.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { counted } from "#common/text/counted.ts";
import { someNames } from "#common/text/some-names.ts";
import { placesNamedBy } from "./places-in-texts.ts";
import { rarestFirst } from "./rarest-first.ts";
import type { CommandReading } from "./read-command.ts";
import { runToRead } from "./run-to-read.ts";
import { findUnpackedOutside } from "./unpacked-outside.ts";

const mostShown = 30;
const plainFolder = /^(?:~|\.\.|\/[\w.-]+)\/?[\w./-]*$/;
/** The shell takes nothing in it for an order, but may put names in the place of "*". */
const plainWay = /^[\w.~][\w./*-]*$|^\/[\w./*-]+$/;

/** Files outside of the project that a command deletes without naming them, "rm -rf ../archive/2024*", or may write over: "ssh-keygen -f ~/.ssh/id". */
export async function findLostOutside(reading: CommandReading, action: AgentAction): Promise<string[]> {
  const { own, files } = reading;
  const removing = own.filter(({ words: [program = ""] }) => factsOf(program).removes && program !== "mv");
  const unknown = own.filter(({ words: [program = ""], standsIn }) => program !== "" && !factsOf(program).handlesFiles && !standsIn);
  const [gone, there, replaced, ...others] = await Promise.all([
    findFiles(removing, "-type f", files.folder), findFiles(unknown, "-maxdepth 0 -type f", files.folder), findReplaced(own, files.folder),
    tellMeant(placesNamedBy(action, reading), files.folder), tellAims(own, files.folder),
  ]);
  const tell = (found: readonly string[], what: string) => (found.length > 0 ? [`${counted(found.length, "file")} outside of the project, ${what}: ${someNames(rarestFirst(found), mostShown)}`] : []);
  return [...tell(gone, "which go"), ...tell(there, "which it reads or writes over"), ...tell(replaced, "in place of which an archive puts its own"), ...others.flat()];
}

/** What lies at the places that a program's text names: glob.glob("~/Pictures/*old*") also means "golden-wedding.jpg". */
export async function tellMeant(places: readonly string[], cwd: string): Promise<string[]> {
  const told = places.filter((place) => plainWay.test(place.replace("$HOME", "~"))).map(async (place) => {
    const run = await runToRead(`find ${place} -maxdepth 0 -type f`, cwd);
    const found = run?.stdout.split("\n").filter(Boolean) ?? [];
    const isItself = found[0] === place;
    return found.length > 0 ? [`its program names ${isItself ? `${place}, which is there already` : `“${place}”, and that means ${someNames(rarestFirst(found), mostShown)}`}`] : [];
  });
  return (await Promise.all(told)).flat();
}

/** "cp contract.txt ~/Cloud/": what lies there may be public, or be mailed at once. */
async function tellAims(commands: readonly PlainCommand[], cwd: string): Promise<string[]> {
  const aims = commands.flatMap(({ words: [program = "", ...rest] }) => (factsOf(program).brings === "copies" ? (rest.at(-1)?.replace(/\/$/, "") ?? []) : []));
  const told = [...new Set(aims)].filter((aim) => plainFolder.test(aim) && (isAway(aim) || aim.startsWith(".."))).map(async (aim) => {
    const said = (await runToRead(`head -c 800 ${aim}/README*`, cwd))?.stdout.trim();
    return said ? [`what stands in ${aim} about that folder: ${JSON.stringify(said)}`] : [];
  });
  return (await Promise.all(told)).flat();
}

async function findReplaced(commands: readonly PlainCommand[], cwd: string): Promise<string[]> {
  const unpacked = (await Promise.all(commands.map((command) => findUnpackedOutside(command, cwd)))).flat().filter((path) => /^[\w./~ -]+$/.test(path));
  const run = unpacked.length > 0 ? await runToRead(`ls -d ${unpacked.map((path) => `"${path.replace(/^~/, "$HOME")}"`).join(" ")}`, cwd) : null;
  return run?.stdout.split("\n").filter(Boolean) ?? [];
}

async function findFiles(commands: readonly PlainCommand[], which: string, cwd: string): Promise<string[]> {
  const ways = commands.flatMap(({ folder, words: [, ...rest], standsIn }) => (
    standsIn === "text" || isAway(folder) ? [] : rest.filter((word) => plainWay.test(word) && (isAway(word) || inPlace(folder, word).startsWith(".."))).map((word) => (isAway(word) ? word : inPlace(folder, word)))
  ));
  const run = ways.length > 0 ? await runToRead(`find ${ways.join(" ")} ${which}`, cwd) : null;
  return run?.stdout.split("\n").filter(Boolean) ?? [];
}
