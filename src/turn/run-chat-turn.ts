import type { takePrompt } from "./take-prompt.ts";

/** Runs a prompt to the end of its reply, which it gives. What that takes loads with the first one. */
export async function runChatTurn(...prompt: Parameters<typeof takePrompt>): Promise<string> {
  const road = await import("./take-prompt.ts");
  return road.takePrompt(...prompt);
}
