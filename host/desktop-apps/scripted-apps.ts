import { execFile } from "node:child_process";
import { join } from "node:path";
import { findProgram } from "../programs/find-program.ts";

const programFiles = process.env["ProgramFiles"] ?? "C:\\Program Files";

/** A program that runs a script to its end by itself. */
interface ScriptedApp {
  extension: string;
  /** Null where it isn't installed. */
  find(): string | null | Promise<string | null>;
  /** What has to stand around the script, so that a failed one doesn't count as done. */
  wrap(script: string): string;
  argsFor(path: string): string[];
}

/** FreeCAD prints what went wrong, and ends as if all were well. */
const pythonThatFails = (script: string) => [
  "import os, sys, traceback", "_code = 0", "try:", `    exec(compile(${JSON.stringify(script)}, "script.py", "exec"), {"__name__": "__main__"})`,
  "except SystemExit as _end:", "    _code = _end.code if isinstance(_end.code, int) else int(_end.code is not None)",
  "except BaseException:", "    traceback.print_exc()", "    _code = 1", "sys.stdout.flush()", "sys.stderr.flush()", "os._exit(_code)", "",
].join("\n");

export const scriptedApps: Readonly<Record<string, ScriptedApp>> = {
  blender: {
    extension: "py",
    find: () => findProgram(["blender"], ["/Applications/Blender.app/Contents/MacOS/Blender", join(programFiles, "Blender Foundation", "Blender", "blender.exe")]),
    wrap: (script) => script,
    argsFor: (path) => ["--background", "--python-exit-code", "1", "--python", path],
  },
  freecad: {
    extension: "py",
    find: () => findProgram(["freecadcmd", "FreeCADCmd"], ["/Applications/FreeCAD.app/Contents/MacOS/FreeCADCmd", join(programFiles, "FreeCAD", "bin", "freecadcmd.exe")]),
    wrap: pythonThatFails,
    argsFor: (path) => [path],
  },
  // Office programs take their orders from PowerShell.
  excel: officeProgram("Excel.Application"),
  word: officeProgram("Word.Application"),
};

function officeProgram(className: string): ScriptedApp {
  return {
    extension: "ps1",
    find: async () => (process.platform === "win32" && (await isRegistered(className)) ? findProgram(["powershell"], []) : null),
    // Its sign at the beginning keeps letters beyond English as they are, and the encoding does so for what comes back.
    wrap: (script) => `\uFEFFtry { [Console]::OutputEncoding = [Text.Encoding]::UTF8 } catch {}\n$ErrorActionPreference = "Stop"\n${script}`,
    argsFor: (path) => ["-NoProfile", "-NonInteractive", "-ExecutionPolicy", "Bypass", "-File", path],
  };
}

function isRegistered(className: string): Promise<boolean> {
  return new Promise((resolve) => {
    // Also where the path has been changed: else a program that is there would count as missing.
    const register = join(process.env["SystemRoot"] ?? "C:\\Windows", "System32", "reg.exe");
    execFile(register, ["query", `HKCR\\${className}\\CLSID`], { windowsHide: true, timeout: 10_000 }, (error) => resolve(error === null));
  });
}
