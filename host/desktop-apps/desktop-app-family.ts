import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { DesktopAppEntry, DesktopAppOperations } from "#common/operations/desktop-app-operations.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import { findProgram } from "../programs/find-program.ts";
import type { RunningPrograms } from "../programs/running-programs.ts";

const longestRunMs = 10 * 60_000;
const longestOutput = 20_000;
const programFiles = process.env["ProgramFiles"] ?? "C:\\Program Files";

interface ScriptedApp extends Pick<DesktopAppEntry, "id" | "name" | "category" | "bridgeMode"> {
  commands: readonly string[];
  usualPaths: readonly string[];
  extension: string;
  argsFor(script: string): string[];
}

/** Programs that run a script to its end by themselves, on every system. */
const scriptedApps: readonly ScriptedApp[] = [
  {
    id: "blender", name: "Blender 3D (bpy Headless Python)", category: "cad_3d", bridgeMode: "blender.exe --background --python <script.py>", extension: "py",
    commands: ["blender"], usualPaths: ["/Applications/Blender.app/Contents/MacOS/Blender", join(programFiles, "Blender Foundation", "Blender", "blender.exe")],
    // Without the exit code, a script that failed would count as done.
    argsFor: (script) => ["--background", "--python-exit-code", "1", "--python", script],
  },
  {
    id: "freecad", name: "FreeCAD Parametric CAD (Python CLI)", category: "cad_3d", bridgeMode: "freecadcmd.exe <script.py>", extension: "py",
    commands: ["freecadcmd", "FreeCADCmd"], usualPaths: ["/Applications/FreeCAD.app/Contents/MacOS/FreeCADCmd", join(programFiles, "FreeCAD", "bin", "freecadcmd.exe")],
    argsFor: (script) => [script],
  },
];

/** Office programs take their orders from PowerShell, which only Windows has for them. */
const office = process.platform === "win32" ? (["excel", "word"] as const) : [];

export function desktopAppFamily(folder: string, programs: RunningPrograms): OperationFamily {
  const programOf = ({ commands, usualPaths }: ScriptedApp) => findProgram(commands, usualPaths);

  const operations: DesktopAppOperations = {
    async desktopBridgeScanApps() {
      const scripted = scriptedApps.map((app): DesktopAppEntry => {
        const executablePath = programOf(app);
        return { id: app.id, name: app.name, category: app.category, bridgeMode: app.bridgeMode, installed: executablePath !== null, executablePath };
      });
      const offices = office.map((id): DesktopAppEntry => ({
        id, name: id === "excel" ? "Microsoft Excel Desktop (.xlsx COM)" : "Microsoft Word Desktop (.docx COM)", category: "office_media", installed: true, executablePath: null,
        bridgeMode: `PowerShell New-Object -ComObject ${id === "excel" ? "Excel" : "Word"}.Application`,
      }));
      return { ok: true, apps: [...scripted, ...offices] };
    },

    async desktopBridgeRunScript({ app: id, scriptContent = "", inputFilePath, outputPath, cwd }) {
      const app = scriptedApps.find((one) => one.id === id);
      const isOffice = office.some((name) => name === id);
      const program = app ? programOf(app) : isOffice ? findProgram(["powershell"], []) : null;
      const failed = (stderr: string) => ({ ok: false, durationMs: 0, stdout: "", stderr });
      if (!program) return failed(app || isOffice ? `${id} isn't installed on this computer.` : `The studio can't run scripts in "${id}" on this computer.`);
      if (!scriptContent.trim()) return failed("There is no script to run.");
      mkdirSync(folder, { recursive: true, mode: 0o700 });
      const scriptPath = join(folder, `${id}-${Date.now()}.${app?.extension ?? "ps1"}`);
      writeFileSync(scriptPath, scriptContent, { mode: 0o600 });
      const startedAt = performance.now();
      const output = { stdout: "", stderr: "" };
      const args = app ? app.argsFor(scriptPath) : ["-NoProfile", "-ExecutionPolicy", "Bypass", "-File", scriptPath];
      const group = programs.start(program, args, {
        cwd: cwd || folder, env: { STUDIO_INPUT: inputFilePath ?? "", STUDIO_OUTPUT: outputPath ?? "" },
        onOutput: (source, text) => (output[source] = (output[source] + text).slice(-longestOutput)),
      });
      const patience = setTimeout(() => void group.end(), longestRunMs);
      const exitCode = await group.ended;
      clearTimeout(patience);
      return { ok: exitCode === 0, durationMs: Math.round(performance.now() - startedAt), scriptPath, ...(outputPath && { outputPath }), ...output };
    },
  };
  return () => operations;
}
