import { scriptsCalledBy } from "#common/guards/programs/commands-in.ts";
import { filesLoadedBy, filesRunBy, filesTakenBy, patternsIn, programsIn, settingsOf } from "#common/guards/programs/files-run.ts";
import { holdsOnlySecrets, isEnvFile } from "#common/projects/env-files.ts";
import { hideEnvSecrets } from "#common/projects/env-secrets.ts";
import { serverScripts } from "#common/projects/server-scripts.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { ToolStep } from "../tool-step.ts";

interface Found {
  path: string;
  text: string;
}

interface Script {
  /** Where its package.json lies, seen from where the command begins. */
  folder: string;
  name: string;
  command: string;
}

type ReadFile = (path: string) => Promise<string>;
type ListFiles = () => Promise<readonly string[]>;

const shellScript = /\.(?:bash|mk|sh|zsh)$|makefile$/i;
const settings = /(?:^|\/)\.(?:npmrc|yarnrc)/;

/** A server loads its whole app: beyond that, only the names are told. */
const longestLoaded = 15_000;
const mostLoaded = 12;
/** "npm run deep" may only run the next one. */
const mostScripts = 12;
const mostListed = 5000;
/** What isn't run may be a table of a thousand rows. */
const longestTaken = { head: 2500, tail: 500 };

/**
 * What stands behind a command, or behind the start of the project's app: the project's scripts that it calls by their names ("test: node --test"), the
 * files that it and they run or go by, such as a Makefile, and what those load, unless `withLoaded` is false.
 */
export async function scriptsRunBy({ action, task }: Pick<ToolStep, "action" | "task">, { withLoaded = true } = {}): Promise<string[]> {
  const read = getShellBridge()?.projectReadFile;
  const { project } = task;
  const own = /^run_(?:local_script|command)$/.test(action.tool) ? actionText(action, "command", "filePath", "target") : "";
  if (!project || !read || !(own || startsApp(action))) return [];
  const start = actionText(action, "cwd").trim().replace(/^\.?\/+|\/+$/g, "");
  const readFile: ReadFile = async (path) => {
    const text = await read(project.path, [start, path].filter(Boolean).join("/").replace(/(?:^|(?<=\/))(?!\.\.\/)[^/]+\/\.\.\//g, "")).catch(() => "");
    return text.startsWith("File not found:") || text.includes("\0") ? "" : text;
  };

  let files: Promise<readonly string[]> | null = null;
  const listFiles = () => (files ??= listProject([project.path, start].filter(Boolean).join("/")));
  const scripts = await findScripts(own ? [own] : await commandsOfApp(action, readFile), readFile, listFiles);
  const commands = [own, ...scripts.map(({ folder, command }) => (folder ? `cd ${folder}; ${command}` : command))];
  const known = withLoaded ? await listFiles() : [];
  const run = await readAll([...commands.flatMap(filesRunBy), ...commands.flatMap((command) => settingsOf(command, known))], readFile);
  // A script of the shell may call those of package.json.
  const inner = await findScripts(run.filter(({ path }) => shellScript.test(path)).map(({ text }) => text), readFile, listFiles);
  const taken = await readAll(commands.flatMap(filesTakenBy).filter((path) => !isEnvFile(path)), readFile);
  const shown = run.map(({ path, text }) => ({ path, text: settings.test(path) ? hideEnvSecrets(text) : programsIn(path, text) }));
  return [
    ...[...scripts, ...inner].map(({ name, command }) => `${name}: ${command}`),
    ...shown.flatMap(({ path, text }) => (text ? [`${path}: ${text}`] : [])),
    ...taken.flatMap(({ path, text }) => (holdsOnlySecrets(path, text) ? [] : `${path}: ${middleCut(text, longestTaken)}`)),
    ...(withLoaded ? await findLoaded(run, readFile, listFiles) : []),
  ];
}

/** Without those that others answer for. */
async function listProject(cwd: string): Promise<readonly string[]> {
  const found = await getShellBridge()?.coderListRepoFiles?.({ cwd, query: "", limit: mostListed }).catch(() => null);
  return found?.ok ? found.files.filter((path) => !path.includes("node_modules/")) : [];
}

function startsApp(action: AgentAction): boolean {
  if (action.tool === "manage_qa_dev_server") return !/^\s*(?:stop|status)\s*$/i.test(actionText(action, "devServerAction"));
  return action.tool === "generate_qa_test_plan";
}

/** A test also builds it. */
async function commandsOfApp(action: AgentAction, readFile: ReadFile): Promise<string[]> {
  const known = scriptsIn(await readFile("package.json"));
  const server = actionText(action, "scriptName") || serverScripts.find((name) => known[name]);
  return [...(server ? [`npm run ${server}`] : []), ...(action.tool === "generate_qa_test_plan" ? ["npm run build"] : [])];
}

async function findScripts(commands: readonly string[], readFile: ReadFile, listFiles: ListFiles): Promise<Script[]> {
  const found: Script[] = [];
  for (let next = commands.flatMap(scriptsCalledBy); next.length > 0 && found.length < mostScripts; ) {
    const called: Script[] = [];
    const packages = next.some(({ isInPackages }) => isInPackages) ? (await listFiles()).filter((path) => path.endsWith("/package.json")).map((path) => path.slice(0, -"/package.json".length)) : [];
    const places = next.flatMap((one) => (one.isInPackages ? [one.folder, ...packages].map((folder) => ({ folder, name: one.name })) : one));
    for (const { folder, name } of places) {
      const scripts = scriptsIn(await readFile(`${folder}/package.json`.replace(/^\/+/, "")));
      for (const each of [`pre${name}`, name, `post${name}`]) {
        const isNew = !found.some((one) => one.name === each && one.folder === folder);
        if (scripts[each] && isNew) called.push({ folder, name: each, command: String(scripts[each]) });
      }
    }
    found.push(...called);
    next = called.flatMap(({ folder, command }) => scriptsCalledBy(command).map((one) => ({ ...one, folder: folder + one.folder })));
  }
  return found;
}

async function readAll(paths: readonly string[], readFile: ReadFile): Promise<Found[]> {
  return (await Promise.all([...new Set(paths)].map(async (path) => ({ path, text: await readFile(path) })))).filter(({ text }) => text !== "");
}

/** What packages load, others answer for. */
async function findLoaded(run: readonly Found[], readFile: ReadFile, listFiles: ListFiles): Promise<string[]> {
  const known = new Set(run.map(({ path }) => path));
  const loaded: string[] = [];
  let length = 0;
  for (let next = run; next.length > 0 && length <= longestLoaded && loaded.length < mostLoaded; ) {
    const own = next.filter(({ path }) => !path.includes("node_modules/"));
    const patterns = own.flatMap(({ text }) => patternsIn(text));
    const many = patterns.length > 0 ? (await listFiles()).filter((path) => patterns.some((pattern) => pattern.test(path))) : [];
    const names = [...own.flatMap(({ path, text }) => filesLoadedBy(text, path)), ...many];
    next = await readAll(names.filter((path) => !known.has(path)), readFile);
    for (const { path, text } of next) {
      known.add(path);
      length += text.length;
      loaded.push(length <= longestLoaded ? `${path}: ${text}` : path);
    }
  }
  return loaded;
}

function scriptsIn(text: string): Readonly<Record<string, unknown>> {
  try {
    const { scripts, publishConfig } = JSON.parse(text) as { scripts?: Record<string, unknown>; publishConfig?: object };
    return { ...scripts, ...(publishConfig && { publishConfig: JSON.stringify(publishConfig) }) };
  } catch {
    return {};
  }
}
