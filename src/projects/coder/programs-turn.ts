import { reasonOf } from "#common/text/reason-of.ts";
import { projectHub } from "../hub/project-hub.ts";

/** The program may write in the project from now on, unless it can't be told of its work. */
export async function withProgramsTurn(handOver: Parameters<typeof projectHub.acquireTurnBatonForCodingAgent>[0], tell: () => Promise<void>): Promise<void> {
  await projectHub.acquireTurnBatonForCodingAgent(handOver);
  try {
    await tell();
  } catch (error) {
    // Else the studio would wait for a program that knows of nothing, and at last undo its work.
    await projectHub.forceReclaimTurnBaton(handOver.projectId, `The task was not sent: ${reasonOf(error)}`);
    throw error;
  }
}
