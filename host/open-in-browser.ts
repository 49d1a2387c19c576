import { spawn } from "node:child_process";
import { hasScreen } from "./has-screen.ts";

const commands: Partial<Record<NodeJS.Platform, [string, ...string[]]>> = {
  darwin: ["open"],
  win32: ["rundll32", "url.dll,FileProtocolHandler"],
};

/** Shows an address in the owner's own browser, where there is one. */
export function openInBrowser(address: string): void {
  // Without a screen xdg-open starts a text browser, which would use up the key.
  if (!hasScreen()) return;
  const [command, ...args] = commands[process.platform] ?? ["xdg-open"];
  spawn(command, [...args, address], { stdio: "ignore", detached: true }).on("error", () => {}).unref();
}
