import { existsSync } from "node:fs";
import { readFile, writeFile } from "node:fs/promises";
import { isAbsolute, join } from "node:path";
import { isEnvFile } from "#common/projects/env-files.ts";
import { copyFiles } from "../coder/copy-files.ts";
import { listRepoFiles } from "../coder/repo-files.ts";
import { namesIn, runGit } from "../coder/run-git.ts";
import { copyDependencies } from "../worktrees/copy-dependencies.ts";

const setting = /^([ \t]*(?:export[ \t]+)?(\w+)[ \t]*=[ \t]*["']?)([^"'\s#]+)/gm;
const dataHost = /(?:DB|DATABASE|SQL|PG|POSTGRES|MARIA|MONGO|REDIS|MAIL|SMTP|AMQP|RABBIT)\w*(?:HOST|HOSTNAME|SERVER)$/i;
const ownScheme = /^(?:https?|wss?):|^(?:file|sqlite\d?):(?!\/)/i;
const address = /^([a-z][\w+.-]+:)\/*[\w/.]/i;

/** The project as it is now, with its data, where it can be built and tried out. */
export async function copyApp(project: string, to: string): Promise<void> {
  // Git may keep files where tools mostly put their own.
  const tracked = await runGit(project, ["ls-files", "-z"]).then(namesIn, () => []);
  const files = [...new Set([...await listRepoFiles(project), ...tracked])];
  await copyFiles(project, files, to);
  await copyDependencies(project, to);
}

/**
 * In the copy, settings that name data elsewhere lead nowhere: a database, or files outside of the project. Programs that reach for
 * those couldn't be held. Answers whether there were any.
 */
export async function leaveDataBehind(copy: string): Promise<boolean> {
  const files = (await listRepoFiles(copy)).filter((file) => isEnvFile(file)).map((file) => join(copy, file));
  const changed = await Promise.all(files.map(async (file) => {
    const text = await readFile(file, "utf8").catch(() => "");
    const without = text.replace(setting, (_all, start: string, name: string, value: string) => start + withoutData(name, value));
    if (without !== text) await writeFile(file, without);
    return without !== text;
  }));
  return changed.includes(true);
}

/** What a program of the owner's would find in his own surroundings. */
export function surroundingsWithoutData(): NodeJS.ProcessEnv {
  const named = Object.entries(process.env).filter(([name, value = ""]) => dataHost.test(name) || /^\w+:\/\//.test(value));
  return Object.fromEntries(named.map(([name, value = ""]) => [name, withoutData(name, value)]));
}

function withoutData(name: string, value: string): string {
  const scheme = ownScheme.test(value) ? undefined : address.exec(value)?.[1];
  if (scheme) return `${scheme}//127.0.0.1:9/none`;
  // No such name is ever given to a computer.
  if (dataHost.test(name) && /^[\w.:-]+$/.test(value)) return `${value}.invalid`;
  return isAbsolute(value) && value !== "/" && existsSync(value) ? join(value, "none") : value;
}
