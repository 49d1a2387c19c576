/*
 * Plays a release page for an engine on a local port, with an archive that really unpacks and a
 * program in it that really runs. Everything lives in one temporary folder: the program is written
 * and packed first, then its digest is taken, then the server starts, and last the model files are
 * laid out. The request handler reads the fault from the same object that the caller holds, so a
 * test can change it between two downloads. Closing stops the server and deletes the folder.
 */
import { execFileSync } from "node:child_process";
import { createHash } from "node:crypto";
import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { serve } from "../serve.ts";

const machines = ["ubuntu-x64", "ubuntu-arm64", "macos-x64", "macos-arm64"];

/**
 * Answers three questions by itself and passes all else to `engine-program.cjs`. `exec` replaces
 * the shell, so a signal sent to the started process reaches Node directly. The version goes to
 * stderr, the other two answers to stdout.
 */
const programText = `#!/bin/sh
case "$1" in
  --version) echo "version: 9001 (abc1234)" >&2 ;;
  --help) echo "--cpu-moe   keep all experts in system memory" ;;
  --list-devices) printf "Available devices:\\n  Vulkan0: Test Graphics 8 (8188 MiB, 8000 MiB free)\\n" ;;
  *) exec "${process.execPath}" "${join(import.meta.dirname, "engine-program.cjs")}" "$@" ;;
esac
`;

export interface EngineReleases {
  /** The address of the list. */
  address: string;
  /** What is wrong with the next downloads. */
  fault: "none" | "other file" | "no digest" | "cut off";
  /**
   * Counts each request that isn't for the list, also those that a fault spoils.
   */
  downloads: number;
  /** As the owner would have it who installed the engine by himself. */
  program: string;
  /** Ollama's folder, with the files of these models. */
  modelFolder: string;
  close(): Promise<void>;
}

/** A release server with one small engine, and model files that it can load: each holds the word given for it. */
export async function startEngineReleases(models: Record<string, string>): Promise<EngineReleases> {
  const folder = mkdtempSync(join(tmpdir(), "engine-world-"));
  const program = join(folder, "build", "bin", "llama-server");
  mkdirSync(join(folder, "build", "bin"), { recursive: true });
  writeFileSync(program, programText);
  chmodSync(program, 0o755);
  // Packed from within the folder, so the paths in the archive begin with `build/`. The archive
  // holds the program alone, as the models are written later.
  execFileSync("tar", ["-czf", "engine.tar.gz", "build"], { cwd: folder });
  const archive = readFileSync(join(folder, "engine.tar.gz"));
  const digest = `sha256:${createHash("sha256").update(archive).digest("hex")}`;

  const server = await serve((request, response) => {
    if (request.url === "/releases") {
      const about = { size: archive.length, digest: world.fault === "no digest" ? null : digest };
      const assets = machines.map((machine) => {
        const name = `llama-b9001-bin-${machine}.tar.gz`;
        return { ...about, name, browser_download_url: `http://127.0.0.1:${server.port}/${name}` };
      });
      // The newest one is still being made.
      return void response.end(JSON.stringify([{ assets: [] }, { assets }]));
    }
    world.downloads += 1;
    // Zeros of the right length: the size agrees with the list, and only the digest shows that it
    // is another file.
    if (world.fault === "other file") return void response.end(Buffer.alloc(archive.length));
    response.writeHead(200, { "content-length": archive.length });
    if (world.fault !== "cut off") return void response.end(archive);
    // The header has promised the whole length, but the connection is destroyed once 100 bytes are
    // written, so the client sees an unfinished download.
    response.write(archive.subarray(0, 100), () => response.destroy());
  });
  const world: EngineReleases = {
    address: `http://127.0.0.1:${server.port}/releases`,
    fault: "none",
    downloads: 0,
    program,
    modelFolder: join(folder, "models"),
    close: async () => {
      await server.close();
      rmSync(folder, { recursive: true });
    },
  };
  for (const [model, word] of Object.entries(models)) writeModel(world.modelFolder, model, word);
  return world;
}

/**
 * Writes one model as a manifest that points to a blob by hash. "tiny:7b" gets its manifest at
 * `library/tiny/7b`, and "tiny" without a tag at `library/tiny/latest`. The blob's file name has a
 * hyphen after "sha256" where the digest in the manifest has a colon.
 */
function writeModel(folder: string, model: string, word: string): void {
  const [name = "", tag = "latest"] = model.split(":");
  // The word must stand first, since the engine program reads its fate from there. The model's
  // name makes the hash differ between two models with the same word.
  const weights = `${word} weights of ${model}`;
  const hash = createHash("sha256").update(weights).digest("hex");
  const manifests = join(folder, "manifests", "registry.ollama.ai", "library", name);
  mkdirSync(manifests, { recursive: true });
  mkdirSync(join(folder, "blobs"), { recursive: true });
  writeFileSync(join(folder, "blobs", `sha256-${hash}`), weights);
  const layers = [{ mediaType: "application/vnd.ollama.image.model", digest: `sha256:${hash}`, size: weights.length }];
  writeFileSync(join(manifests, tag), JSON.stringify({ schemaVersion: 2, layers }));
}
