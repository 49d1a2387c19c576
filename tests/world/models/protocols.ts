/*
 * Turns a scripted reply into the text that each provider would send, without touching a
 * connection. For a stream the caller writes the start, if there is one, then one text for each
 * piece, then the end, which carries the stop reason and token counts where the protocol has them.
 * Errors are plain JSON bodies, to be sent in place of a stream. Gemini and Ollama also have
 * functions for a whole reply, built from the same last piece as their streams.
 */
import type { ScriptedReply } from "./reply-script.ts";

/** How one provider writes a streamed reply, line by line. */
export interface Protocol {
  contentType: string;
  /**
   * Left out where a stream begins with its first piece; of the providers below, only Claude has
   * one.
   */
  start?(reply: ScriptedReply): string;
  piece(text: string): string;
  end(reply: ScriptedReply): string;
  error(message: string): string;
}

/**
 * The empty line ends a server-sent event; without it a reader would join the event with the next.
 */
const event = (data: unknown) => `data: ${JSON.stringify(data)}\n\n`;
/**
 * The type stands twice, in the `event:` line and in the data, so a reader may go by either.
 */
const namedEvent = (type: string, data: object) => `event: ${type}\n${event({ type, ...data })}`;
const line = (data: unknown) => `${JSON.stringify(data)}\n`;

/**
 * With 20 tokens in and 5 out, the total is 25.
 */
function geminiUsage(reply: ScriptedReply) {
  return {
    promptTokenCount: reply.inputTokens,
    candidatesTokenCount: reply.outputTokens,
    totalTokenCount: reply.inputTokens + reply.outputTokens,
  };
}

/**
 * Without a finish reason the key is undefined, and `JSON.stringify` drops it, so pieces in the
 * middle of a stream don't carry it.
 */
const geminiPiece = (text: string, finishReason?: string) => ({
  candidates: [{ content: { role: "model", parts: [{ text }] }, finishReason }],
});
/**
 * At the end of a stream the text is empty, as the pieces have gone out before; a whole reply
 * passes all its text here.
 */
const lastGeminiPiece = (reply: ScriptedReply, text = "") => ({
  ...geminiPiece(text, reply.isCutShort ? "MAX_TOKENS" : "STOP"),
  usageMetadata: geminiUsage(reply),
});

const lastOllamaPiece = (reply: ScriptedReply, content: string) => ({
  message: { role: "assistant", content },
  done: true,
  done_reason: reply.isCutShort ? "length" : "stop",
  prompt_eval_count: reply.inputTokens,
  eval_count: reply.outputTokens,
});

export const protocols = {
  gateway: {
    contentType: "text/event-stream",
    piece: (textChunk) => event({ textChunk }),
    // The gateway reports its usage in Gemini's form, but no stop reason, so a reply that was cut
    // short looks like any other.
    end: (reply) => event({ done: true, usageMetadata: geminiUsage(reply) }),
    error: (error) => JSON.stringify({ ok: false, error }),
  },
  claude: {
    contentType: "text/event-stream",
    start: (reply) => namedEvent("message_start", { message: { role: "assistant", usage: { input_tokens: reply.inputTokens } } }),
    piece: (text) => namedEvent("content_block_delta", { index: 0, delta: { type: "text_delta", text } }),
    // The input tokens went out with `message_start`; the output tokens and the stop reason follow
    // here, before the event that closes the message.
    end: (reply) =>
      namedEvent("message_delta", {
        delta: { stop_reason: reply.isCutShort ? "max_tokens" : "end_turn" }, usage: { output_tokens: reply.outputTokens },
      }) +
      namedEvent("message_stop", {}),
    error: (message) => JSON.stringify({ type: "error", error: { type: "api_error", message } }),
  },
  openai: {
    contentType: "text/event-stream",
    piece: (content) => event({ choices: [{ index: 0, delta: { content } }] }),
    // Three steps in this order: the stop reason, the usage with empty `choices`, and a closing
    // mark that isn't JSON and must not be parsed.
    end: (reply) =>
      event({ choices: [{ index: 0, delta: {}, finish_reason: reply.isCutShort ? "length" : "stop" }] }) +
      event({ choices: [], usage: { prompt_tokens: reply.inputTokens, completion_tokens: reply.outputTokens } }) +
      "data: [DONE]\n\n",
    error: (message) => JSON.stringify({ error: { message } }),
  },
  gemini: {
    contentType: "text/event-stream",
    piece: (text) => event(geminiPiece(text)),
    end: (reply) => event(lastGeminiPiece(reply)),
    error: (message) => JSON.stringify({ error: { code: 400, message } }),
  },
  ollama: {
    contentType: "application/x-ndjson",
    piece: (content) => line({ message: { role: "assistant", content }, done: false }),
    end: (reply) => line(lastOllamaPiece(reply, "")),
    error: (error) => JSON.stringify({ error }),
  },
} satisfies Record<string, Protocol>;

/**
 * `satisfies` checks the table but keeps its exact keys, so a provider added there joins this
 * type, and tables keyed by it, such as `chatPaths`, must then name it too.
 */
export type ProviderName = keyof typeof protocols;

/** Gemini's reply to a request that isn't streamed. */
export function wholeGeminiReply(reply: ScriptedReply): string {
  // A reply with a picture leaves out its text pieces and finishes with "STOP", even if it is
  // marked as cut short.
  if (!reply.picture) return JSON.stringify(lastGeminiPiece(reply, reply.pieces.join("")));
  const parts = [{ inlineData: { mimeType: "image/jpeg", data: reply.picture } }];
  return JSON.stringify({ candidates: [{ content: { role: "model", parts }, finishReason: "STOP" }], usageMetadata: geminiUsage(reply) });
}

/** Ollama's reply to a request with `stream` false. */
export function wholeOllamaReply(reply: ScriptedReply): string {
  return JSON.stringify(lastOllamaPiece(reply, reply.pieces.join("")));
}
