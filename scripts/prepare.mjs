// Runs before anything is installed, so it uses nothing but Node itself.
import { spawnSync } from "node:child_process";
import { existsSync, readFileSync, readdirSync, statSync } from "node:fs";
import { delimiter, join, resolve } from "node:path";

const [major = 0, minor = 0] = process.versions.node.split(".").map(Number);
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`This needs Node.js 20.19 or newer; this is ${process.versions.node}.`);
  process.exit(1);
}

export const root = resolve(import.meta.dirname, "..");
process.chdir(root);

/** Runs a command to its end and ends with its exit code when it fails. */
export function run(command, args, options = {}) {
  const { status, error } = spawnSync(command, args, { stdio: "inherit", ...options });
  if (error) console.error(`${command}: ${error.message}`);
  if (status !== 0) process.exit(status ?? 1);
}

/** Runs the command of an installed package, such as "vite". */
export function runTool(packageName, args, options) {
  const folder = join(root, "node_modules", packageName);
  const { bin } = JSON.parse(readFileSync(join(folder, "package.json"), "utf8"));
  run(process.execPath, [join(folder, Object.values(bin)[0]), ...args], options);
}

/** Installs the packages when those in node_modules aren't the ones that package-lock.json names. */
export function ensurePackages() {
  if (hasLockedPackages()) return;
  console.log("Installing packages…");
  const npm = process.env.npm_execpath;
  const args = ["ci", "--include=dev", "--no-audit", "--no-fund", "--loglevel=error"];
  if (npm?.endsWith(".js")) run(process.execPath, [npm, ...args]);
  else run("npm", args, { shell: process.platform === "win32" });
}

function hasLockedPackages() {
  const installedList = join("node_modules", ".package-lock.json");
  if (!existsSync(installedList)) return false;
  const { packages: locked } = JSON.parse(readFileSync("package-lock.json", "utf8"));
  const { packages: installed } = JSON.parse(readFileSync(installedList, "utf8"));
  return Object.entries(locked).every(
    ([path, { version, optional }]) => path === "" || optional || installed[path]?.version === version,
  );
}

/** The tests drive a real browser. On Debian it can be installed without asking; elsewhere they say what is missing. */
export function ensureChromium() {
  const canInstall = process.platform === "linux" && process.getuid?.() === 0 && isOnPath("apt-get");
  if (!canInstall || process.env.DARAVOR_CHROMIUM || isOnPath("chromium") || isOnPath("google-chrome")) return;
  console.log("Installing Chromium…");
  const options = { env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" } };
  run("apt-get", ["update", "-qq"], options);
  run("apt-get", ["install", "-y", "-qq", "--no-install-recommends", "chromium"], options);
}

function isOnPath(command) {
  return (process.env.PATH ?? "").split(delimiter).some((folder) => existsSync(join(folder, command)));
}

const sources = ["src", "host", "public", "index.html", "package-lock.json", "vite.config.ts", "vite.host.config.ts"];

/** Builds page and host when a source is newer than the last build. */
export function ensureBuilt() {
  const built = ["dist/page/index.html", "dist/host/main.js"].map(changedAt);
  if (Math.min(...built) > Math.max(...sources.map(changedAt))) return;
  console.log("Building…");
  build();
}

export function build() {
  runTool("vite", ["build", "--logLevel", "warn"]);
  runTool("vite", ["build", "--logLevel", "warn", "--config", "vite.host.config.ts"]);
}

function changedAt(path) {
  const stats = statSync(path, { throwIfNoEntry: false });
  if (!stats) return 0;
  if (!stats.isDirectory()) return stats.mtimeMs;
  return Math.max(stats.mtimeMs, ...readdirSync(path).map((name) => changedAt(join(path, name))));
}
