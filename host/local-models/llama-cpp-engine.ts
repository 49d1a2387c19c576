/*
 * Finds a llama-server that runs on this machine, or downloads one, and describes it in a single
 * result. Unless a download is forced, install() first tries the program in its own "current"
 * folder and then one installed elsewhere. A download goes through the fitting builds in order:
 * each is fetched and unpacked into "incoming", asked to describe itself, and moved to "current"
 * only if it answers. Errors on the way become a result with ok set to false. One shared promise
 * keeps two installs from working in the same folders at once.
 */
import { execFile } from "node:child_process";
import { mkdir, readdir, rename, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import { promisify } from "node:util";
import type { EngineSetupProgress, LlamaCppInstallResult } from "#common/operations/local-model-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { findProgram } from "../find-program.ts";
import { downloadChecked } from "./checked-download.ts";
import { buildsFor, readReleases, type EngineBuild, type EngineSystem } from "./llama-cpp-releases.ts";
import { readGpu } from "./system-heartbeat.ts";
import { unpackArchive } from "./unpack-archive.ts";

/**
 * Several releases are asked for because the newest may not have its packages yet; buildsFor then
 * takes an older one.
 */
const officialReleases = "https://api.github.com/repos/ggml-org/llama.cpp/releases?per_page=5";
const programName = process.platform === "win32" ? "llama-server.exe" : "llama-server";
const usualPaths = ["/opt/homebrew/bin/llama-server", "/usr/local/bin/llama-server"];

type Report = (progress: EngineSetupProgress) => void;

interface LlamaCppEngineOptions {
  /** Its own folder, which holds nothing else. */
  folder: string;
  releases?: string;
  system?: EngineSystem;
  /**
   * Replaces the search for a program outside of the engine's folder; null means that there is
   * none.
   */
  findInstalled?: () => string | null;
}

/** The llama.cpp programs on this machine: the owner's own, or those of an official release in the data folder. */
export class LlamaCppEngine {
  readonly #options: LlamaCppEngineOptions;
  /**
   * The install that is under way, or null between installs.
   */
  #installing: Promise<LlamaCppInstallResult> | null = null;

  constructor(options: LlamaCppEngineOptions) {
    this.#options = options;
  }

  /** Whoever asks while it runs gets the same answer. Never rejects. */
  install({ forceGithubDownload }: { forceGithubDownload: boolean }, report: Report = () => {}): Promise<LlamaCppInstallResult> {
    // A second caller's flag and report are ignored while an install runs. The catch comes before
    // the finally, so a failure is already a normal result when the field is cleared, and the next
    // call starts afresh.
    this.#installing ??= this.#install(forceGithubDownload, report)
      .catch((error) => this.#failure(reasonOf(error)))
      .finally(() => (this.#installing = null));
    return this.#installing;
  }

  get #current(): string {
    return join(this.#options.folder, "current");
  }

  async #install(isForced: boolean, report: Report): Promise<LlamaCppInstallResult> {
    const { findInstalled = () => findProgram(["llama-server"], usualPaths) } = this.#options;
    if (!isForced) {
      // The downloaded program comes before the owner's own. If neither exists, the list is empty
      // and the download follows.
      const known = [await programIn(this.#current), findInstalled()].filter((path) => path !== null);
      for (const path of known) {
        // The source is told by the path alone. A program that doesn't run gives null, and the
        // next one gets its turn.
        const found = await describe(path, path.startsWith(this.#current) ? "github_release" : "already_installed");
        if (found) return found;
      }
    }
    return this.#download(report);
  }

  async #download(report: Report): Promise<LlamaCppInstallResult> {
    // The system is only examined when the options don't name one.
    const { folder, releases = officialReleases, system = await thisSystem() } = this.#options;
    report({ percent: 8, detail: "Reading the list of llama.cpp releases..." });
    const builds = buildsFor(system, await readReleases(releases));
    if (builds.length === 0) throw new Error("llama.cpp has no ready-made program for this system.");

    // It lies beside "current", so the rename below stays within one file system and needs no
    // copying.
    const incoming = join(folder, "incoming");
    try {
      for (const build of builds) {
        // Clears what a build that didn't run, or an interrupted install, has left, so that
        // programIn can't find an old program.
        await rm(incoming, { recursive: true, force: true });
        await this.#fetch(build, incoming, report);
        report({ percent: 95, detail: `Trying llama.cpp ${build.version} on this computer...` });
        const program = await programIn(incoming);
        // The faster build may need a driver or library that this machine lacks.
        if (!program || !(await describe(program, ""))) continue;
        // The old program stays until the new one has answered. It must go before the rename,
        // which fails on a target folder that isn't empty.
        await rm(this.#current, { recursive: true, force: true });
        await rename(incoming, this.#current);
        // Asks again at the final place, because the result must hold paths that last:
        // "incoming/llama-b9000/llama-server" becomes "current/llama-b9000/llama-server".
        const installed = await describe(program.replace(incoming, this.#current), "github_release");
        if (installed) return installed;
      }
      throw new Error("llama.cpp was downloaded and checked, but doesn't run on this system.");
    } finally {
      // After a successful rename there is nothing left here, which "force" accepts.
      await rm(incoming, { recursive: true, force: true });
    }
  }

  async #fetch({ version, packages }: EngineBuild, folder: string, report: Report): Promise<void> {
    // The progress covers all packages of the build together. With packages of 300 and 100 MB, the
    // end of the first gives 10 + 80 * 300 / 400 = 70 percent.
    const total = packages.reduce((sum, { size }) => sum + size, 0);
    let received = 0;
    let lastPercent = 0;
    await mkdir(folder, { recursive: true });
    for (const released of packages) {
      const archive = join(folder, "package");
      await downloadChecked(released, archive, (count) => {
        received += count;
        const percent = 10 + Math.round((80 * received) / total);
        // Pieces arrive far more often than the whole percent changes, so repeats are dropped. The
        // first report always passes, as it is at least 10.
        if (percent === lastPercent) return;
        lastPercent = percent;
        report({ percent, detail: `Downloading llama.cpp ${version}: ${inMb(received)} of ${inMb(total)} MB` });
      });
      await unpackArchive(archive, folder);
      // The next package uses the same file name, and the archive must not move to "current" with
      // the program.
      await rm(archive);
    }
  }

  #failure(error: string): LlamaCppInstallResult {
    return {
      ok: false, installed: false, binaryPath: null, installDir: this.#options.folder, version: null, devices: [],
      hasCuda: false, hasVulkan: false, hasCpuMoeFlag: false, installSource: null, error,
    };
  }
}

/** What the program says of itself; null when it doesn't run. */
async function describe(binaryPath: string, installSource: string): Promise<LlamaCppInstallResult | null> {
  // Only the version decides whether the program runs. If one of the other answers fails, the
  // result just has no devices or no flag for the experts.
  const [version, help, devices] = await Promise.all([
    ask(binaryPath, "--version"), ask(binaryPath, "--help"), ask(binaryPath, "--list-devices"),
  ]);
  if (version === null) return null;
  const installDir = dirname(binaryPath);
  // Built-in support is read from the library files beside the program, so hasVulkan can be true
  // while the list of devices is empty.
  const libraries = (await readdir(installDir)).join("\n");
  return {
    ok: true,
    installed: true,
    binaryPath,
    installDir,
    version: /version: (\S+)/.exec(version)?.[1] ?? null,
    devices: [...(devices ?? "").matchAll(/^\s+\w+: (.+?)(?: \(\d+ MiB.*\))?\r?$/gm)].map(([, name = ""]) => name),
    hasCuda: /ggml-cuda/.test(libraries),
    hasVulkan: /ggml-vulkan/.test(libraries),
    hasCpuMoeFlag: help?.includes("--cpu-moe") ?? false,
    installSource,
  };
}

async function ask(program: string, question: string): Promise<string | null> {
  try {
    // Rejects when the program can't start, exits with an error or takes longer than 30 seconds.
    // All of these end as null.
    const { stdout, stderr } = await promisify(execFile)(program, [question], { timeout: 30_000, windowsHide: true });
    return `${stdout}\n${stderr}`;
  } catch {
    return null;
  }
}

async function programIn(folder: string): Promise<string | null> {
  // A folder that doesn't exist counts as empty, as "current" is before the first install.
  const files = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => []);
  const program = files.find((entry) => entry.isFile() && entry.name === programName);
  // In a recursive listing the entry's name lacks its subfolder, which parentPath supplies.
  return program ? join(program.parentPath, program.name) : null;
}

async function thisSystem(): Promise<EngineSystem> {
  return { platform: process.platform, arch: process.arch, hasNvidiaGpu: (await readGpu()) !== null };
}

function inMb(bytes: number): number {
  return Math.round(bytes / 1024 ** 2);
}
