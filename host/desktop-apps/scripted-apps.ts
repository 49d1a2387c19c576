import { execFile } from "node:child_process";
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { findProgram } from "../programs/find-program.ts";
import { extendScriptIn, extendScriptThatReports, pythonThatFails, rubyThatReports } from "./script-wrappers.ts";

const programFiles = process.env["ProgramFiles"] ?? "C:\\Program Files";

/** What stands around a script. */
export interface ScriptPlaces {
  /** "" where there is none. */
  input: string;
  output: string;
  /** Where a program with a window tells that the script has ended, and how: its own end tells nothing. */
  report: string;
}

/** A program that runs a script by itself. */
export interface ScriptedApp {
  extension: string;
  /** Null where it isn't installed. */
  find(): string | null | Promise<string | null>;
  /** What has to stand around the script, so that a failed one doesn't count as done. */
  wrap(script: string, places: ScriptPlaces): string;
  argsFor(path: string, places: ScriptPlaces): string[];
  /** What goes wrong where the program doesn't begin with the script; only for one that reports. */
  silence?: string;
  /** For a program that ends well whatever happens: whether its output tells of the script's end. */
  hasWorked?(output: string): boolean;
}

const endOfDrawing = "STUDIO-SCRIPT-ENDED";

export const scriptedApps: Readonly<Record<string, ScriptedApp>> = {
  photoshop: adobeProgram("Photoshop.Application"),
  illustrator: adobeProgram("Illustrator.Application"),
  aftereffects: {
    extension: "jsx",
    find: () => findProgram(["AfterFX"], inVersions(["Adobe"], /^Adobe After Effects/, ["Support Files", "AfterFX.exe"])),
    wrap: extendScriptThatReports,
    argsFor: (path) => ["-r", path],
    silence: "After Effects didn't begin with the script. It may wait for an answer in its window, or forbid it: Edit, Preferences, Scripting & Expressions, “Allow Scripts to Write Files”.",
  },
  autocad: {
    extension: "scr",
    find: () => findProgram(["accoreconsole"], inVersions(["Autodesk"], /^AutoCAD \d/, ["accoreconsole.exe"])),
    wrap: (script, { input, output }) => [
      `(setq STUDIO_INPUT ${lispText(input)} STUDIO_OUTPUT ${lispText(output)})`, script.trim(), `(princ "\\n${endOfDrawing}\\n")`, "",
    ].join("\n"),
    argsFor: (path, { input }) => [...(/\.(?:dwg|dxf|dwt)$/i.test(input) ? ["/i", input] : []), "/s", path],
    // It repeats each line of the script: only what it prints itself stands alone.
    hasWorked: (output) => new RegExp(`^${endOfDrawing}\\s*$`, "m").test(output) && !/^; error:|^Unknown command/im.test(output),
  },
  blender: {
    extension: "py",
    find: () => findProgram(["blender"], ["/Applications/Blender.app/Contents/MacOS/Blender", ...inVersions(["Blender Foundation"], /^Blender/, ["blender.exe"])]),
    wrap: (script) => script,
    argsFor: (path) => ["--background", "--python-exit-code", "1", "--python", path],
  },
  freecad: {
    extension: "py",
    find: () => findProgram(["freecadcmd", "FreeCADCmd"], ["/Applications/FreeCAD.app/Contents/MacOS/FreeCADCmd", ...inVersions([], /^FreeCAD/, ["bin", "freecadcmd.exe"])]),
    wrap: pythonThatFails,
    argsFor: (path) => [path],
  },
  solidworks: comProgram("SldWorks.Application"),
  rhino: comProgram("Rhino.Application"),
  sketchup: {
    extension: "rb",
    find: () => findProgram(["SketchUp"], [
      ...inVersions(["SketchUp"], /^SketchUp/, ["SketchUp", "SketchUp.exe"]), ...inVersions(["SketchUp"], /^SketchUp/, ["SketchUp.exe"]),
      ...foldersIn("/Applications", /^SketchUp/).map((folder) => join(folder, "SketchUp.app/Contents/MacOS/SketchUp")),
    ]),
    wrap: rubyThatReports,
    argsFor: (path) => ["-RubyStartup", path],
    silence: "SketchUp didn't begin with the script. It may wait for an answer in its window.",
  },
  excel: comProgram("Excel.Application"),
  word: comProgram("Word.Application"),
};

/** Takes its orders from PowerShell. */
function comProgram(className: string): ScriptedApp {
  return {
    extension: "ps1",
    find: async () => (process.platform === "win32" && (await isRegistered(className)) ? findProgram(["powershell"], []) : null),
    // Its sign at the beginning keeps letters beyond English as they are, and the encoding does so for what comes back.
    wrap: (script) => `\uFEFFtry { [Console]::OutputEncoding = [Text.Encoding]::UTF8 } catch {}\n$ErrorActionPreference = "Stop"\n${script}`,
    argsFor: (path) => ["-NoProfile", "-NonInteractive", "-ExecutionPolicy", "Bypass", "-File", path],
  };
}

/** The same, with a script in the program's own language. */
function adobeProgram(className: string): ScriptedApp {
  const program = comProgram(className);
  return {
    ...program,
    wrap(script, places) {
      const code = Buffer.from(extendScriptIn(script, places)).toString("base64");
      return program.wrap([
        `$code = [Text.Encoding]::UTF8.GetString([Convert]::FromBase64String("${code}"))`, `$program = New-Object -ComObject ${className}`, "$program.DoJavaScript($code)",
      ].join("\n"), places);
    },
  };
}

/** Where Windows has a program whose folder names its version, the newest first. */
function inVersions(maker: readonly string[], folder: RegExp, file: readonly string[]): string[] {
  return process.platform === "win32" ? foldersIn(join(programFiles, ...maker), folder).map((version) => join(version, ...file)) : [];
}

function foldersIn(parent: string, name: RegExp): string[] {
  try {
    return readdirSync(parent).filter((folder) => name.test(folder)).toSorted((one, other) => other.localeCompare(one, "en", { numeric: true })).map((folder) => join(parent, folder));
  } catch {
    return [];
  }
}

function lispText(text: string): string {
  return `"${text.replaceAll("\\", "/").replaceAll('"', "")}"`;
}

function isRegistered(className: string): Promise<boolean> {
  return new Promise((resolve) => {
    // Also where the path has been changed: else a program that is there would count as missing.
    const register = join(process.env["SystemRoot"] ?? "C:\\Windows", "System32", "reg.exe");
    execFile(register, ["query", `HKCR\\${className}\\CLSID`], { windowsHide: true, timeout: 10_000 }, (error) => resolve(error === null));
  });
}
