/*
 * Lists the desktop programs that can be driven by scripts, and turns a program's name in free
 * text into its id. The table is kept by category in short rows, and knownDesktopApps flattens it
 * once, at load, into full entries whose executablePath is null. desktopAppNamed searches these
 * entries, so a new row is found by name without further work. scriptLanguages is keyed by the
 * same ids, but its type doesn't demand an entry for each.
 */
import type { DesktopAppEntry } from "../operations/desktop-app-operations.ts";
import { wordsIn } from "../text/words-in.ts";

/**
 * A row without the fourth value becomes an entry with installed false.
 */
type Row = readonly [id: string, name: string, bridgeMode: string, installed?: boolean];

/**
 * The type demands a list for each category, but knownDesktopApps goes through its own array of
 * categories: a new one must be added there too.
 */
const rows: Readonly<Record<DesktopAppEntry["category"], readonly Row[]>> = {
  adobe: [
    ["photoshop", "Adobe Photoshop (.jsx / COM)", "ExtendScript .jsx + Photoshop.Application COM"],
    ["illustrator", "Adobe Illustrator (.jsx / COM)", "ExtendScript .jsx + Illustrator.Application COM"],
    ["aftereffects", "Adobe After Effects (.jsx)", "AfterFX.exe -r <script.jsx>"],
    ["premiere", "Adobe Premiere Pro (.jsx / CEP)", "Premiere ExtendScript / XML Timeline Bridge"],
  ],
  cad_3d: [
    ["autocad", "AutoCAD / Civil 3D (.lsp / .scr / accoreconsole)", "accoreconsole.exe / AutoLISP (.lsp) / AutoCAD.Application COM"],
    ["blender", "Blender 3D (bpy Headless Python)", "blender.exe --background --python <script.py>"],
    ["freecad", "FreeCAD Parametric CAD (Python CLI)", "freecadcmd.exe <script.py>"],
    ["solidworks", "SolidWorks 3D CAD (SldWorks.Application COM)", "Windows COM SldWorks.Application"],
    ["rhino", "Rhino 3D / Grasshopper (Rhino.Application COM)", "Windows COM Rhino.Application / Python"],
    ["sketchup", "SketchUp 3D (.rb Ruby Script)", "SketchUp.exe -RubyStartup <script.rb>"],
  ],
  office_media: [
    ["excel", "Microsoft Excel Desktop (.xlsx COM)", "PowerShell New-Object -ComObject Excel.Application", true],
    ["word", "Microsoft Word Desktop (.docx COM)", "PowerShell New-Object -ComObject Word.Application", true],
    ["obs", "OBS Studio (obs-websocket :4455)", "Local WebSocket (ws://127.0.0.1:4455) & CLI"],
  ],
};

/** In what a script for each is written. */
export const scriptLanguages: Readonly<Record<string, string>> = {
  photoshop: "ExtendScript", illustrator: "ExtendScript", aftereffects: "ExtendScript", autocad: "lines of a .scr file, also AutoLISP", blender: "Python", freecad: "Python",
  solidworks: "PowerShell with COM", rhino: "PowerShell with COM", sketchup: "Ruby", excel: "PowerShell with COM", word: "PowerShell with COM",
  obs: 'a list of its requests, as [{"requestType":"SetCurrentProgramScene","requestData":{"sceneName":"Live"}}]',
};

/** The programs that take scripts. Which of them are here, only the host can tell. */
export const knownDesktopApps: readonly DesktopAppEntry[] = (["adobe", "cad_3d", "office_media"] as const).flatMap((category) =>
  rows[category].map(([id, name, bridgeMode, installed = false]) => ({ id, name, category, installed, executablePath: null, bridgeMode })));

/** The id of the program that a text names, such as "Microsoft Excel" or "After Effects 2025"; the text itself where that is none of these. */
export function desktopAppNamed(text: string): string {
  const words = wordsIn(text);
  // Ids have no spaces, so each word is also joined to the next: "after", "effects", "2025" give
  // "aftereffects" among others. The last word has no next one and is joined to "".
  const named = words.flatMap((word, index) => [word, word + (words[index + 1] ?? "")]);
  // The table's order decides, not the text's: with both Word and Excel named, "excel" is
  // returned.
  return knownDesktopApps.find(({ id }) => named.includes(id))?.id ?? text.trim().toLowerCase();
}
