import { parseJson } from "#common/text/parse-json.ts";

/** The lines of a text that is still coming in. Stopping early ends the request. */
export async function* readLines(body: ReadableStream<Uint8Array>): AsyncGenerator<string, void, undefined> {
  const reader = body.getReader();
  const decoder = new TextDecoder();
  let unfinished = "";
  try {
    let isDone = false;
    while (!isDone) {
      const { done, value } = await reader.read();
      isDone = done;
      const lines = decoder.decode(value, { stream: !done }).split("\n");
      const rest = lines.pop() ?? "";
      for (const line of lines) {
        yield withoutReturn(unfinished + line);
        unfinished = "";
      }
      unfinished += rest;
    }
    if (unfinished) yield withoutReturn(unfinished);
  } finally {
    reader.cancel().catch(() => {});
  }
}

/**
 * The JSON of each line, whether the service sends an event stream or newline-delimited JSON. Whatever
 * else such streams hold, such as comments and event names, is no JSON and left out. `onEnd` hears of "[DONE]".
 */
export async function* readJsonLines(body: ReadableStream<Uint8Array>, onEnd = () => {}): AsyncGenerator<unknown, void, undefined> {
  for await (const line of readLines(body)) {
    const text = line.replace(/^\s*data:/, "");
    if (text.trim() === "[DONE]") onEnd();
    const value = parseJson(text);
    if (value !== undefined) yield value;
  }
}

function withoutReturn(line: string): string {
  return line.endsWith("\r") ? line.slice(0, -1) : line;
}
