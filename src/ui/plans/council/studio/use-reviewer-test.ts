/*
 * Runs a reviewer's connection test within the shared test-run state and words the result for
 * display.
 */
import { useTestRun } from "../../../docks/settings/providers/use-test-run.ts";
import { levelNames } from "../council-words.ts";
import { testReviewerConnection, type ReviewerConnection } from "./test-reviewer-connection.ts";

export function useReviewerTest() {
  const { state, run } = useTestRun();

  async function test(connection: ReviewerConnection): Promise<void> {
    await run(async (signal) => {
      const { ok, message, modelId, thinkingLevel, latencyMs } = await testReviewerConnection(connection, signal);
      // Added to a success only, as in "1.8 s" for 1840 ms; a failure shows its message alone.
      const figures = `${modelId} · ${levelNames[thinkingLevel].short} reasoning · ${(latencyMs / 1000).toFixed(1)} s`;
      return { success: ok, message: ok ? `${message} ${figures}` : message };
    });
  }

  return { state, test };
}
