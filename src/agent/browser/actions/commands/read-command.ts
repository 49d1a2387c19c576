import { installsPackages, scriptsCalledBy } from "#common/guards/programs/called-scripts.ts";
import { commandsIn, inPlace, isAway, type PlainCommand } from "#common/guards/programs/commands-in.ts";
import { filesReachedBy, filesRunBy, filesTakenBy, programsOutside, settingsOf } from "#common/guards/programs/files-run.ts";
import { serverScripts } from "#common/projects/server-scripts.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { ToolStep } from "../tool-step.ts";
import { ProjectFiles, type Found } from "./project-files.ts";
import { projectOfStep } from "./project-of-step.ts";

type Step = Pick<ToolStep, "action" | "task" | "readCommand">;

interface Script {
  folder: string;
  name: string;
  command: string;
}

/** What a command runs in the task's project, as far as names lead there. All paths are seen from the project's folder. */
export interface CommandReading {
  /** As the model wrote it; "" for the start of the project's app. */
  line: string;
  /** Where the command begins. */
  start: string;
  /** The command itself, and then those of the scripts that it calls. */
  own: readonly PlainCommand[];
  called: readonly PlainCommand[];
  /** Those of package.json. */
  scripts: readonly Script[];
  /** The files that all of them run, go by or take in. */
  run: readonly Found[];
  /** Programs that lie outside the project. */
  outside: readonly string[];
  files: ProjectFiles;
}

interface Line {
  folder: string;
  text: string;
}

const shellScript = /\.(?:bash|mk|sh|zsh)$|(?:make|just)file$|(?:^|\/)(?:\.husky|hooks)\/[^/.]+$/i;
const beginsAsScript = /^#!.*\b(?:ba|da|z)?sh\b/;
const workingHere = /\$(?:\{PWD\}|PWD\b|\(pwd\))|%cd%/gi;
/** "npm run deep" may only run the next one. */
const mostLines = 40;

/** The step with one reading of its command, for all who judge it. Once it has waited for the owner, or anything has run, it needs another one. */
export function withReading(step: ToolStep): ToolStep {
  let reading: Promise<CommandReading | null> | undefined;
  return { ...step, readCommand: () => (reading ??= readCommand(step)) };
}

/** Null for a step that runs nothing in a project. */
export async function readingOf(step: Step): Promise<CommandReading | null> {
  return step.readCommand ? step.readCommand() : readCommand(step);
}

async function readCommand({ action, task }: Step): Promise<CommandReading | null> {
  const project = task.project?.path || projectOfStep({ action, task })?.path;
  const isOwnLine = /^run_(?:local_script|command)$/.test(action.tool);
  if (!project || !(isOwnLine || startsApp(action))) return null;
  const files = await ProjectFiles.of(project);
  const seenFromHere = (text: string) => files.seenFromHere(text).replace(workingHere, ".");
  const cwd = seenFromHere(actionText(action, "cwd").trim());
  const start = isAway(cwd) ? cwd : inPlace(cwd);
  const begun = isOwnLine ? [lineOf(action)] : await commandsOfApp(action, start, files);

  const [known, scripts, run] = [new Map<string, readonly PlainCommand[]>(), new Map<string, Script>(), new Map<string, Found>()];
  const takeNew = (lines: readonly Line[]) => lines.flatMap(({ folder, text }) => {
    const key = `${folder}\n${text}`;
    if (known.has(key)) return [];
    const commands = commandsIn(seenFromHere(text), folder);
    known.set(key, commands);
    return commands;
  });
  const own = takeNew(begun.map((text) => ({ folder: start, text })));
  for (let next = own; next.length > 0 && known.size < mostLines;) {
    // "cd ../candles && npm test"
    for (const path of next.flatMap(({ folder, words }) => [folder, ...words.map((word) => inPlace(folder, word))])) await files.open(path);
    const here = next.filter(({ folder }) => !isAway(folder));
    const called = (await findScripts(here, files)).filter(({ folder, name }) => !scripts.has(`${folder}/${name}`));
    for (const script of called) scripts.set(`${script.folder}/${script.name}`, script);
    const names = here.flatMap((command) => [...filesRunBy(command), ...settingsOf(command, files.names), ...filesTakenBy(command), ...filesReachedBy(command, files), ...listsOfPackages(command)]);
    const found = await files.read(names.filter((path) => !run.has(path)));
    for (const file of found) run.set(file.path, file);
    // A script of the shell may go by its own folder, by the one in which it was started, or, as git's hooks, by the top.
    const inner = found.filter(({ path, text }) => shellScript.test(path) || beginsAsScript.test(text)).flatMap(({ path, text }) => [start, inPlace(path, ".."), ""].map((folder) => ({ folder, text: commandsOnly(text) })));
    next = takeNew([...called.map(({ folder, command }) => ({ folder, text: command })), ...inner]);
  }
  const all = [...known.values()].flat();
  const outside = [...all.flatMap((command) => programsOutside(command, (path) => files.isOfOwner(path))), ...[...run.values()].flatMap(packagesLinkedBy).filter((path) => !files.isOfOwner(path))];
  return { line: isOwnLine ? lineOf(action) : "", start, own, called: all.slice(own.length), scripts: [...scripts.values()], run: [...run.values()], outside, files };
}

