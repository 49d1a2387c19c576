import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { askReviewer } from "#models/clients/ask-reviewer.ts";
import type { ThinkingLevel } from "#models/clients/thinking-level.ts";
import { askSeat } from "#plans/council/seats/ask-seat.ts";
import type { ProviderId } from "#settings/app-settings.ts";

type OwnServer = "lan_ollama" | "self_hosted_openai";

/** A provider with a key that needn't be stored yet, or a server of the owner's as it stands in his choices. */
export type ReviewerConnection = { modelId: string; thinkingLevel: ThinkingLevel } & (
  | { provider: ProviderId; apiKey: string; baseUrl: string }
  | { provider: OwnServer }
);

interface ReviewerConnectionTestResult {
  ok: boolean;
  latencyMs: number;
  modelId: string;
  thinkingLevel: ThinkingLevel;
  message: string;
}

/** A local model may first have to be read from the disk. */
const patienceMs = 120_000;
const system = "You are tested for your connection.";
const prompt = 'Reply with the single word: "READY"';

/** Asks the reviewer for one word. */
export async function testReviewerConnection(connection: ReviewerConnection, signal: AbortSignal): Promise<ReviewerConnectionTestResult> {
  const { modelId, thinkingLevel } = connection;
  const startedAt = performance.now();
  const limit = AbortSignal.timeout(patienceMs);
  const answer = await ask(connection, AbortSignal.any([signal, limit]));
  const latencyMs = Math.round(performance.now() - startedAt);
  if (answer.ok) return { ok: true, latencyMs, modelId, thinkingLevel, message: "Connected." };
  const error = limit.aborted ? `No response within ${patienceMs / 1000} seconds.` : answer.error || "Connection test failed.";
  // Some providers repeat the key that they refuse.
  return { ok: false, latencyMs, modelId, thinkingLevel, message: scrubSensitiveText(error).scrubbedText };
}

function ask(connection: ReviewerConnection, signal: AbortSignal): Promise<{ ok: boolean; error?: string }> {
  const { modelId, thinkingLevel } = connection;
  if ("apiKey" in connection) {
    const { provider, apiKey, baseUrl } = connection;
    // Of a busy service, he hears that at once.
    return askReviewer({ provider, apiKey, baseUrl, model: modelId, thinkingLevel, system, prompt, patienceMs: 0, signal });
  }
  const target = { id: connection.provider, label: modelId, backend: connection.provider, modelId, thinkingLevel };
  return askSeat({ target, system, messages: [{ role: "user", content: prompt }], signal });
}
