import { commandsIn, inPlace, installsPackages, scriptsCalledBy, type PlainCommand } from "#common/guards/programs/commands-in.ts";
import { filesReachedBy, filesRunBy, filesTakenBy, programsOutside, settingsOf } from "#common/guards/programs/files-run.ts";
import { serverScripts } from "#common/projects/server-scripts.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { ToolStep } from "../tool-step.ts";
import { ProjectFiles, type Found } from "./project-files.ts";

interface Script {
  folder: string;
  name: string;
  command: string;
}

/** What a command runs in the task's project, as far as names lead there. All paths are seen from the project's folder. */
export interface CommandReading {
  /** The command itself, and then those of the scripts that it calls, each with the folder in which it runs. */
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

const shellScript = /\.(?:bash|mk|sh|zsh)$|(?:make|just)file$|(?:^|\/)(?:\.husky|hooks)\/[^/.]+$/i;
const beginsAsScript = /^#!.*\b(?:ba|da|z)?sh\b/;
const workingHere = /\$(?:\{PWD\}|PWD\b|\(pwd\))|%cd%/gi;
/** "npm run deep" may only run the next one. */
const mostLines = 40;

/** Null for a step that runs nothing in a project. */
export async function readCommand({ action, task }: Pick<ToolStep, "action" | "task">): Promise<CommandReading | null> {
  const project = task.project?.path ?? "";
  const isOwnLine = /^run_(?:local_script|command)$/.test(action.tool);
  if (!project || !getShellBridge()?.projectReadFile || !(isOwnLine || startsApp(action))) return null;
  const files = await ProjectFiles.of(project);
  const seenFromHere = (text: string) => files.seenFromHere(text).replace(workingHere, ".");
  const cwd = seenFromHere(actionText(action, "cwd").trim());
  const start = inPlace(cwd);
  const begun = isOwnLine ? [actionText(action, "command", "filePath", "target")] : await commandsOfApp(action, start, files);

  const [lines, scripts, run] = [new Set<string>(), new Map<string, Script>(), new Map<string, Found>()];
  for (let next = begun.filter(Boolean).map((line) => startingIn(cwd, seenFromHere(line))); next.length > 0 && lines.size < mostLines;) {
    for (const line of next) lines.add(line);
    // "cd ../candles && npm test"
    for (const path of next.flatMap(placed).flatMap(({ folder, words }) => [folder, ...words.map((word) => inPlace(folder, word))])) await files.open(path);
    const called = (await findScripts(next, files)).filter(({ folder, name }) => !scripts.has(`${folder}/${name}`));
    for (const script of called) scripts.set(`${script.folder}/${script.name}`, script);
    const names = next.flatMap((line) => [...filesRunBy(line), ...settingsOf(line, files.names), ...filesTakenBy(line), ...filesReachedBy(line, files.names), ...listsOfPackages(line)]);
    const found = await files.read(names.filter((path) => !run.has(path)));
    for (const file of found) run.set(file.path, file);
    // A script of the shell may go by its own folder, by the one in which it was started, or, as git's hooks, by the top.
    const inner = found.filter(({ path, text }) => shellScript.test(path) || beginsAsScript.test(text)).flatMap(({ path, text }) => [start, inPlace(path, ".."), ""].map((folder) => startingIn(folder, seenFromHere(commandsOnly(text)))));
    next = [...called.map(({ folder, command }) => startingIn(folder, seenFromHere(command))), ...inner].filter((line) => !lines.has(line));
  }
  const [own = "", ...others] = lines;
  return { own: placed(own), called: others.flatMap(placed), scripts: [...scripts.values()], run: [...run.values()], outside: [...lines].flatMap((line) => programsOutside(line, (path) => files.isOfOwner(path))), files };
}

function startingIn(folder: string, line: string): string {
  return folder ? `cd "${folder}"; ${line}` : line;
}

/** Without comments, and the signs by which a Makefile's lines begin. "$(MAKE) -C shop" goes on in another folder. */
function commandsOnly(text: string): string {
  return text.replace(/^\s*#.*$/gm, "").replace(/\$[({]MAKE[)}]/g, "make").replace(/^\t[@+-]+/gm, "\t");
}

function listsOfPackages(line: string): string[] {
  return placed(line).filter(({ words }) => installsPackages(words.join(" "))).map(({ folder }) => inPlace(folder, "package.json"));
}

function placed(line: string): PlainCommand[] {
  return commandsIn(line).map((command) => ({ ...command, folder: inPlace(command.folder) }));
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

async function findScripts(lines: readonly string[], files: ProjectFiles): Promise<Script[]> {
  const packages = files.names.filter((path) => path.endsWith("/package.json")).map((path) => inPlace(path, ".."));
  const called = lines.flatMap(scriptsCalledBy).flatMap(({ folder, name, isInPackages }) => [inPlace(folder), ...(isInPackages ? packages : [])].map((place) => ({ folder: place, name })));
  const found = await files.read(called.map(({ folder }) => inPlace(folder, "package.json")));
  const scriptsAt = new Map(found.map(({ path, text }) => [inPlace(path, ".."), scriptsIn(text)]));
  return called.flatMap(({ folder, name }) => [`pre${name}`, name, `post${name}`].flatMap((each) => {
    const command = scriptsAt.get(folder)?.[each];
    return command ? { folder, name: each, command: String(command) } : [];
  }));
}

function scriptsIn(text: string): Readonly<Record<string, unknown>> {
  try {
    const { scripts, publishConfig } = JSON.parse(text) as { scripts?: Record<string, unknown>; publishConfig?: object };
    return { ...scripts, ...(publishConfig && { publishConfig: JSON.stringify(publishConfig) }) };
  } catch {
    return {};
  }
}
