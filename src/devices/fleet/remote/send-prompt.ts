import { z } from "zod";
import { promptLineSchema, type PromptRequest } from "#common/fleet/door-protocol.ts";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import { readJsonLines } from "#platform/http/line-reader.ts";
import type { FleetCore, RemotePromptWork } from "../fleet-types.ts";
import { pauseUntilOnline } from "./pause-until-online.ts";
import { askPeer, openPromptLines, refusalOf } from "./peer-calls.ts";

/** About a minute, of the time in which the page is awake: a phone's screen may lock while the computer works. */
const pausesMs = [0, 500, 1000, 2000, 4000, 8000, 8000, 8000, 8000, 8000, 8000];

/** Runs a prompt on the device, and comes back to it when the connection breaks off. */
export async function sendPrompt(core: FleetCore, target: FleetDevice, given: PromptRequest, { signal, onQuestion, onBreak }: RemotePromptWork): Promise<string> {
  const { promptId, prompt } = given;
  const questions = new Map<string, AbortController>();
  const stop = () => void askPeer(core, target, "stop-prompt", z.unknown(), { body: { promptId }, isForDoor: true });
  signal?.addEventListener("abort", stop, { once: true });

  function ask(questionId: string, text: string): void {
    if (questions.has(questionId)) return;
    const over = new AbortController();
    questions.set(questionId, over);
    void onQuestion?.(text, over.signal).then((isApproved) => {
      if (!over.signal.aborted) void askPeer(core, target, "answer-question", z.unknown(), { body: { questionId, isApproved }, isForDoor: true });
    });
  }

  /** The reply, or null when the connection breaks off. */
  async function listen(body: ReadableStream<Uint8Array>): Promise<string | null> {
    const lines = readJsonLines(body)[Symbol.asyncIterator]();
    for (;;) {
      const next = await lines.next().catch(() => null);
      if (!next || next.done) return null;
      const { data: line } = promptLineSchema.safeParse(next.value);
      if (line?.type === "done") return line.reply;
      if (line?.type === "failed") throw new Error(line.error);
      if (line?.type === "question-over") questions.get(line.questionId)?.abort();
      if (line?.type === "question") ask(line.questionId, line.text);
    }
  }

  try {
    let answer = await openPromptLines(core, target, given, signal);
    if (!answer.ok) throw new Error(await refusalOf(answer));
    for (let tries = 0; tries < pausesMs.length; tries += 1) {
      if (answer.ok) {
        const reply = await listen(answer.response.body ?? new ReadableStream());
        if (reply !== null) return reply;
        tries = 0;
        onBreak?.(true);
      } else if (answer.reason === "status") throw new Error(await refusalOf(answer));
      signal?.throwIfAborted();
      await pauseUntilOnline(pausesMs[tries] ?? 0, signal);
      answer = await openPromptLines(core, target, { promptId, isResumed: true, prompt }, signal);
      if (answer.ok) onBreak?.(false);
    }
    throw new Error("The connection broke off. The work may have gone on there: look before you send this again.");
  } finally {
    signal?.removeEventListener("abort", stop);
    for (const over of questions.values()) over.abort();
  }
}
