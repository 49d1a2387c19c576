import { existsSync, mkdirSync, statSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join, resolve } from "node:path";
import { knownDesktopApps } from "#common/desktop-apps/known-desktop-apps.ts";
import { createId } from "#common/ids.ts";
import type { DesktopAppOperations } from "#common/operations/desktop-app-operations.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import type { ProcessGroup } from "../programs/process-group.ts";
import type { RunningPrograms } from "../programs/running-programs.ts";
import { typedPath } from "../programs/typed-path.ts";
import { scriptedApps } from "./scripted-apps.ts";

const longestRunMs = 10 * 60_000;
const longestOutput = 20_000;

export function desktopAppFamily(folder: string, programs: RunningPrograms): OperationFamily {
  const running = new Map<string, ProcessGroup>();
  const appOf = (id: string) => (Object.hasOwn(scriptedApps, id) ? scriptedApps[id] : undefined);

  const operations: DesktopAppOperations = {
    async desktopBridgeScanApps() {
      const apps = await Promise.all(knownDesktopApps.map(async (app) => {
        const executablePath = (await appOf(app.id)?.find()) ?? null;
        return { ...app, installed: executablePath !== null, executablePath };
      }));
      return { ok: true, apps };
    },

    async desktopBridgeRunScript({ runId = createId("script"), app: id, scriptContent = "", inputFilePath, outputPath, cwd: workingFolder = "" }) {
      const failed = (stderr: string) => ({ ok: false, durationMs: 0, stdout: "", stderr });
      const app = appOf(id);
      const program = await app?.find();
      if (!app || !program) return failed(app ? `${id} isn't installed on this computer.` : `The studio can't run scripts in "${id}". It can in: ${Object.keys(scriptedApps).join(", ")}.`);
      if (!scriptContent.trim()) return failed("There is no script to run.");
      mkdirSync(folder, { recursive: true, mode: 0o700 });
      // What the script makes lands where its owner looks for it.
      const cwd = resolve(homedir(), typedPath(workingFolder));
      if (!existsSync(cwd)) return failed(`There is no folder ${cwd}.`);
      const scriptPath = join(folder, `${id}-${createId("script", 6)}.${app.extension}`);
      writeFileSync(scriptPath, app.wrap(scriptContent), { mode: 0o600 });
      const written = outputPath && resolve(cwd, typedPath(outputPath));
      const before = written && lastWritten(written);

      const startedAt = performance.now();
      const output = { stdout: "", stderr: "" };
      const group = programs.start(program, app.argsFor(scriptPath), {
        cwd, env: { STUDIO_INPUT: inputFilePath ? resolve(cwd, typedPath(inputFilePath)) : "", STUDIO_OUTPUT: written ?? "" },
        onOutput: (source, text) => (output[source] = (output[source] + text).slice(-longestOutput)),
      });
      running.set(runId, group);
      const patience = setTimeout(() => {
        output.stderr += "\nThe script was ended after ten minutes.";
        void group.end();
      }, longestRunMs);
      const exitCode = await group.ended;
      clearTimeout(patience);
      running.delete(runId);
      const after = written && lastWritten(written);
      const isThere = Boolean(after) && after !== before;
      if (written && !isThere) output.stderr += after ? `\nNothing new was written to ${written}.` : `\nNothing stands at ${written}.`;
      return { ok: exitCode === 0 && (!written || isThere), durationMs: Math.round(performance.now() - startedAt), scriptPath, ...(written && isThere && { outputPath: written }), ...output };
    },

    desktopBridgeStopScript: async ({ runId }) => running.get(runId)?.end(),
  };
  return () => operations;
}

/** Null where there is nothing. A folder doesn't tell of each file in it, so it counts as new. */
function lastWritten(path: string): number | object | null {
  const found = statSync(path, { throwIfNoEntry: false });
  return found?.isFile() ? found.mtimeMs : (found ?? null);
}
