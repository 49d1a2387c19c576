/*
 * Sums up a project folder from its files: name, plans, key files, routes and the likely address
 * of its local server. `inspectProject` puts the parts together; the routes come from the caller
 * and are only filtered, sorted and cut here. A missing or broken package.json doesn't stop it:
 * the name then falls back to the folder's.
 */
import { basename } from "node:path";
import { z } from "zod";
import type { SyncedProjectInfo } from "#common/operations/bridge-operations.ts";
import { hideSecrets } from "#common/projects/secrets/hidden-secrets.ts";
import { isSensitiveConsultFile } from "#common/projects/sensitive-files.ts";
import { listRepoFiles } from "../../coder/repo-files.ts";
import { findPlan, type PlanKey } from "../../projects/four-plans.ts";
import { readIfPossible } from "../../projects/project-files.ts";

const longestExcerpt = 24_000;
const mostKeyFiles = 25;
const mostRoutes = 100;

const keyFile = /^(?:[^/]+\.md|docs\/[^/]+\.md|package\.json|pyproject\.toml|Cargo\.toml|go\.mod)$/i;

/**
 * A field of the wrong form becomes empty and leaves the others usable. That goes for a whole
 * record: one script that isn't a string empties `scripts`.
 */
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
/**
 * In order of preference, since the first port found in the joined scripts wins.
 */
const serverScripts = ["dev", "start", "serve", "preview"];
const configFiles = ["vite.config.ts", "vite.config.js", "vite.config.mjs", "astro.config.mjs", "nuxt.config.ts"];

/** What the files of a project tell of it. `routes` are the addresses of its app. */
export async function inspectProject(folder: string, routes: readonly string[]): Promise<SyncedProjectInfo> {
  const files = await listRepoFiles(folder);
  const [master, architecture, truth] = (["master", "architecture", "truth"] as const).map((key) => readPlan(folder, key));
  const about = readPackage(folder);
  return {
    projectName: about.name || basename(folder),
    projectPath: folder,
    syncedAt: Date.now(),
    targetUrl: serverAddressOf(folder, about),
    masterPlanFile: master?.file, masterPlanExcerpt: master?.excerpt,
    architecturePlanFile: architecture?.file, architecturePlanExcerpt: architecture?.excerpt,
    truthPlanFile: truth?.file, truthPlanExcerpt: truth?.excerpt,
    // What only a value completes can't be opened.
    routes: routes.filter((route) => !/[:*]/.test(route)).toSorted().slice(0, mostRoutes),
    keyFiles: files.filter((file) => keyFile.test(file) && !isSensitiveConsultFile(file)).slice(0, mostKeyFiles),
  };
}

function readPlan(folder: string, key: PlanKey): { file: string; excerpt: string } | undefined {
  const plan = findPlan(folder, key);
  // Secrets are hidden before the cut, because one that is cut in two might no longer be
  // recognised.
  return plan && { file: plan.file, excerpt: hideSecrets(plan.file, plan.text).slice(0, longestExcerpt) };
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
  // "vite --port 4000" gives "4000", and so do "-p 4000" and "PORT=4000".
  const inScripts = /(?:--port[= ]|-p |\bPORT=)(\d{2,5})\b/.exec(scripts)?.[1];
  const inConfig = configFiles.map((file) => /\bport:\s*(\d{2,5})\b/.exec(readIfPossible(folder, file))?.[1]).find(Boolean);
  const packages = { ...about.dependencies, ...about.devDependencies };
  // What the project itself says goes before what is usual. The order of `usualPorts` decides
  // between tools: a project with both astro and vite gets 4321, not 5173. Without any hint there
  // is no address.
  const port = inScripts ?? inConfig ?? usualPorts.find(([name]) => name in packages)?.[1];
  return port ? `http://localhost:${port}` : undefined;
}
