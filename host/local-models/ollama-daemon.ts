import { spawn, type ChildProcess } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { z } from "zod";
import { followModelPull } from "#common/local-models/model-pull.ts";
import type { ModelSetupProgress } from "#common/operations/local-model-operations.ts";
import type { Outcome } from "#common/operations/operation-types.ts";
import { findProgram } from "../programs/find-program.ts";

const longestStartMs = 20_000;
const longestEndMs = 5000;

const usualPaths = [
  "/Applications/Ollama.app/Contents/Resources/ollama",
  "/usr/local/bin/ollama",
  "/opt/homebrew/bin/ollama",
  join(process.env["LOCALAPPDATA"] ?? "", "Programs", "Ollama", "ollama.exe"),
];

const loadedModelsSchema = z.object({ models: z.array(z.object({ name: z.string() })) });

const notInstalled = {
  ok: false,
  error: "Ollama isn't installed on this computer. Install it from ollama.com/download, then try again.",
} as const;

export interface OllamaDaemonOptions {
  /** Looked for at each start: the owner may install it while the studio runs. */
  findOllama?: () => string | null;
  /** Host and port. */
  address?: string;
}

/** The Ollama server of this machine, whoever started it. One that the studio started ends with the studio. */
export class OllamaDaemon {
  readonly #findOllama: () => string | null;
  readonly #address: string;
  #process: ChildProcess | null = null;

  constructor({ findOllama = () => findProgram(["ollama"], usualPaths), address = "127.0.0.1:11434" }: OllamaDaemonOptions = {}) {
    this.#findOllama = findOllama;
    this.#address = address;
  }

  async start(): Promise<Outcome> {
    if (await this.#answers()) return { ok: true };
    const program = this.#findOllama();
    if (!program) return notInstalled;

    this.#process ??= this.#spawn(program);
    const deadline = Date.now() + longestStartMs;
    while (this.#process && Date.now() < deadline) {
      if (await this.#answers()) return { ok: true };
      await pause(200);
    }
    return { ok: false, error: "Ollama doesn't start. Run \"ollama serve\" in a terminal to see why." };
  }

  /** Frees the memory in any case; the server itself ends only when the studio started it. */
  async stop(): Promise<Outcome> {
    await this.#unloadModels();
    await this.close();
    if (!(await this.#answers())) return { ok: true };
    return {
      ok: false,
      error: "Ollama's models are unloaded, but its server runs on: it was started outside the studio. End it there.",
    };
  }

  async pull(
    modelId: string, onProgress: (progress: ModelSetupProgress) => void, signal?: AbortSignal,
  ): Promise<Outcome> {
    const response = await this.#ask("/api/pull", { name: modelId, stream: true }, signal).catch(() => null);
    if (!response?.body) return { ok: false, error: "Ollama doesn't answer. Try again." };
    return followModelPull(modelId, jsonLines(response.body), onProgress);
  }

  async close(): Promise<void> {
    const server = this.#process;
    if (!server) return;
    const patience = setTimeout(() => server.kill("SIGKILL"), longestEndMs);
    server.kill();
    await once(server, "exit");
    clearTimeout(patience);
  }

  #spawn(program: string): ChildProcess {
    const env = { ...process.env, OLLAMA_HOST: this.#address };
    const server = spawn(program, ["serve"], { stdio: "ignore", windowsHide: true, env });
    const forget = () => {
      if (this.#process === server) this.#process = null;
    };
    return server.once("exit", forget).once("error", forget);
  }

  async #answers(): Promise<boolean> {
    // Where nothing listens, the machine says so at once: a slow server is at work.
    const response = await this.#ask("/api/version", undefined, AbortSignal.timeout(10_000)).catch(() => null);
    return response?.ok ?? false;
  }

  async #unloadModels(): Promise<void> {
    try {
      const response = await this.#ask("/api/ps", undefined, AbortSignal.timeout(2000));
      const { models } = loadedModelsSchema.parse(await response.json());
      for (const { name } of models) await this.#ask("/api/generate", { model: name, keep_alive: 0 });
    } catch {
      // A server that doesn't answer holds no models.
    }
  }

  #ask(path: string, body?: object, signal?: AbortSignal): Promise<Response> {
    return fetch(`http://${this.#address}${path}`, body ? { method: "POST", body: JSON.stringify(body), signal } : { signal });
  }
}

async function* jsonLines(body: AsyncIterable<Uint8Array>): AsyncGenerator<unknown> {
  const decoder = new TextDecoder();
  let unfinished = "";
  for await (const piece of body) {
    const lines = (unfinished + decoder.decode(piece, { stream: true })).split("\n");
    unfinished = lines.pop() ?? "";
    for (const line of lines) yield JSON.parse(line);
  }
  if (unfinished) yield JSON.parse(unfinished);
}
