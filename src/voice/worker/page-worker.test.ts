/*
 * Tests `PageWorker` with fake timers and a fake `Worker` that records request IDs and answers
 * only when told to. Each start lands in `started`, so a test can address the first worker and the
 * one that replaces it.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { PageWorker, type PageWorkerMessage, type PageWorkerRequest } from "./page-worker.ts";

const started: FakeWorker[] = [];

class FakeWorker {
  readonly ids: number[] = [];
  isTerminated = false;
  onmessage = (_event: { data: PageWorkerMessage<string> }): void => {};
  onerror = (_event: { message: string }): void => {};

  postMessage({ requestId }: PageWorkerRequest<string>): void {
    this.ids.push(requestId);
  }

  /**
   * The index counts the requests this worker has received, so answers can come in another order
   * than the questions.
   */
  answer(index: number, answer: string): void {
    this.onmessage({ data: { type: "result", requestId: this.ids[index] ?? 0, answer } });
  }

  terminate(): void {
    this.isTerminated = true;
  }
}

let isInUse = false;
let worker: PageWorker<string, string>;
beforeEach(() => {
  vi.useFakeTimers();
  started.length = 0;
  isInUse = false;
  worker = new PageWorker({
    name: "Whisper worker", idleMs: 60_000, isInUse: () => isInUse, onStatus() {}, onEnded() {},
    start() {
      const made = new FakeWorker();
      started.push(made);
      return made as unknown as Worker;
    },
  });
});
afterEach(() => void vi.useRealTimers());

it("gives each its own answer, and its memory back once nobody needs it", async () => {
  const answers = [worker.ask("one"), worker.ask("two")];
  const [first] = started;
  // Longer than the idle time of 60 s, yet nothing may end: two callers still wait, and the hang
  // limit is 120 s.
  await vi.advanceTimersByTimeAsync(61_000);
  first?.answer(1, "second");
  first?.answer(0, "first");
  expect(await Promise.all(answers)).toEqual(["first", "second"]);

  isInUse = true;
  // The idle timer fires at 60 s, finds the worker in use and starts over. It fires again at 120
  // s, so the worker is alive at 119 s and gone at 121 s.
  await vi.advanceTimersByTimeAsync(119_000);
  isInUse = false;
  expect(first?.isTerminated).toBe(false);
  await vi.advanceTimersByTimeAsync(2000);
  expect(first?.isTerminated).toBe(true);
});

it.each([
  ["released", () => worker.end("released to free RAM"), "Whisper worker released to free RAM"],
  ["broken", () => started[0]?.onerror({ message: "out of memory" }), "Whisper worker error: out of memory"],
  ["hung", () => vi.advanceTimersByTimeAsync(120_000), "Whisper worker hung"],
])("lets nobody wait for one that is %s, and starts another", async (_how, end, reason) => {
  const failures = Promise.allSettled([worker.ask("one"), worker.ask("two")]);
  await end();
  expect((await failures).map((failure) => failure.status === "rejected" && String(failure.reason))).toEqual([`Error: ${reason}`, `Error: ${reason}`]);
  const answer = worker.ask("three");
  // The second worker has received only this request, hence index 0, although its request ID is 3.
  started[1]?.answer(0, "third");
  expect(await answer).toBe("third");
});
