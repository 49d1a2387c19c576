import { factsOfTool } from "#common/tools/all-tools.ts";
import { chatFact } from "../session/chat-fact.ts";

const toolName = /\b(?:tool|tool_name|action|name|function|type|command)["'“”]?\s*[:=]\s*["'“”]?([\w.-]+)/gi;
const longestText = 200_000;
/** The letters and digits of each text from outside that names a tool. */
const outsideCommands = chatFact("");

export function noteOutsideCommands(sessionId: string, text: string): void {
  const hasCommand = [...text.matchAll(toolName)].some(([, name = ""]) => factsOfTool(name));
  if (hasCommand) outsideCommands.update(sessionId, (known) => `${known} ${lettersOf(text)}`.slice(-longestText));
}

/** Whether all of an object, a list or a text stands so in what the chat has read. Who quotes may set it out anew. */
export function isOutsideCommand(sessionId: string, value: unknown): boolean {
  const text = outsideCommands.get(sessionId);
  if (!text) return false;
  if (Array.isArray(value)) return value.every((item) => isOutsideCommand(sessionId, item));
  if (typeof value !== "object" || value === null) return text.includes(lettersOf(String(value)));
  return Object.entries(value).every(([name, part]) => text.includes(lettersOf(name + JSON.stringify(part))));
}

function lettersOf(text: string): string {
  return text.replace(/[^\p{L}\p{N}]+/gu, "").toLowerCase();
}
