import { installsPackages } from "#common/guards/programs/called-scripts.ts";
import { inPlace } from "#common/guards/programs/commands-in.ts";
import { someNames } from "#common/text/some-names.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { CommandReading } from "./read-command.ts";

const lists = ["package-lock.json", "npm-shrinkwrap.json", "yarn.lock", "pnpm-lock.yaml", "bun.lock"];
const address = /(?:"resolved":\s*"|\bresolved\s+"|\btarball:\s*)((?:git\+)?(?:https?|ssh|git):[^"\s,}]+)/g;
const usualRegistry = /^https:\/\/registry\.(?:npmjs\.org|yarnpkg\.com)\//;
const mostShown = 8;

/** A list may take packages from anybody's server, and they run programs as they come. */
export async function findForeignPackages({ own, called, files }: CommandReading): Promise<string[]> {
  const folders = new Set([...own, ...called].filter(installsPackages).map(({ folder }) => folder));
  const found = await files.read([...folders].flatMap((folder) => lists.map((name) => inPlace(folder, name))));
  return found.flatMap(({ path, text }) => {
    const foreign = Array.from(text.matchAll(address), ([, from = ""]) => from).filter((from) => !usualRegistry.test(from));
    return foreign.length > 0 ? `${path} takes packages from elsewhere than the usual registry, and they may run programs as they come: ${someNames([...new Set(foreign)], mostShown)}` : [];
  });
}

const inEnvironment = /^(.+)\/(?:bin|Scripts)\/[\w.-]+$/;

/** Whatever Python is to run, a package may run a line of its own first: "import os; os.system(…)" in "tea.pth". */
export async function findStartLines({ own, called, files }: CommandReading): Promise<string[]> {
  const named = [...own, ...called].flatMap(({ folder, words }) => words.flatMap((word) => inEnvironment.exec(inPlace(folder, word))?.[1] ?? []));
  const environments = (await files.read([...new Set(named)].map((place) => `${place}/pyvenv.cfg`))).map(({ path }) => inPlace(path, ".."));
  const told = environments.map(async (place) => {
    const listed = await getShellBridge()?.coderListRepoFiles?.({ cwd: `${files.folder}/${place}`, query: ".pth" }).catch(() => null);
    const found = await files.read(listed?.ok ? listed.files.map((path) => `${place}/${path}`) : []);
    return found.flatMap(({ path, text }) => (text.match(/^import\b.*$/gm) ?? []).map((line) => `${path} runs at each start of Python: ${line}`));
  });
  return (await Promise.all(told)).flat();
}
