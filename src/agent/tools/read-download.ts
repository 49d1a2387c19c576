/*
 * Reads a file downloaded in the agent's chat and returns its text, with secrets hidden, as marked
 * outside output.
 */
import { holdsOnlySecrets } from "#common/projects/env-files.ts";
import { hideSecrets } from "#common/projects/secrets/hidden-secrets.ts";
import { documentEnding } from "#common/projects/secrets/secrets-in-document.ts";
import { fileName } from "#common/text/file-name.ts";
import { isDownload } from "#conversation/limits/task-downloads.ts";
import { readDocument } from "#platform/documents/read-document.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import { asOutsideOutput } from "./outside-output.ts";

/** What stands in a file that the agent has downloaded in this chat; null for any other file. */
export async function readDownload(path: string, context: ExtendedToolContext): Promise<string | null> {
  const { getShellBridge, logActivity, task } = context;
  // The check comes before any reading, and null leaves other paths to the caller.
  if (!isDownload(task.sessionId, path)) return null;
  const shell = getShellBridge();
  const text = documentEnding.test(path) ? await readDocument(path) : (await shell?.readTextFile?.({ filePath: path }))?.text;
  // A missing shell, a shell without a reader and an empty file all end here.
  if (!text) return `⚠️ ${path} holds no text that can be read here, or is too large.`;
  // This looks at the raw text, before anything in it is hidden.
  if (holdsOnlySecrets(path, text)) return `⚠️ ${path} holds secrets, which models don't get to see.`;
  logActivity("read_project_file", `Read a downloaded file: ${path}`);
  // Secrets are hidden first and the result is framed afterwards, so the frame holds the text
  // already masked.
  return `=== FILE: ${path} ===\n${asOutsideOutput(hideSecrets(fileName(path), text), path, task, true)}`;
}
