/*
 * Runs the engine's installer against a small local web server and real tar archives, so that
 * listing, download, check, unpacking and the trial run all take place without the internet. Each
 * test gets a fresh temporary folder and server. A test first calls release() to pack a shell
 * script as the engine and put it on the server's list, and then installs through makeEngine().
 * The last test skips all this and checks only how buildsFor picks package names for a system.
 */
import { execFileSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, it } from "vitest";
import { serve, type RunningServer } from "../../tests/world/serve.ts";
import { LlamaCppEngine } from "./llama-cpp-engine.ts";
import { buildsFor } from "./llama-cpp-releases.ts";

let folder: string;
let server: RunningServer;
/**
 * The server looks at the list and the packages when a request arrives, so release() can add to
 * them after the server has started.
 */
let assets: object[];
let packages: Map<string, Buffer>;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), "llama-cpp-"));
  assets = [];
  packages = new Map();
  // A path that matches no package gets the release list. Its newest release, b9100, has no
  // assets, so each install here also shows that the search moves on to b9000.
  server = await serve(async (request, response) => {
    const found = packages.get(request.url ?? "");
    if (found) response.end(found);
    else response.end(JSON.stringify([{ tag_name: "b9100", assets: [] }, { tag_name: "b9000", assets }]));
  });
});

afterEach(async () => {
  await server.close();
  rmSync(folder, { recursive: true });
});

/**
 * Answers the three questions that describe() asks; the last branch serves "--list-devices". The
 * device line is indented and ends with memory figures in brackets, which must be cut off to leave
 * the bare name that the test expects.
 */
const program = `#!/bin/sh
case "$1" in
  --version) echo "version: 9000 (abc1234)" ;;
  --help) echo "--cpu-moe  keep all experts in system memory" ;;
  *) printf "Available devices:\\n  Vulkan0: NVIDIA RTX A4000 (16376 MiB, 15000 MiB free)\\n" ;;
esac`;

/** Puts a package on the release list, with the program in a folder of its own. */
function release(name: string, script: string, { digest = "", tarOptions = [] as string[] } = {}): void {
  const build = join(folder, "build", "llama-b9000");
  mkdirSync(build, { recursive: true });
  writeFileSync(join(build, "llama-server"), script, { mode: 0o755 });
  // An empty file is enough, because hasVulkan is read from the names of the files beside the
  // program. Every package gets one, so even the plain build reports Vulkan.
  writeFileSync(join(build, "libggml-vulkan.so"), "");
  const archive = join(folder, name);
  // Extra options come before the folder's name, so a test can add further files to the archive.
  // With "pipe", what tar prints stays out of the test output.
  execFileSync("tar", ["-czf", archive, ...tarOptions, "llama-b9000"], { cwd: join(folder, "build"), stdio: "pipe" });
  const content = readFileSync(archive);
  packages.set(`/${name}`, content);
  // An empty digest is replaced by the right one. A test for a package without a usable digest
  // must therefore pass some other text, such as "none".
  assets.push({
    name, size: content.length, browser_download_url: `http://127.0.0.1:${server.port}/${name}`,
    digest: digest || `sha256:${createHash("sha256").update(content).digest("hex")}`,
  });
}

function makeEngine(): LlamaCppEngine {
  return new LlamaCppEngine({
    folder: join(folder, "engine"),
    releases: `http://127.0.0.1:${server.port}/releases`,
    system: { platform: "linux", arch: "x64", hasNvidiaGpu: false },
    // Without this, a llama-server that is installed on the developer's own machine would be
    // found, and nothing would be downloaded.
    findInstalled: () => null,
  });
}

