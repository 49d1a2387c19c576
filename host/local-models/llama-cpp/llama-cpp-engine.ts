import { existsSync, rmSync } from "node:fs";
import { dirname, join } from "node:path";
import type {
  EngineAddress, EngineSetupProgress, LlamaCppInstallResult, ServeModelRequest,
} from "#common/operations/local-model-operations.ts";
import type { Outcome } from "#common/operations/operation-types.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { findProgram } from "../../programs/find-program.ts";
import type { RunningPrograms } from "../../programs/running-programs.ts";
import { downloadEngine, findProgramIn, workshopOf } from "./download-engine.ts";
import { officialReleases } from "./engine-releases.ts";
import { EngineServer, freePort } from "./engine-server.ts";
import { inspectEngine, type EngineProgram } from "./inspect-engine.ts";
import { findOllamaFiles, ollamaFolders } from "./ollama-files.ts";

/** A large model comes from a slow disk. */
const longestLoadMs = 180_000;
/** A server that works on an answer may be slow to say that it lives. */
const longestSilenceMs = 15_000;
const mostPorts = 3;

const usualPaths = ["/usr/local/bin/llama-server", "/opt/homebrew/bin/llama-server", "/home/linuxbrew/.linuxbrew/bin/llama-server"];

export interface LlamaCppEngineOptions {
  /** The engine's own, for its program. */
  folder: string;
  programs: RunningPrograms;
  releases?: string;
  /** One that the owner installed by himself. */
  findInstalled?: () => string | null;
  modelFolders?: readonly string[];
  longestLoadMs?: number;
  findPort?: () => Promise<number | null>;
}

/** Runs sparse models from the files that Ollama keeps, one at a time. Its server ends with the studio. */
export class LlamaCppEngine {
  readonly #options: Required<LlamaCppEngineOptions>;
  readonly #programFolder: string;
  readonly #closing = new AbortController();
  #program: EngineProgram | null = null;
  #installing: Promise<LlamaCppInstallResult> | null = null;
  #server: { modelId: string; weights: string; run: EngineServer } | null = null;
  /** Requests to serve a model wait for each other. */
  #lastRequest: Promise<unknown> = Promise.resolve();
  #stops = 0;
  /** They broke down here, so Ollama runs them until the next start or installation. */
  readonly #unusable = new Set<string>();

