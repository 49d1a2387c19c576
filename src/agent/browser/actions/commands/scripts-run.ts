import { commandsIn, inPlace, mayRunCode } from "#common/guards/programs/commands-in.ts";
import { isProgram, programsIn } from "#common/guards/programs/files-run.ts";
import { factsOf } from "#common/guards/programs/known-programs.ts";
import { unknownPart } from "#common/guards/programs/shell-line.ts";
import { holdsOnlySecrets, isEnvFile } from "#common/projects/env-files.ts";
import { hideEnvSecrets } from "#common/projects/env-secrets.ts";
import { hideSecrets } from "#common/projects/secrets/hidden-secrets.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { someNames } from "#common/text/some-names.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { ToolStep } from "../tool-step.ts";
import { findBroughtByGit } from "./brought-by-git.ts";
import { inShort, tellFiles } from "./files-in-short.ts";
import { findForeignPackages, findStartLines } from "./foreign-packages.ts";
import { findLoaded, onlyHandlesFiles } from "./loaded-files.ts";
import { findPipedTexts } from "./piped-texts.ts";
import { archive, tellPacked } from "./packed-files.ts";
import type { Found, ProjectFiles } from "./project-files.ts";
import { readingOf, type CommandReading } from "./read-command.ts";

const settings = /(?:^|\/)\.(?:npmrc|yarnrc)/;
const longestProgram = { head: 8000, tail: 2000 };
/** What isn't run may be a table of a thousand rows. */
const longestTaken = { head: 2500, tail: 500 };
/** Which of the project's files it names is told. */
const longestList = { head: 300, tail: 100 };
/** Of all that a command names. */
const longestNamed = 6000;
const mostLinks = 500;
const mostUnread = 6;
/** "npm install" runs what a packed package brings. */
const packed = /\.(?:gem|gz|tar|tgz|whl|zip)$/i;
const builtProgram = /\.(?:bin|class|dll|dylib|exe|jar|node|phar|pickle|pkl|pyc|pyz|so|wasm)$/i;
/** "SINCE=$(date)": a shell that reads such a file runs more than it says. */
const plainSetting = /^\s*(?:#.*|(?:export\s+)?[\w.]+=(?:'[^']*'|"[^"`]*"|[^\s"'`;&|<>()]*)\s*(?:#.*)?)?$/;

/**
 * What stands behind a command, or behind the start of the project's app: the project's scripts that it calls by their names ("test: node --test"), the
 * files that it and they run or go by, such as a Makefile, what a merge brings, and, unless `withLoaded` is false, what those load or find by themselves.
 */
export async function scriptsRunBy(step: Pick<ToolStep, "action" | "task" | "readCommand">, { withLoaded = true } = {}): Promise<string[]> {
  const reading = await readingOf(step);
  if (!reading) return [];
  const scripts = [
    ...reading.scripts.map(({ folder, name, command }) => `${name}${folder.startsWith("..") ? `, in ${folder}` : ""}: ${command}`),
    ...(await findBroughtByGit(reading)), ...(await findForeignPackages(reading)), ...(await findStartLines(reading)), ...(await findPipedTexts(reading)), ...tellMadeUp(reading), ...(await tellNamedBySettings(reading)),
  ];
  const named = reading.run.map((file) => ({ path: file.path, text: textShown(file, reading.files) })).filter(({ text }) => text !== "");
  if (!withLoaded) return [...scripts, ...named.map(({ path, text }) => `${path}: ${text}`)];
  let length = 0;
  const first = named.filter(({ text }, place) => (length += text.length) <= longestNamed || place === 0);
  const { loaded, found, unread: tooMany } = await findLoaded(reading);
  const asShown = (files: readonly Found[]) => files.map((file) => ({ path: file.path, text: textShown(file, reading.files) })).filter(({ text }) => text !== "");
  const unread = [...reading.outside, ...[...reading.files.unread].filter((path) => isProgram(path) || builtProgram.test(path) || (packed.test(path) && !onlyHandlesFiles(reading))), ...tooMany];
  const unpacked = await tellPacked(unread.filter((path) => packed.test(path)), reading.files.folder);
  const mayRunPacked = [...reading.own, ...reading.called].some(({ words: [program = ""] }) => mayRunCode(factsOf(program)));
  const unknown = unread.filter((path) => !unpacked.has(path) || (archive.test(path) && mayRunPacked));
  const lists = reading.own.flatMap(({ folder, getsWords, reads }) => (getsWords && reads ? inPlace(folder, reads) : []));
  const lengthOf = (path: string) => (lists.includes(path) ? longestList : isProgram(path) ? longestProgram : longestTaken);
  return [
    ...scripts, ...unpacked.values(), ...first.map(({ path, text }) => `${path}: ${inShort(text, lengthOf(path))}`),
    ...tellLinks(reading, [...loaded, ...found]),
    ...tellFiles([...named.filter((file) => !first.includes(file)), ...asShown(loaded)], asShown(found)),
    ...(unknown.length > 0 ? [`It also uses what nobody has read here: ${someNames([...new Set(unknown)], mostUnread)}`] : []),
  ];
}

/** Whether a step starts a program that may do more than handle files. */
export function startsProgram(action: AgentAction): boolean {
  const commands = action.tool === "run_local_script" ? commandsIn(actionText(action, "command", "filePath", "target")) : [];
  return commands.some(({ words: [program = ""] }) => program !== "git" && !factsOf(program).handlesFiles);
}

/** Without the secrets that stand there. */
export function textShown({ path, text }: Found, files: ProjectFiles): string {
  if (settings.test(path)) return hideEnvSecrets(text);
  if (holdsOnlySecrets(path, text)) return "";
  if (!files.keepsSecrets(path)) return programsIn(path, hideSecrets(path, text));
  return text.split("\n").filter((line) => !plainSetting.test(line) || line.includes("$(")).map((line) => line.replace(/=[^$`;&|<>]*/, "=…")).join("\n");
}

/** What git or a file says may become a command: "git log | while read -r line; do eval "echo $line"; done". */
function tellMadeUp({ own, called }: CommandReading): string[] {
  const made = [...own, ...called].filter(({ words: [program = "", ...rest] }) => (program === "eval" ? rest.some((word) => word.includes("$")) : factsOf(program).isShell && rest.some((word) => /\s/.test(word) && word.includes(unknownPart))));
  return made.length > 0 ? [`Runs as a command whatever stands there by then, in place of each $: ${someNames([...new Set(made.map(({ words }) => words.join(" ")))], mostUnread)}`] : [];
}

/** "sqlite3 $DB" where ".env" says DB=data/shop.db: which file or server a setting names is no secret. */
async function tellNamedBySettings({ own, called, run, files }: CommandReading): Promise<string[]> {
  const texts = [...[...own, ...called].map(({ words, reads = "" }) => [...words, reads].join(" ")), ...run.map(({ text }) => text)].join("\n");
  const used = new Set(Array.from(texts.matchAll(/\$\{?([A-Za-z_]\w*)|\benv(?:iron)?(?:\.|\[["'])(\w+)/g), ([, one, other]) => one ?? other ?? ""));
  const found = used.size > 0 ? await files.read(files.names.filter((path) => isEnvFile(path)).slice(0, mostUnread)) : [];
  return found.flatMap(({ path, text }) => Array.from(text.matchAll(/^\s*(?:export\s+)?(\w+)=["']?([^"'\s#]+)/gm)).flatMap(([, name = "", value = ""]) => (
    !used.has(name) ? [] : files.has(inPlace(value)) ? `By ${path}, $${name} is ${inPlace(value)}` : hostIn(value) ? `By ${path}, $${name} leads to ${hostIn(value)}` : []
  )));
}

/** Without the password, and what else may be a secret: "postgres://ana:tea@live.tea.test/shop". */
function hostIn(address: string): string {
  return /^\w+:\/\/(?:[^\s/@]*@)?([\w.-]+(?::\d+)?(?:\/[\w-]+)?)(?![\w/])/.exec(address)?.[1] ?? "";
}

/** "rm -r dist/*" empties another folder where "dist" is a link. */
function tellLinks({ own, called, run, files }: CommandReading, loaded: readonly Found[]): string[] {
  const lastOf = (path: string) => path.split("/").at(-1) ?? path;
  const links = [...files.links].slice(0, mostLinks);
  const any = new RegExp(`(?<![\\w.-])(?:${links.map(([path]) => escapePattern(lastOf(path))).join("|")})(?![\\w.-])`, "g");
  const within = new Set([...own, ...called].flatMap(({ folder, words: [, ...rest] }) => rest.filter((word) => !word.startsWith("-")).map((word) => inPlace(folder, word.replace(/\*.*$/, "")))));
  const isWithin = (path: string) => path.split("/").some((_, depth, parts) => depth > 0 && within.has(parts.slice(0, depth).join("/")));
  const texts = links.length > 0 ? [...[...own, ...called].map(({ words, into }) => [...words, ...into].join(" ")), ...[...run, ...loaded].map(({ text }) => text)] : [];
  const named = new Set(texts.flatMap((text) => text.match(any) ?? []));
  return links.filter(([path]) => named.has(lastOf(path)) || isWithin(path)).map(([path, end]) => `${path} is a link, and leads to ${end}${end.startsWith("..") ? ", outside the project" : ""}`);
}
