import { holdsOnlySecrets, isEnvFile } from "#common/projects/env-files.ts";
import { hideEnvSecrets } from "#common/projects/env-secrets.ts";
import { isDownload } from "#conversation/limits/task-downloads.ts";
import { bridgeAddress } from "#platform/bridge-address.ts";
import { loadCachedBridgeTokens } from "#platform/bridge-tokens.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import { asOutsideOutput } from "./outside-output.ts";

const mostBytes = 10_000_000;

/** What stands in a file that the agent has downloaded in this chat; null for any other file. */
export async function readDownload(path: string, context: ExtendedToolContext): Promise<string | null> {
  const { getShellBridge, logActivity, signal, task } = context;
  if (!isDownload(task.sessionId, path)) return null;
  const isPdf = /\.pdf$/i.test(path);
  const text = isPdf ? (await getShellBridge()?.extractPdfText?.({ filePath: path }))?.text : await fetchText(path, signal);
  if (!text) return `⚠️ ${path} holds no text that can be read here, or is too large.`;
  if (holdsOnlySecrets(path, text)) return `⚠️ ${path} holds secrets, which models don't get to see.`;
  logActivity("read_project_file", `Read a downloaded file: ${path}`);
  return `=== FILE: ${path} ===\n${asOutsideOutput(isEnvFile(path) ? hideEnvSecrets(text) : text, path, task, true)}`;
}

/** "" for what is gone, too large or no text. */
async function fetchText(path: string, signal: AbortSignal): Promise<string> {
  await loadCachedBridgeTokens();
  const answer = await fetch(bridgeAddress({ path }), { signal });
  if (!answer.ok || Number(answer.headers.get("content-length")) > mostBytes) {
    await answer.body?.cancel();
    return "";
  }
  const text = decode(await answer.arrayBuffer());
  return text.includes("\0") ? "" : text;
}

/** Many a bank still writes its lists as older Windows programs do. */
function decode(bytes: ArrayBuffer): string {
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder("windows-1252").decode(bytes);
  }
}
