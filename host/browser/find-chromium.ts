import { accessSync, constants } from "node:fs";
import { delimiter, join } from "node:path";

const commandNames = ["chromium", "chromium-browser", "google-chrome-stable", "google-chrome", "microsoft-edge"];

const installedPaths: Partial<Record<NodeJS.Platform, string[]>> = {
  darwin: [
    "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
    "/Applications/Chromium.app/Contents/MacOS/Chromium",
  ],
  win32: [
    join(process.env["PROGRAMFILES"] ?? "C:\\Program Files", "Google/Chrome/Application/chrome.exe"),
    join(process.env["LOCALAPPDATA"] ?? "", "Google/Chrome/Application/chrome.exe"),
  ],
};

/** The browser that shows the docked views: `DARAVOR_CHROMIUM`, else one on the path or in its usual place. */
export function findChromium(environment: NodeJS.ProcessEnv = process.env): string | null {
  const chosen = environment["DARAVOR_CHROMIUM"];
  if (chosen) return isExecutable(chosen) ? chosen : null;
  const folders = (environment["PATH"] ?? "").split(delimiter).filter(Boolean);
  const onPath = commandNames.flatMap((name) => folders.map((folder) => join(folder, name)));
  return [...onPath, ...(installedPaths[process.platform] ?? [])].find(isExecutable) ?? null;
}

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
