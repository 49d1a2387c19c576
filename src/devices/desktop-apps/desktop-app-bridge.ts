import { knownDesktopApps } from "#common/desktop-apps/known-desktop-apps.ts";
import { denyScript } from "#common/guards/script-deny-list.ts";
import type { DesktopAppEntry, DesktopBridgeRunRequest } from "#common/operations/desktop-app-operations.ts";
import { createId } from "#common/ids.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { loadSettings } from "#settings/settings-store.ts";

export interface DesktopBridgeRunResult {
  ok: boolean;
  app: string;
  scriptPath?: string | undefined;
  outputPath?: string | undefined;
  /** For the model. */
  summary: string;
}

/** Beyond what no script may do, since such a program has no need of it: orders that destroy what isn't its own, and ways around a protection. */
const destructive = [
  /\brm\s+(?:-\S+\s+)*-\w*[rf]/i, /\b(?:del|erase|deltree|rd|rmdir)\b[^;&|\n]{0,400}?\s\/[sfq]\b/i, /\bformat\s+[a-z]:\s*(?:[/"')]|$)/im, /\b(?:Remove-Item|(?:ri|rm|del)(?=\s+["'$~.\\/\w-]))\b[^;|\n]{0,400}?\s-r(?:ec\w*)?\b/i,
  // The same in two halves: as a list of words, and behind a pipe.
  /["']rm["']\s*,\s*["']-\w*[rf]/i, /\s-r(?:ec\w*)?\b[^;\n]{0,400}?\|\s*(?:Remove-Item|ri|rm|del)\b/i,
  /\b(?:Clear-Disk|(?:Stop|Restart)-Computer)\b|\bshutdown(?:\.exe)?\s+[/-][hrs]\b|\bdd\s[^;\n]{0,400}?\bof=\/dev\//i,
  /\b(?:diskpart|mkfs|rmtree|bcdedit|vssadmin|wmic\s+shadowcopy|reg\s+delete)\b/i, /\bDirectory\]?::Delete\b|\bDeleteFolder\b/i,
  /\b(?:WriteProcessMemory|CreateRemoteThread|VirtualAllocEx|NtWriteVirtualMemory|SetWindowsHookEx)\b/i,
];

let apps: readonly DesktopAppEntry[] = knownDesktopApps;

/** Programs of the owner's desktop that the agent works in by scripts. */
export const desktopAppBridge = {
  async scanInstalledApps(): Promise<readonly DesktopAppEntry[]> {
    const answer = await getShellBridge()?.desktopBridgeScanApps?.().catch(() => null);
    if (answer?.ok) ({ apps } = answer);
    return apps;
  },

  getCachedApps: (): readonly DesktopAppEntry[] => apps,

  /** The signal ends the script, too. */
  async runDesktopAppBridge(request: DesktopBridgeRunRequest, signal?: AbortSignal): Promise<DesktopBridgeRunResult> {
    const { app, scriptContent = "", inputFilePath = "", outputPath = "" } = request;
    const text = `${scriptContent} ${inputFilePath} ${outputPath}`;
    if (denyScript(text) || destructive.some((pattern) => pattern.test(text))) {
      return { ok: false, app, summary: "🛑 **Desktop App Bridge Safety Guard**: Blocked destructive OS command or DMCA § 1201 memory-injection pattern inside desktop bridge script." };
    }
    const { desktopBridgeRunScript, desktopBridgeStopScript } = getShellBridge() ?? {};
    if (!desktopBridgeRunScript) return { ok: false, app, summary: "The local desktop app bridge needs the desktop app." };
    const runId = createId("script");
    const stop = () => void desktopBridgeStopScript?.({ runId }).catch(() => {});
    signal?.addEventListener("abort", stop);
    const { obsAddress: address = "", obsPassword: password = "" } = loadSettings();
    const obs = app === "obs" && { obs: { address, password } };
    const run = await desktopBridgeRunScript({ ...request, runId, ...obs })
      .catch((error: Error) => ({ ok: false, durationMs: 0, stdout: "", stderr: error.message, scriptPath: undefined, outputPath: undefined }))
      .finally(() => signal?.removeEventListener("abort", stop));
    const summary = [
      `=== 🖥️ DESKTOP APP BRIDGE RESULT (${app.toUpperCase()} • ${run.durationMs || 0}ms) ===`,
      `• **Generated Script File**: \`${run.scriptPath ?? "N/A"}\``,
      run.outputPath && `• **Target Output Asset**: \`${run.outputPath}\``,
      run.stdout && `• **Bridge Output**:\n${run.stdout}`,
      run.stderr && `• **Warnings / Stderr**:\n${run.stderr}`,
    ].filter(Boolean).join("\n");
    return { ok: run.ok, app, scriptPath: run.scriptPath, outputPath: run.outputPath, summary };
  },
};