function lineOf(action: AgentAction): string {
  const file = actionText(action, "filePath", "target");
  return actionText(action, "command") || (file && `"./${file}"`);
}

/** Without the signs by which a Makefile's lines begin. "$(MAKE) -C shop" goes on in another folder. */
function commandsOnly(text: string): string {
  return text.replace(/\$[({]MAKE[)}]/g, "make").replace(/^\t[@+-]+/gm, "\t");
}

function listsOfPackages(command: PlainCommand): string[] {
  return installsPackages(command) ? [inPlace(command.folder, "package.json")] : [];
}

function startsApp(action: AgentAction): boolean {
  if (action.tool === "manage_qa_dev_server") return !/^\s*(?:stop|status)\s*$/i.test(actionText(action, "devServerAction"));
  return action.tool === "generate_qa_test_plan";
}

/** A test also builds it. */
async function commandsOfApp(action: AgentAction, start: string, files: ProjectFiles): Promise<string[]> {
  const [own] = await files.read([inPlace(start, "package.json")]);
  const known = scriptsIn(own?.text ?? "");
  const server = actionText(action, "scriptName") || serverScripts.find((name) => known[name]);
  return [...(server ? [`npm run ${server}`] : []), ...(action.tool === "generate_qa_test_plan" ? ["npm run build"] : [])];
}

/** What npm runs where package.json has no such script, but the folder this file. */
const usualScripts = new Map([["start", { file: "server.js", command: "node server.js" }], ["install", { file: "binding.gyp", command: "node-gyp rebuild" }]]);

async function findScripts(commands: readonly PlainCommand[], files: ProjectFiles): Promise<Script[]> {
  const packages = files.names.filter((path) => path.endsWith("/package.json")).map((path) => inPlace(path, ".."));
  const scripts = commands.flatMap(scriptsCalledBy);
  const linked = await findLinkedPackages(scripts.filter(({ isInPackages }) => isInPackages).map(({ folder }) => folder), files);
  const called = scripts.flatMap(({ folder, name, isInPackages }) => [folder, ...(isInPackages ? [...packages, ...linked] : [])].map((place) => ({ folder: place, name })));
  const found = await files.read(called.map(({ folder }) => inPlace(folder, "package.json")));
  const scriptsAt = new Map(found.map(({ path, text }) => [inPlace(path, ".."), scriptsIn(text)]));
  return called.flatMap(({ folder, name }) => [`pre${name}`, name, `post${name}`].flatMap((each) => {
    const usual = each === name ? usualScripts.get(name) : undefined;
    const command = scriptsAt.get(folder)?.[each] ?? (usual && files.has(inPlace(folder, usual.file)) && usual.command);
    return command ? { folder, name: each, command: withPackageValues(String(command), scriptsAt.get(folder)?.["package.json"]) } : [];
  }));
}

/** "books": "file:../books" runs the scripts of that folder, there. */
function packagesLinkedBy({ path, text }: Found): string[] {
  return path.endsWith("package.json") ? Array.from(text.matchAll(/"(?:file|link|portal):([^"]+)"/g), ([, way = ""]) => inPlace(path, "..", way)) : [];
}

async function findLinkedPackages(folders: readonly string[], files: ProjectFiles): Promise<string[]> {
  const linked = (await files.read(folders.map((folder) => inPlace(folder, "package.json")))).flatMap(packagesLinkedBy);
  for (const folder of linked) await files.open(folder);
  return linked;
}

/** "node $npm_package_config_suite": npm sets it to what stands there. */
function withPackageValues(command: string, list: unknown): string {
  return command.replace(/\$\{?npm_package_(\w+)\}?/g, (whole, name: string) => {
    const value = name.split("_").reduce<unknown>((part, key) => (part as Record<string, unknown> | undefined)?.[key], list);
    return typeof value === "string" ? value : whole;
  });
}

function scriptsIn(text: string): Readonly<Record<string, unknown>> {
  try {
    const list = JSON.parse(text) as { scripts?: Record<string, unknown>; publishConfig?: object };
    return { ...list.scripts, "package.json": list, ...(list.publishConfig && { publishConfig: JSON.stringify(list.publishConfig) }) };
  } catch {
    return {};
  }
}
