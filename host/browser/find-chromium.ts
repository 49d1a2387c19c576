import { join } from "node:path";
import { findProgram } from "../programs/find-program.ts";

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
export function findChromium(): string | null {
  const chosen = process.env["DARAVOR_CHROMIUM"];
  if (chosen) return findProgram([], [chosen]);
  return findProgram(commandNames, installedPaths[process.platform] ?? []);
}

/** The browser that the owner himself works in: Google Chrome where it is installed. */
export function findRealChrome(): string | null {
  const isChosen = Boolean(process.env["DARAVOR_CHROMIUM"]);
  const chrome = isChosen ? null : findProgram(["google-chrome-stable", "google-chrome"], installedPaths[process.platform] ?? []);
  return chrome ?? findChromium();
}
