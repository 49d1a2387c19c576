import { ChatSets } from "./chat-sets.ts";

/** The files that the agent has made itself in each chat. It may take them away again. */
const ownFiles = new ChatSets();

export function noteOwnFile(sessionId: string, path: string): void {
  ownFiles.add(sessionId, comparable(path));
}

export function getOwnFiles(sessionId: string): ReadonlySet<string> {
  return ownFiles.of(sessionId);
}

export function isOwnFile(files: ReadonlySet<string>, path: string): boolean {
  return files.has(comparable(path));
}

function comparable(path: string): string {
  return path.replaceAll("\\", "/").replace(/^\.\//, "");
}
