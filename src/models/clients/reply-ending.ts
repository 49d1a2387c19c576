import { withClosedFence } from "#common/text/code-fence.ts";
import type { ModelCall, ModelReply } from "./model-call.ts";
import { ProviderError } from "./provider-request.ts";

/** The providers' words for it. */
const lengthReason = /^(?:length|max_tokens|model_context_window_exceeded)$/i;
const refusalReason = /^(?:refusal|content_filter|safety|prohibited_content|blocklist|spii|recitation)$/i;

/** Raises for a reply that the provider has not brought to its end. */
export function checkEnding({ provider, reply: { endReason } }: Pick<ModelCall, "provider" | "reply">): void {
  if (!endReason) throw new ProviderError(`${provider.name}: The connection closed before the reply was complete.`);
  if (refusalReason.test(endReason)) throw new ProviderError(`${provider.name} refused the request (${endReason}).`);
}

/** An answer that `isCutShort`, as the owner reads it. */
export function endCutShort(answer: string): string {
  return `${withClosedFence(answer)}\n\n*The answer was longer than the model may write, and ends here.*`;
}

/** The model would have written on, but a reply can't be longer. */
export function isCutShort({ endReason = "" }: ModelReply): boolean {
  return lengthReason.test(endReason);
}
