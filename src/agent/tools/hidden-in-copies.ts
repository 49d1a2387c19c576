import { hidden, restoreSecrets } from "#common/projects/secrets/hidden-secrets.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import { messagesIn } from "#conversation/session/chat-store.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { isKnownLine, linesIn } from "./known-lines.ts";

/** Pages and letters may tell an address what stands beside it, as soon as somebody opens them. */
const plainList = /\.(?:csv|txt)$/i;

/** A new document with the secrets back that its model couldn't read in the owner's attached files. Null where they would be lost. */
export async function withSecretsOfAttached(name: string, written: string, { sessionId }: TaskFacts): Promise<string | null> {
  const sources = written.includes(hidden) ? attachedWithSecrets(sessionId) : [];
  if (sources.length === 0) return written;
  for (const source of plainList.test(name) ? sources : []) {
    const { text = "" } = (source.filePath && (await getShellBridge()?.readTextFile?.({ filePath: source.filePath }).catch(() => null))) || {};
    const restored = text && restoreSecrets(source.name, written, text);
    if (restored && !restored.includes(hidden)) return restored;
  }
  return null;
}

/** Whether a new file would have signs where another one has its secrets. */
export function losesSecretsOfOthers(written: string, task: TaskFacts): boolean {
  const lines = linesIn(written).filter((line) => line.includes(hidden));
  if (lines.length === 0) return false;
  const attached = new Set(attachedWithSecrets(task.sessionId).flatMap(({ extractedText = "" }) => linesIn(extractedText)));
  return lines.some((line) => attached.has(line) || isKnownLine(task, line));
}

export function secretsStayBehind(path: string): string {
  return `⚠️ ${path} was not written: "${hidden}" stands for passwords that you can't see, and the owner would lose them in this copy. Copy the file itself with a command, such as "cp", and change the copy. Where only dots are meant, write "••••".`;
}

function attachedWithSecrets(sessionId: string): ChatAttachment[] {
  return messagesIn(sessionId).flatMap(({ attachments = [] }) => attachments).filter(({ kind, extractedText }) => (kind === "text" || kind === "pdf") && extractedText?.includes(hidden));
}
