import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import type { AppSettings, ProviderId } from "#settings/app-settings.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { useTestRun, type ConnectionTestResult } from "./use-test-run.ts";

/** A local model may first have to be read from the disk. */
const patienceMs = { cloud: 30_000, local: 120_000 };
/** Who wants to be left alone for longer says so, and the owner reads it. */
const longestBusyMs = 5000;

/** Its `test` answers null when another one or a reset came in between. */
export function useConnectionTest() {
  const { state, run, reset } = useTestRun();
  const test = (providerId: ProviderId, settings = loadSettings()) => run((signal) => testProviderConnection(providerId, settings, signal));
  return { state, test, reset };
}

/** Asks the provider for one word. `signal` ends it without a result worth showing. */
async function testProviderConnection(
  providerId: ProviderId, settings: AppSettings, signal: AbortSignal,
): Promise<ConnectionTestResult> {
  const [{ streamChatCompletion }, { askWhileBusy }] = await Promise.all([
    import("#models/clients/stream-chat-completion.ts"), import("#models/clients/busy-service.ts"),
  ]);
  const model = settings.providers[providerId].defaultModel || ProviderCatalog[providerId].defaultModel;
  const question = { id: "test", role: "user" as const, content: 'Reply with the single word: "READY"', timestamp: Date.now() };
  const limitMs = patienceMs[providerId === "local" ? "local" : "cloud"];
  const limit = AbortSignal.timeout(limitMs);
  const ending = AbortSignal.any([signal, limit]);
  const ask = () => streamChatCompletion([question], settings, providerId, model, { onChunk: () => {} }, ending);
  const reply = await askWhileBusy(ask, { signal: ending, longestMs: longestBusyMs });
  if (reply.ok) return { success: true, message: `Connected successfully! Response: "${reply.text.trim() || "OK"}"` };
  const error = limit.aborted
    ? `No response from ${ProviderCatalog[providerId].name} within ${limitMs / 1000} seconds.`
    : reply.error || "Connection test failed.";
  // Some providers repeat the key that they refuse.
  return { success: false, message: scrubSensitiveText(error).scrubbedText };
}