it("installs the fastest build that runs here, and finds it again without a download", async () => {
  // On Linux the Vulkan build is tried first. This one exits with 127, so describe() returns null
  // and the installer goes on to the plain build. The second call overwrites the script on disk,
  // but the first archive is already packed and in memory.
  release("llama-b9000-bin-ubuntu-vulkan-x64.tar.gz", "#!/bin/sh\nexit 127");
  release("llama-b9000-bin-ubuntu-x64.tar.gz", program);
  const progress: string[] = [];
  const engine = makeEngine();
  const installing = engine.install({ forceGithubDownload: false }, ({ detail }) => progress.push(detail));
  // The very same promise comes back, although this call asks for a forced download: the running
  // install wins.
  expect(engine.install({ forceGithubDownload: true })).toBe(installing);
  const installed = await installing;
  expect(installed).toEqual({
    ok: true, installed: true, version: "9000", devices: ["NVIDIA RTX A4000"], hasCuda: false, hasVulkan: true, hasCpuMoeFlag: true,
    binaryPath: join(folder, "engine/current/llama-b9000/llama-server"), installDir: join(folder, "engine/current/llama-b9000"),
    installSource: "github_release",
  });
  expect(progress.at(-1)).toBe("Trying llama.cpp b9000 on this computer...");

  // With the server gone, a new engine object can only succeed by finding the program on disk. The
  // forced install does need the server, and so it fails.
  await server.close();
  expect(await makeEngine().install({ forceGithubDownload: false })).toEqual(installed);
  expect(await makeEngine().install({ forceGithubDownload: true })).toMatchObject({
    ok: false, error: expect.stringContaining("can't be reached"),
  });
  // The failed download has left the earlier program in place, since "current" is only cleared
  // after a new build has run.
  expect(existsSync(String(installed.binaryPath))).toBe(true);
  // The test closed its server itself, so afterEach needs another one to close.
  server = await serve(async () => {});
});

describe("what it never runs", () => {
  it.each([
    ["a package that isn't the listed one", { digest: `sha256:${"0".repeat(64)}` }, "isn't the file that its release lists"],
    ["a package without a digest", { digest: "none" }, "lists no digest"],
    ["an archive that writes elsewhere", { tarOptions: ["-P", "../outside"] }, "outside of its folder"],
  ])("%s", async (_what, options, error) => {
    mkdirSync(join(folder, "build"));
    // tar runs in "build", so "../outside" means this file. With -P tar keeps the leading "../" in
    // the stored name instead of stripping it.
    writeFileSync(join(folder, "outside"), "");
    release("llama-b9000-bin-ubuntu-x64.tar.gz", program, options);
    expect(await makeEngine().install({ forceGithubDownload: true })).toMatchObject({
      ok: false, installed: false, error: expect.stringContaining(error),
    });
    // The "engine" folder was made for the download, but "incoming" is gone again and "current"
    // never came to be.
    expect(readdirSync(join(folder, "engine"))).toEqual([]);
  });
});

it("knows the builds of each system", () => {
  const names = [
    "llama-b9000-bin-macos-arm64.tar.gz", "llama-b9000-bin-win-cpu-x64.zip", "llama-b9000-bin-win-vulkan-x64.zip",
    "llama-b9000-bin-win-cuda-13.1-x64.zip", "llama-b9000-bin-win-cuda-12.4-x64.zip",
    "cudart-llama-bin-win-cuda-12.4-x64.zip", "cudart-llama-bin-win-cuda-13.1-x64.zip", "llama-b9000-bin-ubuntu-x64.tar.gz",
  ];
  const releases = [{
    tag_name: "b9000",
    assets: names.map((name) => ({ name, size: 1, digest: "", browser_download_url: "https://example.com" })),
  }];
  const packagesFor = (platform: NodeJS.Platform, arch: string, hasNvidiaGpu = false) =>
    buildsFor({ platform, arch, hasNvidiaGpu }, releases).map((build) => build.packages.map(({ name }) => name));
  expect(packagesFor("darwin", "arm64")).toEqual([["llama-b9000-bin-macos-arm64.tar.gz"]]);
  // CUDA 12.4 comes before 13.1 although the list has them the other way round, and it brings the
  // runtime package with the same ending. Vulkan and the processor build follow as fallbacks.
  expect(packagesFor("win32", "x64", true)).toEqual([
    ["llama-b9000-bin-win-cuda-12.4-x64.zip", "cudart-llama-bin-win-cuda-12.4-x64.zip"],
    ["llama-b9000-bin-win-vulkan-x64.zip"], ["llama-b9000-bin-win-cpu-x64.zip"],
  ]);
  // The list has Linux packages, but none for this architecture, and that gives an empty list
  // rather than an error.
  expect(packagesFor("linux", "riscv64")).toEqual([]);
});
