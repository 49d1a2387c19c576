import { createId } from "#common/ids.ts";
import { ownersWords, type BridgeProgram } from "#common/operations/bridge-operations.ts";
import { shorten } from "#common/text/shorten.ts";
import { copyText } from "#platform/copy-text.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { hasOpen } from "#projects/coder/coding-programs.ts";
import type { DirectPlatform, RelayOptions, RelayResult } from "./direct-platform-relay.ts";

/** One that waits for a task has it at once. */
const takenWithinMs = 1500;
const longestTitle = 120;

/** Over the bridge to the program, or on the clipboard where that isn't there. */
export async function sendToProgram(
  { id, name }: DirectPlatform, text: string, { messageId = createId("br"), inReplyToId, projectPath = projectOnScreen()?.path ?? "" }: Partial<RelayOptions> = {},
): Promise<RelayResult> {
  const shell = getShellBridge();
  const { programs = [], messages = [] } = (await shell?.bridgeGetState?.()) ?? {};
  // An answer is about the project that the question came from, whatever the owner looks at.
  const folder = inReplyToId ? (messages.find(({ id: asked }) => asked === inReplyToId)?.projectPath ?? "") : projectPath;
  const program = chooseProgram(programs.filter(({ platform, isConnected }) => platform === id && isConnected), folder);
  if (!program || !shell?.bridgePostMessage) return copyInstead(name, text);

  const isTaken = watchDelivery(messageId);
  const isElsewhere = folder !== "" && program.projectPath !== "" && !hasOpen(program, folder);
  // Else it would mend the cart of the company that it has open.
  const told = isElsewhere ? `${text}\n\n(This is about the project in ${folder}, which isn't the one that you have open.)` : text;
  const title = shorten(text.trim().split("\n", 1)[0] ?? "", longestTitle);
  await shell.bridgePostMessage({
    id: messageId, sender: "user", type: ownersWords, title, content: told.trim() === title ? "" : told, status: "open",
    targetPlatform: id, projectPath: hasOpen(program, folder) ? folder : program.projectPath, inReplyToId,
  });
  const verified = await isTaken;
  const summary = verified ? "" : `It gets your message when it asks for its next task. If it does nothing, tell it there: “Take tasks from the studio.”`;
  return { ok: true, verified, transport: "mcp_live_pipe", summary };
}

/** Whatever the owner has asked it himself is settled. */
export async function takeBackWords({ id }: Pick<DirectPlatform, "id">): Promise<void> {
  await getShellBridge()?.bridgePostMessage?.({ type: "stop_work", title: "The owner has taken his words back", sender: "user", targetPlatform: id });
}

function chooseProgram(programs: readonly BridgeProgram[], folder: string): BridgeProgram | undefined {
  return programs.find((program) => hasOpen(program, folder)) ?? programs[0];
}

function watchDelivery(messageId: string): Promise<boolean> {
  return new Promise((resolve) => {
    const settle = (isTaken: boolean) => {
      stop?.();
      clearTimeout(timer);
      resolve(isTaken);
    };
    const timer = setTimeout(settle, takenWithinMs, false);
    const stop = whenTaken(messageId, () => settle(true));
  });
}

/** Once the program has it, which may be long after. Gives back what stops waiting. */
export function whenTaken(messageId: string, act: () => void): (() => void) | undefined {
  const stop = getShellBridge()?.onBridgeUpdate?.(({ messages }) => {
    // It may even have answered already.
    if (!messages.some(({ id, status }) => id === messageId && status !== "open")) return;
    stop?.();
    act();
  });
  return stop;
}

async function copyInstead(name: string, text: string): Promise<RelayResult> {
  try {
    await copyText(text);
  } catch {
    throw new Error(`${name} isn't connected. Start it and tell it: “Take tasks from the studio.”`);
  }
  const summary = `${name} isn't connected. Your message is on the clipboard: paste it there, or start it, tell it “Take tasks from the studio” and send again.`;
  return { ok: false, verified: false, transport: "win32_unconfirmed_clipboard", summary };
}
