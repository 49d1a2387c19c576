import type { EngineAddress, LlamaCppInstallResult } from "#common/operations/local-model-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { isSparseMoeModel } from "./local-model-catalogue.ts";
import { isOnThisMachine, ollamaAddressOf } from "./ollama-server.ts";

/** The engine refuses what doesn't fit, where Ollama leaves out the beginning. Little of its memory goes into this. */
export const leastContextTokens = 16_384;

const withoutShell: LlamaCppInstallResult = {
  ok: false, installed: false, binaryPath: null, installDir: "", version: null, devices: [],
  hasCuda: false, hasVulkan: false, hasCpuMoeFlag: false, installSource: null,
  error: "The desktop runtime is required to install llama.cpp.",
};

export async function installLlamaCppEngine(options: { forceGithubDownload: boolean }): Promise<LlamaCppInstallResult> {
  return (await getShellBridge()?.llamaCppInstallEngine?.(options)) ?? withoutShell;
}

interface EngineWish {
  model: string;
  /** Of the Ollama that has the model. */
  ollamaAddress: string;
  contextTokens: number;
  /** Ends the wait while the model is loaded. */
  signal?: AbortSignal;
}

/** Whether the engine should run the model, once it is there. */
export function isForEngine({ model, ollamaAddress }: Pick<EngineWish, "model" | "ollamaAddress">): boolean {
  return isSparseMoeModel(model) && isOnThisMachine(ollamaAddressOf(ollamaAddress));
}

/** The engine with this model in memory; null where Ollama has to run it. */
export async function loadIntoEngine({ signal, ...wish }: EngineWish): Promise<EngineAddress | null> {
  const serve = getShellBridge()?.llamaCppServeModel;
  if (!serve || !isForEngine(wish) || signal?.aborted) return null;
  const contextTokens = Math.max(wish.contextTokens, leastContextTokens);
  const serving = serve({ modelId: wish.model, contextTokens }).then((answer) => (answer.ok ? answer : null), () => null);
  const stopped = new Promise<null>((resolve) => signal?.addEventListener("abort", () => resolve(null), { once: true }));
  return Promise.race([serving, stopped]);
}

export async function modelInEngine(): Promise<string | null> {
  return (await getShellBridge()?.llamaCppGetModelInMemory?.().catch(() => null)) ?? null;
}

/** Frees its memory, unless another window is at work with it. */
export async function unloadEngine(): Promise<void> {
  await getShellBridge()?.llamaCppUnloadModel?.().catch(() => {});
}
