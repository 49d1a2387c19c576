import { useEffect, useRef, useState } from "react";
import type { ConnectionTestState } from "../../../docks/settings/providers/use-connection-test.ts";
import { levelNames } from "../council-words.ts";
import { testReviewerConnection, type ReviewerConnection } from "./test-reviewer-connection.ts";

/** One test at a time; what an earlier one still answers is dropped. */
export function useReviewerTest() {
  const [state, setState] = useState<ConnectionTestState>({ loading: false });
  const running = useRef<AbortController>(null);
  useEffect(() => () => running.current?.abort(), []);

  async function test(connection: ReviewerConnection): Promise<void> {
    running.current?.abort();
    const { signal } = (running.current = new AbortController());
    setState({ loading: true });
    const { ok, message, modelId, thinkingLevel, latencyMs } = await testReviewerConnection(connection, signal);
    const figures = `${modelId} · ${levelNames[thinkingLevel].short} reasoning · ${(latencyMs / 1000).toFixed(1)} s`;
    if (!signal.aborted) setState({ loading: false, success: ok, message: ok ? `${message} ${figures}` : message });
  }

  return { state, test };
}
