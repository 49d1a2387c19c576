/*
 * Sends a conversation to Claude's messages endpoint and feeds the streamed events into
 * `call.reply`. The request is built from three helpers: one for the messages with their pictures,
 * one for length and thinking, one for the system blocks. A refused request rejects before
 * anything is read. After that the event type decides what happens: the start brings input counts,
 * content deltas bring thoughts and text, and the message delta brings the output count and the
 * stop reason.
 */
import { z } from "zod";
import type { ModelCall } from "./model-call.ts";
import { lenient, ProviderError, readReplyEvents, refusalOf, sendToProvider } from "./provider-request.ts";
import type { RequestMessage } from "./request-messages.ts";

const defaultMaxTokens = 4096;
/** Thoughts count among a reply's tokens: the text needs room behind them. */
const thinkingTokens = { low: 2000, medium: 8000, high: 24_000 };
/**
 * Added on top of the thinking budget, so `medium` asks for 8000 + 12,000 = 20,000 tokens at most.
 */
const tokensBehindThoughts = 12_000;

const count = lenient(z.number());
const usage = lenient(z.object({
  input_tokens: count,
  cache_read_input_tokens: count,
  cache_creation_input_tokens: count,
  output_tokens: count,
}));
const eventSchema = z.object({
  type: z.string(),
  message: lenient(z.object({ usage })),
  usage,
  delta: lenient(z.object({ text: lenient(z.string()), thinking: lenient(z.string()), stop_reason: lenient(z.string()) })),
});

export async function streamClaudeMessages(call: ModelCall): Promise<void> {
  const { baseUrl, apiKey, model, messages, context, reply } = call;
  const response = await sendToProvider(call, {
    address: `${baseUrl}/v1/messages`,
    headers: {
      "x-api-key": apiKey,
      "anthropic-version": "2023-06-01",
      "dangerously-allow-browser": "true",
      // Without it a page that calls on its own is refused.
      "anthropic-dangerous-direct-browser-access": "true",
    },
    body: {
      model,
      messages: messages.map(toClaudeMessage),
      ...lengthOf(call),
      stream: true,
      system: systemBlocks(context),
    },
  });
  if (!response.ok) throw await refusalOf(call, response);
  if (!response.body) throw new ProviderError("No response body received from Claude.");

  for await (const event of readReplyEvents(call, response, eventSchema)) {
    if (event.type === "message_start") reply.count(inputCounts(event.message?.usage));
    if (event.type === "message_delta") {
      // A count of 0 is passed on as undefined, like a missing one, so it isn't taken for an exact
      // count.
      reply.count({ exactOutputTokens: event.usage?.output_tokens || undefined });
      reply.end(event.delta?.stop_reason);
    }
    // A delta carries a thought or a piece of text; the field that is missing goes on as
    // undefined.
    if (event.type === "content_block_delta") {
      reply.think(event.delta?.thinking);
      reply.add(event.delta?.text);
    }
  }
}

/** Claude takes no temperature while it thinks. */
function lengthOf({ thinking, settings }: ModelCall) {
  // Without thinking, the owner's own limit holds, and a limit of 0 or none falls back to the
  // default. With thinking, that setting is left aside, since the limit has to be larger than the
  // budget.
  if (!thinking) return { max_tokens: settings.maxTokens || defaultMaxTokens, temperature: settings.temperature };
  const budget = thinkingTokens[thinking];
  return { max_tokens: budget + tokensBehindThoughts, thinking: { type: "enabled", budget_tokens: budget } };
}

/** `input_tokens` leaves out what was read from the cache or written into it. */
function inputCounts({ input_tokens = 0, cache_read_input_tokens = 0, cache_creation_input_tokens = 0 }: z.infer<typeof usage> = {}) {
  // With 200 fresh tokens, 5000 read from the cache and 300 written into it, the input is 5500 and
  // the cached part 5000. A sum of 0 means that nothing was reported, and becomes undefined.
  return {
    exactInputTokens: input_tokens + cache_read_input_tokens + cache_creation_input_tokens || undefined,
    cachedInputTokens: cache_read_input_tokens,
  };
}

function toClaudeMessage({ role, text, images }: RequestMessage) {
  // A message without pictures stays a plain string; otherwise the pictures come first and the
  // text that speaks of them last.
  if (images.length === 0) return { role, content: text };
  const pictures = images.map(({ mediaType, data }) => ({
    type: "image", source: { type: "base64", media_type: mediaType, data },
  }));
  return { role, content: [...pictures, { type: "text", text }] };
}

/** Only what stays the same from step to step is worth a place in the provider's cache. */
function systemBlocks({ systemPrompt, dynamicContext }: ModelCall["context"]) {
  if (!systemPrompt) return undefined;
  // The cache mark covers everything up to its own block. The changing context therefore has to
  // stand behind it: placed in front, it would spoil the cached part at each change.
  const stable = { type: "text", text: systemPrompt, cache_control: { type: "ephemeral" } };
  return dynamicContext ? [stable, { type: "text", text: dynamicContext }] : [stable];
}
