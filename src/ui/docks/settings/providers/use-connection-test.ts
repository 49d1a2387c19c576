import { useEffect, useRef, useState } from "react";
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import type { AppSettings, ProviderId } from "#settings/app-settings.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";
import { loadSettings } from "#settings/settings-store.ts";

/** A local model may first have to be read from the disk. */
const patienceMs = { cloud: 30_000, local: 120_000 };

interface ConnectionTestResult {
  success: boolean;
  message: string;
}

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

/** Asks the provider for one word. `signal` ends it without a result worth showing. */
async function testProviderConnection(
  providerId: ProviderId, settings: AppSettings, signal: AbortSignal,
): Promise<ConnectionTestResult> {
  const { streamChatCompletion } = await import("#models/clients/stream-chat-completion.ts");
  const model = settings.providers[providerId].defaultModel || ProviderCatalog[providerId].defaultModel;
  const question = { id: "test", role: "user" as const, content: 'Reply with the single word: "READY"', timestamp: Date.now() };
  const limitMs = patienceMs[providerId === "local" ? "local" : "cloud"];
  const limit = AbortSignal.timeout(limitMs);
  const reply = await streamChatCompletion(
    [question], settings, providerId, model, { onChunk: () => {} }, AbortSignal.any([signal, limit]),
  );
  if (reply.ok) return { success: true, message: `Connected successfully! Response: "${reply.text.trim() || "OK"}"` };
  const error = limit.aborted
    ? `No response from ${ProviderCatalog[providerId].name} within ${limitMs / 1000} seconds.`
    : reply.error || "Connection test failed.";
  // Some providers repeat the key that they refuse.
  return { success: false, message: scrubSensitiveText(error).scrubbedText };
}
