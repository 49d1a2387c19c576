// The same host as `npm start`, rebuilt and restarted when its code changes; Vite reloads the page.
import { spawn } from "node:child_process";
import { ensurePackages, root } from "./prepare.mjs";

ensurePackages();
const { build } = await import("vite");

let host;
let isFirst = true;

async function restartHost() {
  if (host) {
    const ended = new Promise((resolve) => host.once("exit", resolve));
    if (host.exitCode === null) host.kill("SIGTERM");
    if (host.exitCode === null) await ended;
  }
  const args = ["--enable-source-maps", "dist/host/main.js", ...(isFirst ? [] : ["--no-open"])];
  host = spawn(process.execPath, args, { cwd: root, stdio: "inherit", env: { ...process.env, DARAVOR_DEV: "1" } });
  isFirst = false;
}

const watcher = await build({ configFile: "vite.host.config.ts", logLevel: "warn", build: { watch: {} } });
watcher.on("event", (event) => {
  if (event.code === "ERROR") console.error(event.error.message);
  if (event.code === "END") void restartHost();
});

for (const signal of ["SIGINT", "SIGTERM"]) {
  process.on(signal, async () => {
    await watcher.close();
    if (host?.exitCode === null) host.once("exit", () => process.exit());
    else process.exit();
    host?.kill("SIGTERM");
  });
}
