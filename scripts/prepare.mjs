// Runs before anything is installed, so it uses nothing but Node itself.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { cpSync, existsSync, readFileSync, readdirSync, statSync } from "node:fs";
import { delimiter, join, resolve } from "node:path";

const [major = 0, minor = 0] = process.versions.node.split(".").map(Number);
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`This needs Node.js 20.19 or newer; this is ${process.versions.node}.`);
  process.exit(1);
}

export const root = resolve(import.meta.dirname, "..");
process.chdir(root);

/** Runs a command to its end and ends with its exit code when it fails. */
export async function run(command, args, options = {}) {
  const [status] = await once(spawn(command, args, { stdio: "inherit", ...options }), "exit").catch(({ message }) => {
    console.error(`${command}: ${message}`);
    return [1];
  });
  if (status !== 0) process.exit(status ?? 1);
}

/** What Node runs for the command of an installed package, such as "vite". */
export function tool(packageName, ...args) {
  const folder = join(root, "node_modules", packageName);
  const { bin } = JSON.parse(readFileSync(join(folder, "package.json"), "utf8"));
  return [join(folder, Object.values(bin)[0]), ...args];
}

/** Installs the packages when those in node_modules aren't the ones that package-lock.json names. */
export async function ensurePackages() {
  if (hasLockedPackages()) return;
  console.log("Installing packages…");
  const npm = process.env.npm_execpath;
  const args = ["ci", "--include=dev", "--no-audit", "--no-fund", "--loglevel=error"];
  if (npm?.endsWith(".js")) await run(process.execPath, [npm, ...args]);
  else await run("npm", args, { shell: process.platform === "win32" });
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
export async function ensureChromium() {
  const canInstall = process.platform === "linux" && process.getuid?.() === 0 && isOnPath("apt-get");
  if (!canInstall || process.env.DARAVOR_CHROMIUM || isOnPath("chromium") || isOnPath("google-chrome")) return;
  console.log("Installing Chromium…");
  const options = { env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" } };
  await run("apt-get", ["update", "-qq"], options);
  await run("apt-get", ["install", "-y", "-qq", "--no-install-recommends", "chromium", "chromium-headless-shell"], options);
}

function isOnPath(command) {
  return (process.env.PATH ?? "").split(delimiter).some((folder) => existsSync(join(folder, command)));
}

const sources = ["src", "host", "public", "index.html", "package-lock.json", "vite.config.ts", "vite.host.config.ts"];

/** Builds page and host when a source is newer than the last build. */
export async function ensureBuilt({ forTests = false } = {}) {
  // A release comes built, and without its sources.
  if (!existsSync("src")) return;
  const built = ["dist/page/index.html", "dist/host/main.js", ...(forTests ? ["dist/for-tests/host/main.js"] : [])].map(changedAt);
  if (Math.min(...built) > Math.max(...sources.map(changedAt), forTests ? changedAt("tests/vite.config.ts") : 0)) return;
  console.log("Building…");
  await build({ forTests });
}

/** `forTests`: also a studio that lets tests in, as tests/vite.config.ts says. */
export async function build({ forTests = false } = {}) {
  const vite = (...args) => run(process.execPath, tool("vite", "build", "--logLevel", "warn", ...args));
  await Promise.all([
    vite(),
    vite("--config", "vite.host.config.ts"),
    forTests && vite("--config", "tests/vite.config.ts"),
  ]);
  if (forTests) cpSync("dist/host", "dist/for-tests/host", { recursive: true });
}

function changedAt(path) {
  const stats = statSync(path, { throwIfNoEntry: false });
  if (!stats) return 0;
  if (!stats.isDirectory()) return stats.mtimeMs;
  return Math.max(stats.mtimeMs, ...readdirSync(path).map((name) => changedAt(join(path, name))));
}
