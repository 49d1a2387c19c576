import { installsPackages } from "#common/guards/programs/called-scripts.ts";
import { inPlace } from "#common/guards/programs/commands-in.ts";
import { someNames } from "#common/text/some-names.ts";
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
