import { filesLoadedBy, isProgram, patternsIn, programsIn } from "#common/guards/programs/files-run.ts";
import { foldersSearchedBy, mayRun } from "#common/guards/programs/folders-searched.ts";
import { handlesFiles } from "#common/guards/programs/kinds-of-programs.ts";
import { holdsOnlySecrets, isEnvFile } from "#common/projects/env-files.ts";
import { hideEnvSecrets } from "#common/projects/env-secrets.ts";
import { someNames } from "#common/text/some-names.ts";
import type { ToolStep } from "../tool-step.ts";
import { findBroughtByGit } from "./brought-by-git.ts";
import { inShort, tellFiles } from "./files-in-short.ts";
import type { Found } from "./project-files.ts";
import { readCommand, type CommandReading } from "./read-command.ts";

const settings = /(?:^|\/)\.(?:npmrc|yarnrc)/;
const longestProgram = { head: 8000, tail: 2000 };
/** What isn't run may be a table of a thousand rows. */
const longestTaken = { head: 2500, tail: 500 };
/** Of all that a command names. */
const longestNamed = 6000;
/** Beyond them, a step would wait too long. */
const [mostRead, mostGuessed] = [1000, 500];
const mostUnread = 12;
const builtProgram = /\.(?:bin|class|dll|dylib|exe|jar|node|pyc|so|wasm)$/i;
const isTest = /(?:^|[/._-])(?:tests?|specs?|conftest)(?=[/._-])/i;

/**
 * What stands behind a command, or behind the start of the project's app: the project's scripts that it calls by their names ("test: node --test"), the
 * files that it and they run or go by, such as a Makefile, what a merge brings, and, unless `withLoaded` is false, what those load or find by themselves.
 */
export async function scriptsRunBy(step: Pick<ToolStep, "action" | "task">, { withLoaded = true } = {}): Promise<string[]> {
  const reading = await readCommand(step);
  if (!reading) return [];
  const scripts = [...reading.scripts.map(({ name, command }) => `${name}: ${command}`), ...(await findBroughtByGit(reading))];
  const named = reading.run.map((file) => ({ path: file.path, text: textShown(file) })).filter(({ text }) => text !== "");
  if (!withLoaded) return [...scripts, ...named.map(({ path, text }) => `${path}: ${text}`)];
  let length = 0;
  const first = named.filter(({ text }, place) => (length += text.length) <= longestNamed || place === 0);
  const loaded = await findLoaded(reading);
  const found = await findByFolder(reading, [...reading.run, ...loaded]);
  const unread = [...reading.outside, ...[...reading.files.unread].filter((path) => isProgram(path) || builtProgram.test(path)), ...found.unread];
  return [
    ...scripts, ...first.map(({ path, text }) => `${path}: ${inShort(text, isProgram(path) ? longestProgram : longestTaken)}`),
    ...tellFiles([...named.filter((file) => !first.includes(file)), ...loaded], found.read),
    ...(unread.length > 0 ? [`It also uses what nobody has read here: ${someNames([...new Set(unread)], mostUnread)}`] : []),
  ];
}

function textShown({ path, text }: Found): string {
  if (settings.test(path)) return hideEnvSecrets(text);
  return isEnvFile(path) || holdsOnlySecrets(path, text) ? "" : programsIn(path, text);
}

/** What packages load, others answer for. */
async function findLoaded({ own, called, run, files }: CommandReading): Promise<Found[]> {
  // "sed -i s/5/6/ prices.js"
  if ([...own, ...called].every(({ words: [program = ""] }) => handlesFiles.test(program))) return [];
  const known = new Set(run.map(({ path }) => path));
  const loaded: Found[] = [];
  let guesses = 0;
  for (let next = run; next.length > 0 && loaded.length < mostRead;) {
    const own = next.filter(({ path }) => !path.includes("node_modules/"));
    const patterns = own.flatMap(({ text }) => patternsIn(text));
    const many = patterns.length > 0 ? files.names.filter((path) => patterns.some((pattern) => pattern.test(path))) : [];
    const names = [...own.flatMap(({ path, text }) => filesLoadedBy(text, path)), ...many];
    next = await files.read(names.filter((path) => !known.has(path) && files.mayHold(path) && (files.has(path) || ++guesses <= mostGuessed)));
    for (const { path } of next) known.add(path);
    loaded.push(...next);
  }
  return loaded;
}

/** "vitest" names none of the tests that it runs. */
async function findByFolder({ own, called, run, files }: CommandReading, known: readonly Found[]): Promise<{ read: Found[]; unread: string[] }> {
  const folders = new Set(files.names.flatMap((file) => file.split("/").map((_, depth, parts) => parts.slice(0, depth).join("/"))));
  const [programs, seen] = [new Set([...files.names, ...run.map(({ path }) => path)]), new Set(known.map(({ path }) => path))];
  const searched = [...own, ...called].flatMap((command) => foldersSearchedBy(command, programs, folders));
  // Of very many, tests run more often than what they test.
  const found = files.names.filter((file) => !seen.has(file) && searched.some((folder) => mayRun(file, folder))).toSorted((one, other) => Number(isTest.test(other)) - Number(isTest.test(one)));
  return { read: await files.read(found.slice(0, mostRead)), unread: found.slice(mostRead) };
}
