/*
 * Finds known desktop programs on this computer and runs scripts in them. A script for one of the
 * scripted apps is wrapped, written to a file in `folder` and handed to the program; one for OBS
 * goes over its socket and leaves no file. Each run is kept in a map under its id while it lasts,
 * which is how a stop request reaches it. Where an output path was given, a run only succeeds if
 * something new stands there.
 */
import { existsSync, mkdirSync, statSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join, resolve } from "node:path";
import { knownDesktopApps } from "#common/desktop-apps/known-desktop-apps.ts";
import { createId } from "#common/ids.ts";
import type { DesktopAppOperations } from "#common/operations/desktop-app-operations.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import { findProgram } from "../programs/find-program.ts";
import type { RunningPrograms } from "../programs/running-programs.ts";
import { typedPath } from "../programs/typed-path.ts";
import { runInObs } from "./obs-script.ts";
import { runInProgram } from "./run-in-program.ts";
import { scriptedApps } from "./scripted-apps.ts";

/** It is asked over its socket, and has to be open. */
const obs = "obs";
const findObs = () => findProgram(["obs", "obs64"], ["/Applications/OBS.app/Contents/MacOS/OBS", join(process.env["ProgramFiles"] ?? "C:\\Program Files", "obs-studio", "bin", "64bit", "obs64.exe")]);

export function desktopAppFamily(folder: string, programs: RunningPrograms): OperationFamily {
  const running = new Map<string, AbortController>();
  // The id comes from the caller: without hasOwn, one like "toString" would find an inherited
  // member instead of an app.
  const appOf = (id: string) => (Object.hasOwn(scriptedApps, id) ? scriptedApps[id] : undefined);

  const operations: DesktopAppOperations = {
    async desktopBridgeScanApps() {
      const apps = await Promise.all(knownDesktopApps.map(async (app) => {
        const executablePath = (app.id === obs ? findObs() : await appOf(app.id)?.find()) ?? null;
        return { ...app, installed: executablePath !== null, executablePath };
      }));
      return { ok: true, apps };
    },

    async desktopBridgeRunScript({ runId = createId("script"), app: id, scriptContent = "", inputFilePath, outputPath, cwd: workingFolder = "", obs: place = { address: "", password: "" } }) {
      const failed = (stderr: string) => ({ ok: false, durationMs: 0, stdout: "", stderr });
      const app = appOf(id);
      const program = await app?.find();
      // OBS has no entry among the scripted apps, so it passes without a program.
      if (id !== obs && (!app || !program)) return failed(app ? `${id} isn't installed on this computer.` : `The studio can't run scripts in "${id}". It can in: ${[...Object.keys(scriptedApps), obs].join(", ")}.`);
      if (!scriptContent.trim()) return failed("There is no script to run.");
      // What the script makes lands where its owner looks for it.
      const cwd = resolve(homedir(), typedPath(workingFolder));
      if (!existsSync(cwd)) return failed(`There is no folder ${cwd}.`);
      const written = outputPath && resolve(cwd, typedPath(outputPath));
      // Taken before the run, since an old file at that path would otherwise pass for the script's
      // result.
      const before = written && lastWritten(written);

      const startedAt = performance.now();
      const stop = new AbortController();
      running.set(runId, stop);
      const places = { input: inputFilePath ? resolve(cwd, typedPath(inputFilePath)) : "", output: written ?? "", report: join(folder, `${createId("report", 6)}.txt`) };
      const keep = (extension: string, text: string) => {
        // The modes keep the folder and its scripts to the owner's account where the system knows
        // such modes.
        mkdirSync(folder, { recursive: true, mode: 0o700 });
        const path = join(folder, `${id}-${createId("script", 6)}.${extension}`);
        writeFileSync(path, text, { mode: 0o600 });
        return path;
      };
      const scriptPath = app ? keep(app.extension, app.wrap(scriptContent, places)) : undefined;
      // Taken apart because `ok` is judged again below, and a note may be added to stderr.
      const { ok, ...output } = await (app && program && scriptPath
        ? runInProgram({ app, program, scriptPath, places, cwd, programs, signal: stop.signal })
        : runInObs(scriptContent, place, stop.signal)).finally(() => running.delete(runId));
      const after = written && lastWritten(written);
      // A file last written at 1000 both before and after is an old one: the run fails even if the
      // program reported success.
      const isThere = Boolean(after) && after !== before;
      if (written && !isThere) output.stderr += after ? `\nNothing new was written to ${written}.` : `\nNothing stands at ${written}.`;
      return { ok: ok && (!written || isThere), durationMs: Math.round(performance.now() - startedAt), ...(scriptPath && { scriptPath }), ...(written && isThere && { outputPath: written }), ...output };
    },

    // A run that has ended or was never known is no longer in the map, so stopping it does
    // nothing.
    desktopBridgeStopScript: async ({ runId }) => running.get(runId)?.abort(),
  };
  return () => operations;
}

/** Null where there is nothing. A folder doesn't tell of each file in it, so it counts as new. */
function lastWritten(path: string): number | object | null {
  const found = statSync(path, { throwIfNoEntry: false });
  // A file gives a number, equal when untouched. A folder gives the stat object, a different one
  // at each call, so two of them are never equal.
  return found?.isFile() ? found.mtimeMs : (found ?? null);
}
