/*
 * Feeds byte streams cut into pieces to both line readers, and checks that it makes no difference
 * where the cuts fall and that stopping early cancels the stream.
 */
import { expect, it, vi } from "vitest";
import { readJsonLines, readLines } from "./line-reader.ts";

function streamOf(bytes: Uint8Array, chunkSize: number, onCancel = () => {}): ReadableStream<Uint8Array> {
  let sent = 0;
  return new ReadableStream({
    pull(controller) {
      if (sent >= bytes.length) return controller.close();
      // The start is read before `sent` moves on, so the pieces follow each other without a gap.
      controller.enqueue(bytes.slice(sent, sent += chunkSize));
    },
    cancel: onCancel,
  });
}

async function collect<Item>(items: AsyncIterable<Item>): Promise<Item[]> {
  const list: Item[] = [];
  for await (const item of items) list.push(item);
  return list;
}

/**
 * Holds what the readers must cope with: no blank after "data:", a carriage return, broken JSON, a
 * bare JSON line, and a last line without a line feed.
 */
const eventStream = [
  ": keep-alive", "event: delta", 'data: {"text":"Grüße 😀"}', "", 'data:{"text":"two"}\r', "data:", "data: {broken",
  '{"text":"no event stream"}', "data: [DONE]", "", 'data: {"text":"no line feed"}',
].join("\n");

// Pieces of 1 to 3 bytes cut through "😀", which takes four in UTF-8, so the decoder must keep an
// unfinished letter for the next piece.
it.each([1, 2, 3, 7, 1000])("reads the same lines and values in pieces of %i bytes", async (chunkSize) => {
  const bytes = new TextEncoder().encode(eventStream);
  expect(await collect(readLines(streamOf(bytes, chunkSize)))).toEqual(eventStream.replace("\r", "").split("\n"));
  expect(await collect(readJsonLines(streamOf(bytes, chunkSize)))).toEqual([
    { text: "Grüße 😀" }, { text: "two" }, { text: "no event stream" }, { text: "no line feed" },
  ]);
});

it("ends the request when the reader stops early", async () => {
  const onCancel = vi.fn();
  for await (const line of readLines(streamOf(new TextEncoder().encode("one\ntwo\nthree\n"), 5, onCancel))) {
    expect(line).toBe("one");
    // Leaving the loop runs the generator's finally block, which cancels the stream.
    break;
  }
  expect(onCancel).toHaveBeenCalledOnce();
});
