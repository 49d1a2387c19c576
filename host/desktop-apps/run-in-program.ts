import { readFileSync, rmSync } from "node:fs";
import { setTimeout as pause } from "node:timers/promises";
import type { ProcessGroup } from "../programs/process-group.ts";
import type { RunningPrograms } from "../programs/running-programs.ts";
import { readReport } from "./script-wrappers.ts";
import type { ScriptedApp, ScriptPlaces } from "./scripted-apps.ts";

/** Shorter than the step itself may take: what ends here tells how far it came. */
const longestRunMinutes = 28;
const longestRunMs = longestRunMinutes * 60_000;
const longestOutput = 20_000;
/** A large program takes long to start. */
const startPatienceMs = 2 * 60_000;
const quitPatienceMs = 20_000;
const lookEveryMs = 250;

interface Run {
  app: ScriptedApp;
  program: string;
  scriptPath: string;
  places: ScriptPlaces;
  cwd: string;
  programs: RunningPrograms;
  signal: AbortSignal;
}

/** Runs a script that stands in a file, and tells whether it has done its work. */
export async function runInProgram({ app, program, scriptPath, places, cwd, programs, signal }: Run): Promise<{ ok: boolean; stdout: string; stderr: string }> {
  const output = { stdout: "", stderr: "" };
  const group = programs.start(program, app.argsFor(scriptPath, places), {
    cwd, env: { STUDIO_INPUT: places.input, STUDIO_OUTPUT: places.output },
    // AutoCAD writes each letter as two bytes.
    onOutput: (source, text) => (output[source] = (output[source] + text.replaceAll("\0", "")).slice(-longestOutput)),
  });
  const end = () => void group.end();
  signal.addEventListener("abort", end);
  const patience = setTimeout(() => {
    output.stderr += `\nThe script was ended after ${longestRunMinutes} minutes.`;
    end();
  }, longestRunMs);
  try {
    if (app.silence) return await followReport(group, { report: places.report, silence: app.silence, output, signal });
    const exitCode = await group.ended;
    return { ok: exitCode === 0 && (app.hasWorked?.(output.stdout) ?? true), ...output };
  } finally {
    clearTimeout(patience);
    signal.removeEventListener("abort", end);
    rmSync(places.report, { force: true });
  }
}

/** The program may go on when the script has ended; or it was open already, and the one started here has only passed the script on. */
async function followReport(group: ProcessGroup, { report, silence, output, signal }: { report: string; silence: string; output: { stdout: string; stderr: string }; signal: AbortSignal }): Promise<{ ok: boolean; stdout: string; stderr: string }> {
  const startedAt = performance.now();
  let hasCrashed = false;
  void group.ended.then((exitCode) => (hasCrashed = exitCode !== 0));
  for (;;) {
    const told = readReport(readIfThere(report));
    if (told?.hasEnded) {
      await Promise.race([group.ended, pause(quitPatienceMs)]);
      await group.end();
      return told.hasWorked ? { ok: true, stdout: told.output, stderr: output.stderr } : { ok: false, stdout: "", stderr: told.output };
    }
    const takenMs = performance.now() - startedAt;
    if (signal.aborted || takenMs > longestRunMs || (!told && takenMs > startPatienceMs) || hasCrashed) {
      await group.end();
      return { ok: false, ...output, stderr: told || signal.aborted ? output.stderr : [output.stderr, silence].filter(Boolean).join("\n") };
    }
    await pause(lookEveryMs);
  }
}

function readIfThere(path: string): string {
  try {
    return readFileSync(path, "utf8");
  } catch {
    return "";
  }
}
