import { basename } from "node:path";
import { z } from "zod";
import type { SyncedProjectInfo } from "#common/operations/bridge-operations.ts";
import { isSensitiveConsultFile } from "#common/projects/sensitive-files.ts";
import { listRepoFiles } from "../../coder/repo-files.ts";
import { readProjectFile } from "../../projects/project-files.ts";
import { findRoutes } from "./find-routes.ts";

const longestExcerpt = 24_000;
const mostKeyFiles = 25;

/** Each under the names that are in use, the studio's own first. */
const plans = {
  master: ["MASTER_PLAN.md"],
  architecture: ["ARCHITECTURE.md", "ARCHITECTURE_PLAN.md"],
  truth: ["TRUTH_PLAN.md", "PROJECT_TRUTH.md"],
} as const;

const keyFile = /^(?:[^/]+\.md|docs\/[^/]+\.md|package\.json|pyproject\.toml|Cargo\.toml|go\.mod)$/i;

const packageSchema = z.object({
  name: z.string().catch(""),
  scripts: z.record(z.string(), z.string()).catch({}),
  dependencies: z.record(z.string(), z.unknown()).catch({}),
  devDependencies: z.record(z.string(), z.unknown()).catch({}),
}).partial();

/** Where the usual tools serve an app, unless its files say otherwise. */
const usualPorts: readonly [string, number][] = [
  ["astro", 4321], ["@angular/core", 4200], ["gatsby", 8000], ["next", 3000], ["nuxt", 3000], ["react-scripts", 3000], ["vite", 5173],
];
const serverScripts = ["dev", "start", "serve", "preview"];
const configFiles = ["vite.config.ts", "vite.config.js", "vite.config.mjs", "astro.config.mjs", "nuxt.config.ts"];

/** What the files of a project tell of it. */
export async function inspectProject(folder: string): Promise<SyncedProjectInfo> {
  const files = await listRepoFiles(folder);
  const [master, architecture, truth] = [plans.master, plans.architecture, plans.truth].map((names) => readPlan(folder, names));
  const about = readPackage(folder);
  return {
    projectName: about.name || basename(folder),
    projectPath: folder,
    syncedAt: Date.now(),
    targetUrl: serverAddressOf(folder, about),
    masterPlanFile: master?.file, masterPlanExcerpt: master?.excerpt,
    architecturePlanFile: architecture?.file, architecturePlanExcerpt: architecture?.excerpt,
    truthPlanFile: truth?.file, truthPlanExcerpt: truth?.excerpt,
    routes: await findRoutes(folder, files),
    keyFiles: files.filter((file) => keyFile.test(file) && !isSensitiveConsultFile(file)).slice(0, mostKeyFiles),
  };
}

function readPlan(folder: string, names: readonly string[]): { file: string; excerpt: string } | undefined {
  for (const file of names) {
    const text = readIfPossible(folder, file);
    if (text) return { file, excerpt: text.slice(0, longestExcerpt) };
  }
  return undefined;
}

function readPackage(folder: string): z.infer<typeof packageSchema> {
  try {
    return packageSchema.parse(JSON.parse(readIfPossible(folder, "package.json")));
  } catch {
    return {};
  }
}

function serverAddressOf(folder: string, about: z.infer<typeof packageSchema>): string | undefined {
  const scripts = serverScripts.map((name) => about.scripts?.[name] ?? "").join("\n");
  const inScripts = /(?:--port[= ]|-p |\bPORT=)(\d{2,5})\b/.exec(scripts)?.[1];
  const inConfig = configFiles.map((file) => /\bport:\s*(\d{2,5})\b/.exec(readIfPossible(folder, file))?.[1]).find(Boolean);
  const packages = { ...about.dependencies, ...about.devDependencies };
  const port = inScripts ?? inConfig ?? usualPorts.find(([name]) => name in packages)?.[1];
  return port ? `http://localhost:${port}` : undefined;
}

/** "" for a file that isn't there, or too large. */
function readIfPossible(folder: string, file: string): string {
  try {
    return readProjectFile(folder, file) ?? "";
  } catch {
    return "";
  }
}
