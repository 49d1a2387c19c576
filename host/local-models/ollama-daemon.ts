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

const loadedModelsSchema = z.object({ models: z.array(z.object({ name: z.string(), context_length: z.number().optional() })) });
const pieceSchema = z.object({ message: z.object({ content: z.string().catch("") }).optional(), error: z.string().optional(), done_reason: z.string().optional() });
/** These only compare texts, or run outside the owner's network. */
const isNoChatModel = /embed|\bbge\b|-cloud\b|:cloud\b/i;
const usualContext = 8192;
const longestContext = 32_768;
/** Of most languages, and rather too few. */
const charactersPerToken = 3;
const modelListPatienceMs = 5000;

const notInstalled = {
  ok: false,
  error: "Ollama isn't installed on this computer. Install it from ollama.com/download, then try again.",
} as const;

interface ChatModel {
  name: string;
  /** With another one the server would load the model anew. */
  contextTokens: number;
}

interface AnswerPiece {
  text: string;
  /** It would have written on, but the answer can't be longer. */
  isCutShort: boolean;
}

interface Question {
  messages: readonly { role: string; content: string; images?: string[] | undefined }[];
  maxTokens: number;
}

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
  /** By the owner, for what nobody names a model for. */
  chosenModel: ChatModel | null = null;

  constructor({ findOllama = () => findProgram(["ollama"], usualPaths), address = "127.0.0.1:11434" }: OllamaDaemonOptions = {}) {
    this.#findOllama = findOllama;
    this.#address = address;
  }

  async start(): Promise<Outcome> {
    if (await this.#answers()) return { ok: true };
    const program = this.#findOllama();
    if (!program) return notInstalled;

    this.#process ??= this.#spawn(program);
    const deadline = performance.now() + longestStartMs;
    while (this.#process && performance.now() < deadline) {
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

  /** The one in memory, else the chosen one, else the newest. Null where the server doesn't answer, or has none. */
  async findChatModel(): Promise<ChatModel | null> {
    const [loaded = [], installed = []] = await Promise.all(["/api/ps", "/api/tags"].map(async (path) => {
      const response = await this.#ask(path, undefined, AbortSignal.timeout(modelListPatienceMs));
      return loadedModelsSchema.parse(await response.json()).models.filter(({ name }) => !isNoChatModel.test(name));
    })).catch(() => []);
    const chosen = installed.some(({ name }) => name === this.chosenModel?.name) ? this.chosenModel : null;
    if (chosen && loaded.length === 0) return chosen;
    const model = loaded[0] ?? installed[0];
    return model ? { name: model.name, contextTokens: model.context_length ?? usualContext } : null;
  }

  /** The pieces of its answer. Rejects where it gives none, and later where it breaks off. */
  async chat({ name, contextTokens }: ChatModel, { messages, maxTokens }: Question, signal: AbortSignal): Promise<AsyncIterable<AnswerPiece>> {
    // The server would leave out the beginning without a word.
    const needed = messages.reduce((sum, { content }) => sum + content.length, 0) / charactersPerToken + maxTokens;
    const num_ctx = needed <= contextTokens ? contextTokens : Math.max(contextTokens, Math.min(longestContext, 2 ** Math.ceil(Math.log2(needed))));
    const question = { model: name, messages, stream: true, options: { num_ctx, num_predict: maxTokens } };
    const quick = await this.#ask("/api/chat", { ...question, think: false }, signal);
    // Some models can't be told not to think aloud.
    const response = quick.status === 400 ? await this.#ask("/api/chat", question, signal) : quick;
    if (!response.ok || !response.body) throw new Error(`${name} doesn't answer (${response.status}).`);
    return piecesIn(response.body);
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

async function* piecesIn(body: AsyncIterable<Uint8Array>): AsyncGenerator<AnswerPiece> {
  for await (const line of jsonLines(body)) {
    const { message, error, done_reason: endReason } = pieceSchema.parse(line);
    if (error) throw new Error(error);
    yield { text: message?.content ?? "", isCutShort: endReason === "length" };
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
