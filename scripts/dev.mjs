// The same host as `npm start`, rebuilt and restarted when its code changes; Vite reloads the page.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { ensurePackages, root } from "./prepare.mjs";

await ensurePackages();
const { build } = await import("vite");

let host;
let lastRestart = Promise.resolve();

async function restartHost() {
  const args = ["--enable-source-maps", "dist/host/main.js", ...(host ? ["--no-open"] : [])];
  await endHost();
  // Building has set NODE_ENV to "production", with which Vite would leave out hot updates.
  const env = { ...process.env, DARAVOR_DEV: "1", NODE_ENV: "development" };
  host = spawn(process.execPath, args, { cwd: root, stdio: "inherit", env });
}

async function endHost() {
  const isRunning = host && host.exitCode === null && host.signalCode === null;
  if (!isRunning) return;
  const ended = once(host, "exit");
  host.kill("SIGTERM");
  await ended;
}

const watcher = await build({ configFile: "vite.host.config.ts", logLevel: "warn", build: { watch: {} } });
watcher.on("event", (event) => {
  // One after the other: two hosts at once would fight over the port.
  if (event.code === "BUNDLE_END") lastRestart = lastRestart.then(restartHost);
});

for (const signal of ["SIGINT", "SIGTERM"]) {
  process.on(signal, async () => {
    await watcher.close();
    await lastRestart;
    await endHost();
    process.exit();
  });
}
