/*
 * Names the few abilities of an open page that an inspection needs, and runs scripts in it so that
 * a failed reply becomes a rejection.
 */
import type { DevToolsSession } from "../../browser/page-session.ts";
import type { PageHands } from "../../page-driver/page-hands.ts";
import type { PageAnswers } from "../../views/page-answers.ts";

export interface InspectedView {
  readonly id: number;
  readonly hands: Pick<PageHands, "runScript">;
  readonly answers: Pick<PageAnswers, "list">;
  readonly session: DevToolsSession;
}

const pageScriptPatienceMs = 8000;

/** Rejects with the page's reason. */
export async function runIn<Result>({ hands }: InspectedView, world: "agent" | "page", script: string): Promise<Result> {
  const reply = await hands.runScript({ script, world, timeoutMs: pageScriptPatienceMs });
  if (!reply.ok) throw new Error(reply.error);
  // The type is only claimed: a caller that runs a script among the page's own has to check the
  // answer itself.
  return reply.result as Result;
}
