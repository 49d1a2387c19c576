/*
 * Keeps a bounded board of bots' notes in the database and tells the open windows of each new one.
 * Dead pages are passed on without being stored. The windows come from outside, so that all the
 * families made here speak to the same ones.
 */
import type { Database } from "node-sqlite3-wasm";
import { createId } from "#common/ids.ts";
import { longestSwarmBoard, swarmMessageSchema, type SharedMemoryOperations, type SwarmMessage } from "#common/operations/shared-memory-operations.ts";
import { inTransaction } from "../data/database.ts";
import { readJsonRecord } from "../data/read-json-record.ts";
import type { PageWindow } from "../operations/operation-family.ts";
import type { OwnersWindows } from "../windows/owners-windows.ts";

const findNotes = "SELECT note FROM bot_notes ORDER BY number DESC LIMIT ?";
/**
 * Run after each insert: with a board of 60, the 61st note pushes out the one with the lowest
 * number.
 */
const forgetOld = "DELETE FROM bot_notes WHERE number NOT IN (SELECT number FROM bot_notes ORDER BY number DESC LIMIT ?)";

/** What bots tell each other, and which pages are gone: all the owner's browsers work with it. */
export function sharedMemoryFamily(database: Database, windows: Pick<OwnersWindows, "tell">): (window: PageWindow) => SharedMemoryOperations {
  return (window) => ({
    // The newest note comes first. One that can't be read any more is left out, and the others
    // still arrive.
    swarmGetState: async () => ({
      bridgeMessages: database.all(findNotes, [longestSwarmBoard]).flatMap(({ note }) => swarmMessageSchema.safeParse(readJsonRecord(note)).data ?? []),
    }),
    async swarmPostBridgeMessage(note) {
      // The id and the time come after the spread, so they win over any that the note brings
      // along.
      const message: SwarmMessage = { ...note, id: createId("swarm"), timestamp: Date.now() };
      // Adding and forgetting succeed or fail together. The windows hear of the note only
      // afterwards, so a failed insert is not announced.
      inTransaction(database, () => {
        database.run("INSERT INTO bot_notes (note) VALUES (?)", [JSON.stringify(message)]);
        database.run(forgetOld, [longestSwarmBoard]);
      });
      windows.tell({ channel: "vyra_swarm_bus", message: { type: "swarm:bridge-message", payload: message } });
    },
    // Handing over the window keeps its own browser out of the telling, unlike with notes, which
    // reach the sender too.
    recordKnown404Route: async (route) => windows.tell({ channel: "daravor_dead_routes", message: route }, window),
  });
}
