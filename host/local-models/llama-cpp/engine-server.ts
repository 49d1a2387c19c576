import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { createServer, type AddressInfo } from "node:net";
import { dirname } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { z } from "zod";
import type { ProcessGroup } from "../../programs/process-group.ts";
import type { RunningPrograms } from "../../programs/running-programs.ts";
import type { ModelFiles } from "./ollama-files.ts";

const longestAnswerMs = 5000;
/** While it loads a model it says so. One that says nothing at all hangs. */
const longestMuteMs = 30_000;
const lastWordsLength = 2000;

const modelListSchema = z.object({ data: z.array(z.object({ id: z.string() })) });

export interface EngineServerOptions {
  program: string;
  files: ModelFiles;
  port: number;
  contextTokens: number;
  programs: RunningPrograms;
}

/** One run of the engine with one model. Only who knows the key gets answers: every web page can reach the port. */
export class EngineServer {
  readonly address: string;
  readonly apiKey = randomBytes(24).toString("hex");
  /** By this name the server is told from another program on its port. */
  readonly #alias = `studio-${randomBytes(8).toString("hex")}`;
  readonly #process: ProcessGroup;
  #isRunning = true;
  #isStopped = false;
  #hasSpoken = false;
  #lastWords = "";

  constructor({ program, files: { weights, projector }, port, contextTokens, programs }: EngineServerOptions) {
    this.address = `http://127.0.0.1:${port}`;
    const args = [
      "--model", weights, ...(projector ? ["--mmproj", projector] : []), "--alias", this.#alias,
      "--host", "127.0.0.1", "--port", String(port), "--ctx-size", String(contextTokens), "--parallel", "1",
      // The experts stay in system memory, so that all the rest fits on a small graphics card.
      "--n-gpu-layers", "99", "--cpu-moe", "--jinja",
    ];
    // In its environment the key is hidden from other users, who can read a command line.
    this.#process = programs.start(program, args, {
      cwd: dirname(program),
      env: { LLAMA_API_KEY: this.apiKey },
      onOutput: (_source, text) => (this.#lastWords = (this.#lastWords + text).slice(-lastWordsLength)),
    });
    void this.#process.ended.then(() => (this.#isRunning = false));
  }

  get hasEnded(): boolean {
    return !this.#isRunning;
  }

  /** Somebody asked it to end. */
  get isStopped(): boolean {
    return this.#isStopped;
  }

  get lastLine(): string {
    return this.#lastWords.trim().split("\n").at(-1)?.trim() ?? "";
  }

  /** Finishes when the model is loaded, when the server has ended, or after this time. */
  async isReadyWithin(limitMs: number): Promise<boolean> {
    const start = performance.now();
    while (this.#isRunning && performance.now() - start < (this.#hasSpoken ? limitMs : Math.min(limitMs, longestMuteMs))) {
      if (await this.#isReady()) return true;
      await Promise.race([pause(200), this.#process.ended]);
    }
    return false;
  }

  async #isReady(): Promise<boolean> {
    try {
      const health = await this.#ask("/health");
      const { data } = modelListSchema.parse(await (await this.#ask("/v1/models")).json());
      return this.#isRunning && health.ok && data.some(({ id }) => id === this.#alias);
    } catch {
      return false;
    }
  }

  async stop(): Promise<void> {
    this.#isStopped ||= this.#isRunning;
    await this.#process.end();
    await this.#process.ended;
  }

  async #ask(path: string): Promise<Response> {
    const headers = { authorization: `Bearer ${this.apiKey}` };
    const response = await fetch(this.address + path, { headers, signal: AbortSignal.timeout(longestAnswerMs) });
    this.#hasSpoken = true;
    return response;
  }
}

/** The port if nobody listens on it, else null; 0 finds a free one. */
export async function freePort(port: number): Promise<number | null> {
  const server = createServer().listen(port, "127.0.0.1");
  try {
    await once(server, "listening");
  } catch {
    return null;
  }
  const found = (server.address() as AddressInfo).port;
  server.close();
  await once(server, "close");
  return found;
}
