/** By chat: the files that the agent has made there itself. It may take them away again. */
const filesByChat = new Map<string, Set<string>>();

export function noteOwnFile(sessionId: string, path: string): void {
  filesByChat.set(sessionId, new Set([...getOwnFiles(sessionId), comparable(path)]));
}

export function getOwnFiles(sessionId: string): ReadonlySet<string> {
  return filesByChat.get(sessionId) ?? new Set();
}

export function isOwnFile(ownFiles: ReadonlySet<string>, path: string): boolean {
  return ownFiles.has(comparable(path));
}

function comparable(path: string): string {
  return path.replaceAll("\\", "/").replace(/^\.\//, "");
}