  constructor(options: LlamaCppEngineOptions) {
    this.#options = {
      releases: officialReleases,
      findInstalled: () => findProgram(["llama-server"], usualPaths),
      modelFolders: ollamaFolders(),
      longestLoadMs,
      findPort: () => freePort(0),
      ...options,
    };
    this.#programFolder = join(options.folder, "program");
    // What a killed studio left behind.
    rmSync(workshopOf(this.#programFolder), { recursive: true, force: true });
  }

  get modelInMemory(): string | null {
    return this.#server?.modelId ?? null;
  }

  /** Looks only, and downloads nothing. */
  async find(): Promise<LlamaCppInstallResult> {
    return resultOf(await this.#findProgram(), this.#programFolder);
  }

  /** The one that is there, unless a download is asked for. `release` stops the one that runs, when that may be. */
  install(
    { forceGithubDownload }: { forceGithubDownload: boolean },
    onProgress: (progress: EngineSetupProgress) => void,
    release = () => this.stop(),
  ): Promise<LlamaCppInstallResult> {
    this.#installing ??= this.#install(forceGithubDownload, onProgress, release).finally(() => (this.#installing = null));
    return this.#installing;
  }

  /** Finishes when the model answers. Where it can't, Ollama is to run it. */
  serve({ modelId, contextTokens }: ServeModelRequest): Promise<Outcome<EngineAddress>> {
    const request = { modelId: modelId.includes(":") ? modelId : `${modelId}:latest`, contextTokens };
    const stops = this.#stops;
    const answer = this.#lastRequest.then(() => (stops === this.#stops ? this.#serve(request) : stopped));
    this.#lastRequest = answer.catch(() => {});
    return answer;
  }

  async stop(): Promise<void> {
    this.#stops += 1;
    const ended = this.#server?.run.stop();
    this.#server = null;
    // The next model is loaded once the memory is free.
    this.#lastRequest = Promise.all([this.#lastRequest, ended]);
    await ended;
  }

  async close(): Promise<void> {
    this.#closing.abort(new Error("The studio ended."));
    await this.stop();
  }

  async #findProgram(): Promise<EngineProgram | null> {
    if (this.#program && existsSync(this.#program.path)) return this.#program;
    const own = await findProgramIn(this.#programFolder);
    const candidates = [own && join(this.#programFolder, own), this.#options.findInstalled()];
    this.#program = null;
    for (const path of candidates) {
      const program = path ? await inspectEngine(path) : null;
      if (program?.hasCpuMoeFlag) return (this.#program = program);
    }
    return null;
  }

  async #install(
    isForced: boolean, onProgress: (progress: EngineSetupProgress) => void, release: () => Promise<void>,
  ): Promise<LlamaCppInstallResult> {
    try {
      const program = (isForced ? null : await this.#findProgram()) ?? await downloadEngine({
        releases: this.#options.releases, target: this.#programFolder, signal: this.#closing.signal, onProgress, release,
      });
      this.#program = program;
      this.#unusable.clear();
      return resultOf(program, this.#programFolder);
    } catch (error) {
      return { ...resultOf(await this.#findProgram(), this.#programFolder), ok: false, error: reasonOf(error) };
    }
  }

  async #serve({ modelId, contextTokens }: ServeModelRequest): Promise<Outcome<EngineAddress>> {
    const stops = this.#stops;
    if (this.#unusable.has(modelId)) return { ok: false, error: `The engine could not run ${modelId}.` };
    const files = await findOllamaFiles(modelId, this.#options.modelFolders);
    if (!files) return { ok: false, error: `Ollama keeps no file of ${modelId} that the engine can use.` };
    // Ollama may have a newer file by the same name.
    if (this.#server?.modelId === modelId && this.#server.weights === files.weights) {
      const { run } = this.#server;
      if (await run.isReadyWithin(longestSilenceMs)) return addressOf(run);
      return this.#giveUp(modelId, run);
    }
    const program = await this.#findProgram();
    if (!program) return { ok: false, error: "The engine isn't installed." };

    await this.#server?.run.stop();
    for (let attempt = 1; ; attempt += 1) {
      const port = await this.#options.findPort();
      if (!port) return { ok: false, error: "No port is free." };
      if (stops !== this.#stops) return stopped;
      const run = new EngineServer({ program: program.path, files, port, contextTokens, programs: this.#options.programs });
      this.#server = { modelId, weights: files.weights, run };
      if (await run.isReadyWithin(this.#options.longestLoadMs)) return addressOf(run);
      // Another program may have been quicker to take the port.
      const isTaken = run.hasEnded && (await freePort(port)) === null;
      if (run.isStopped || !isTaken || attempt === mostPorts) return this.#giveUp(modelId, run);
    }
  }

  async #giveUp(modelId: string, run: EngineServer): Promise<Outcome<EngineAddress>> {
    if (run.isStopped) return stopped;
    this.#unusable.add(modelId);
    if (this.#server?.run === run) this.#server = null;
    await run.stop();
    return { ok: false, error: `The engine could not run ${modelId}. ${run.lastLine}`.trim() };
  }
}

const stopped = { ok: false, error: "The engine was stopped." } as const;

function addressOf({ address, apiKey }: EngineServer): Outcome<EngineAddress> {
  return { ok: true, address, apiKey };
}

function resultOf(program: EngineProgram | null, ownFolder: string): LlamaCppInstallResult {
  const isOwn = program?.path.startsWith(ownFolder) ?? false;
  return {
    ok: true,
    installed: program !== null,
    binaryPath: program?.path ?? null,
    installDir: program && !isOwn ? dirname(program.path) : ownFolder,
    version: program?.version ?? null,
    devices: program?.devices ?? [],
    hasCuda: program?.hasCuda ?? false,
    hasVulkan: program?.hasVulkan ?? false,
    hasCpuMoeFlag: program?.hasCpuMoeFlag ?? false,
    installSource: program && (isOwn ? "official_release" : "found_on_this_computer"),
  };
}
