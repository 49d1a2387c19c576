import { estimateTokens, tokenUsageMeter } from "#models/metering/token-usage-meter.ts";
import type { ProviderId } from "#settings/app-settings.ts";

interface Exchange {
  systemPrompt: string;
  userPrompt: string;
  raw: string;
}

/** Books a short question to a model; the texts count where the provider gave no numbers. */
export function meterAnswer(
  provider: ProviderId, model: string, { systemPrompt, userPrompt, raw }: Exchange, inputTokens?: number, outputTokens?: number,
): void {
  tokenUsageMeter.recordAuxiliaryUsage({
    provider,
    model,
    inputTokens: inputTokens ?? estimateTokens(systemPrompt + userPrompt),
    outputTokens: outputTokens ?? estimateTokens(raw),
  });
}
