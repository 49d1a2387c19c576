/*
 * Answers three requests about a project: try its app in a browser, run its build, and tell
 * whether an address is served from its folder. testerFamily turns the given cwd into a project
 * folder and wraps what comes back with outcomeOf. tryCopy and buildCopy work in a trial folder,
 * where they copy the project and change settings that name outside data before they start
 * anything. Whether there were such settings goes on to tryApp, or into the result of the build.
 */
import { join } from "node:path";
import type { AppTrial, BuildResult, TesterOperations } from "#common/operations/tester-operations.ts";
import type { AppMaps } from "../atlas/app-maps.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import type { RunningPrograms } from "../programs/running-programs.ts";
import type { ProjectRegistry } from "../projects/project-registry.ts";
import { inTrialFolder } from "../worktrees/trial-folder.ts";
import { copyApp, leaveDataBehind } from "./app-copy.ts";
import { buildApp, hasBuildScript } from "./build-app.ts";
import { SealedApp } from "./sealed-app.ts";
import { TrialPage } from "./trial-page.ts";
import { tryApp } from "./try-app.ts";
import { isServedFrom } from "./who-serves.ts";

/** The agent waits for 240 seconds, and the app has to be copied and started before. */
const longestTrialMs = 150_000;
const longestBuildMs = 200_000;

export interface TesterTools {
  programs: Pick<RunningPrograms, "start">;
  projects: Pick<ProjectRegistry, "folderWithin">;
  maps: Pick<AppMaps, "read">;
  chromiumFlags: readonly string[];
  /** Where copies of projects stand while they are needed. */
  trials: string;
}

/** Tries out the owner's apps. */
export function testerFamily(tools: TesterTools): OperationFamily {
  const operations: TesterOperations = {
    qaTryApp: ({ cwd }) => outcomeOf(async () => ({ trial: await tryCopy(tools, tools.projects.folderWithin(cwd)) })),
    qaBuildApp: ({ cwd }) => outcomeOf(async () => ({ build: await buildCopy(tools, tools.projects.folderWithin(cwd)) })),
    qaServesProject: ({ cwd, url }) => outcomeOf(async () => ({ isOwn: await isServedFrom(tools.projects.folderWithin(cwd), Number(new URL(url).port || 80)) })),
  };
  return () => operations;
}

/** Rejects with the reason why the app can't be tried. */
export function tryCopy({ programs, maps, chromiumFlags, trials }: Omit<TesterTools, "projects">, project: string): Promise<AppTrial> {
  // Counted from before the copying: if copy and start take 40 seconds, 110 remain for the trial.
  const deadline = performance.now() + longestTrialMs;
  return inTrialFolder(trials, async ({ folder }) => {
    const copy = join(folder, "app");
    await copyApp(project, copy);
    const lacksData = await leaveDataBehind(copy);
    const app = await SealedApp.start(programs, copy, join(folder, "trial"));
    try {
      const page = await TrialPage.open({ isOwn: (url) => app.isOwn(url), profileFolder: join(folder, "profile"), chromiumFlags });
      try {
        const { routes } = await maps.read(project);
        // The await matters: without it, the page and the app would be closed while the trial is
        // still running.
        return await tryApp(app, page, routes, { deadline, lacksData });
      } finally {
        await page.close();
      }
    } finally {
      await app.end();
    }
  });
}

export async function buildCopy({ programs, trials }: Pick<TesterTools, "programs" | "trials">, project: string): Promise<BuildResult> {
  // Asked of the project itself, so that nothing is copied in vain.
  if (!hasBuildScript(project)) return { result: "none", output: "", seconds: 0 };
  return inTrialFolder(trials, async ({ folder }) => {
    const copy = join(folder, "app");
    await copyApp(project, copy);
    // Many a build also changes the database.
    const lacksData = await leaveDataBehind(copy);
    const build = await buildApp(programs, copy, longestBuildMs);
    // A build that fails without its data may be sound with it, so the failure proves nothing.
    // Without changed settings, "failed" stands.
    return lacksData && build.result === "failed" ? { ...build, result: "unsure" } : build;
  });
}
