import { useEffect, useRef, useState } from "react";

export interface ConnectionTestResult {
  success: boolean;
  message: string;
}

export interface ConnectionTestState extends Partial<ConnectionTestResult> {
  loading: boolean;
}

/** One test at a time; what an earlier one still answers is dropped. */
export function useTestRun() {
  const [state, setState] = useState<ConnectionTestState>({ loading: false });
  const running = useRef<AbortController>(null);
  useEffect(() => () => running.current?.abort(), []);

  function reset(): void {
    running.current?.abort();
    setState({ loading: false });
  }

  /** Null when another test or a reset came in between. */
  async function run(test: (signal: AbortSignal) => Promise<ConnectionTestResult>): Promise<ConnectionTestResult | null> {
    reset();
    const { signal } = (running.current = new AbortController());
    setState({ loading: true });
    const result = await test(signal);
    if (signal.aborted) return null;
    setState({ loading: false, ...result });
    return result;
  }

  return { state, run, reset };
}
