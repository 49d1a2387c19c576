import { createId } from "#common/ids.ts";
import { longestSwarmBoard, swarmMessageSchema, type SwarmMessage, type SwarmNote } from "#common/operations/shared-memory-operations.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { sendBroadcast } from "#platform/windows/broadcast.ts";

/** The page's own board, newest first; null before the first note. */
const pageBoard = storedRecord<readonly SwarmMessage[] | null>({
  key: "daravor_swarm_board_v1",
  schema: entriesOf(swarmMessageSchema).nullable(),
  initial: null,
});

/** The shell's board, as it was when it was last asked for. */
let shellBoard: readonly SwarmMessage[] = [];

/** What bots and roles have told each other, newest first; of a shell's board, what `refreshSwarmBoard` has fetched last. */
export function listSwarmMessages(): readonly SwarmMessage[] {
  const isKeptByShell = getShellBridge()?.swarmGetState && shellBoard.length > 0;
  return isKeptByShell ? shellBoard : (pageBoard.getState() ?? firstMessages());
}

/** Fetches the board of a shell that keeps one. */
export async function refreshSwarmBoard(): Promise<void> {
  const state = await getShellBridge()?.swarmGetState?.().catch(() => null);
  shellBoard = state?.bridgeMessages ?? shellBoard;
}

export function postSwarmMessage(note: SwarmNote): SwarmMessage {
  const message = { ...note, id: createId("swarm"), timestamp: Date.now() };
  const postToShell = getShellBridge()?.swarmPostBridgeMessage;
  if (postToShell) {
    const { fromAgent, toAgent, content, category } = note;
    postToShell({ fromAgent, toAgent, content, category }).then(refreshSwarmBoard, (error: unknown) => {
      console.warn("[DaraVor Swarm] The shell did not take a note", error);
    });
    return message;
  }
  pageBoard.update((board) => [message, ...(board ?? firstMessages())].slice(0, longestSwarmBoard));
  sendBroadcast("vyra_swarm_bus", { type: "swarm:bridge-message", payload: message });
  return message;
}

function firstMessages(): SwarmMessage[] {
  const now = Date.now();
  return [
    {
      id: "init_1",
      fromAgent: "supervisor",
      toAgent: "coder",
      category: "directive",
      timestamp: now - 60_000,
      content: "3-Plan Truth Engine active. Ready for local Qwen 2.5 Coder + Gemini 3.8 Flash waterfall.",
    },
    {
      id: "init_2",
      fromAgent: "coder",
      toAgent: "tester",
      category: "verification",
      timestamp: now - 30_000,
      content: "AST Symbol Map & CRLF surgical patcher online. Watching Right-Dock Browser for visual verification.",
    },
  ];
}
