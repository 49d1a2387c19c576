import type { EngineSetupProgress, LlamaCppInstallResult } from "#common/operations/local-model-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";

const notInstalled: LlamaCppInstallResult = {
  ok: false,
  installed: false,
  binaryPath: null,
  installDir: "",
  version: null,
  devices: [],
  hasCuda: false,
  hasVulkan: false,
  hasCpuMoeFlag: false,
  installSource: null,
  error: "The desktop runtime is required to install llama.cpp.",
};

/** The engine for sparse mixture-of-experts models. It uses the model files that Ollama has. */
export async function installLlamaCppEngine(
  options: { forceGithubDownload: boolean }, onProgress: (progress: EngineSetupProgress) => void = () => {},
): Promise<LlamaCppInstallResult> {
  const shell = getShellBridge();
  if (!shell) return notInstalled;
  const endProgress = shell.onLlamaCppProgress?.(onProgress);
  try {
    return await (shell.llamaCppInstallEngine?.(options) ?? shell.invoke("llamacpp:install-engine", options));
  } catch {
    return notInstalled;
  } finally {
    endProgress?.();
  }
}
