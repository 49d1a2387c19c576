import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { watchQuestion } from "./watch-commands.ts";

/** The wearer has said yes to the one question that the watch knows. Whatever else it sends asks for nothing. */
export function askFromWatch(line: string): void {
  if (!saysYes(line)) return;
  // The answer stands in the chat: nobody else waits for it.
  sendWindowEvent("daravor-remote-fleet-prompt", { cloudCommandId: "", prompt: watchQuestion, fromDevice: "Watch" });
}

function saysYes(line: string): boolean {
  try {
    const { t, cmd } = JSON.parse(line) as { t?: unknown; cmd?: unknown };
    return t === "daravor" && cmd === watchQuestion;
  } catch {
    return false;
  }
}
