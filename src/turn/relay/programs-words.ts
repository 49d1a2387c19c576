import { bridgeSenderName } from "#agent/ide-bridge/bridge-messages.ts";
import type { BridgeMessage } from "#common/operations/bridge-operations.ts";
import { noteOutsideWords } from "#conversation/limits/untrusted-data.ts";

/** What a coding program writes can lead the agent as a page can: the chat remembers which words are its own. */
export function noteProgramsWords(sessionId: string, message: BridgeMessage): void {
  noteOutsideWords(sessionId, bridgeSenderName(message), `${message.title}\n${message.content}`);
}
