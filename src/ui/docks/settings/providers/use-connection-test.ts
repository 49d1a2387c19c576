import { useEffect, useRef, useState } from "react";
import type { ProviderId } from "#settings/app-settings.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { testProviderConnection, type ConnectionTestResult } from "./connection-test.ts";

export interface ConnectionTestState extends Partial<ConnectionTestResult> {
  loading: boolean;
}

/** One test at a time; what an earlier one still answers is dropped. */
export function useConnectionTest() {
  const [state, setState] = useState<ConnectionTestState>({ loading: false });
  const running = useRef<AbortController>(null);
  useEffect(() => () => running.current?.abort(), []);

  function reset(): void {
    running.current?.abort();
    setState({ loading: false });
  }

  /** Null when another test or a reset came in between. */
  async function test(providerId: ProviderId, settings = loadSettings()): Promise<ConnectionTestResult | null> {
    reset();
    const { signal } = (running.current = new AbortController());
    setState({ loading: true });
    const result = await testProviderConnection(providerId, settings, signal);
    if (signal.aborted) return null;
    setState({ loading: false, ...result });
    return result;
  }

  return { state, test, reset };
}
