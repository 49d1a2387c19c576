import { z } from "zod";
import { promptLineSchema, type PeerPath, type PromptRequest } from "#common/fleet/door-protocol.ts";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import { readJsonLines } from "#platform/http/line-reader.ts";
import type { FleetCore, RemotePromptWork } from "../fleet-types.ts";
import { pauseUntilOnline } from "./pause-until-online.ts";
import { askPeer, openPromptLines, refusalOf } from "./peer-calls.ts";
import { promptFollower } from "./prompt-follower.ts";
import { sendInOrder } from "./send-in-order.ts";

const pausesMs = [200, 500, 1000, 2000, 4000, 8000, 8000, 8000, 8000, 8000, 8000];
/** The work goes on meanwhile, and the computer keeps its answer for a day. */
const laterPauseMs = 15_000;
const mostTries = (24 * 3_600_000) / laterPauseMs;

/** A host that was started anew: the studio's window is about to come back to it. */
const notOpen = 503;

/** No door answers there. */
export class OutOfReach extends Error {}

/** Runs a prompt on the device, and comes back to it when the connection breaks off. */
export async function sendPrompt(core: FleetCore, target: FleetDevice, given: PromptRequest, work: RemotePromptWork): Promise<string> {
  const { promptId, prompt } = given;
  const { signal, onBreak, onUnsent } = work;
  const open = () => openPromptLines(core, target, given, signal);
  const tell = (path: PeerPath, body: object) => tellDoor(core, target, path, body);
  const follower = promptFollower(work, (answer) => void tell("answer-question", answer));
  const stop = () => void tell("stop-prompt", { promptId });
  signal?.addEventListener("abort", stop, { once: true });

  /** The reply, or null when the connection breaks off. */
  async function listen(body: ReadableStream<Uint8Array>): Promise<string | null> {
    const lines = readJsonLines(body)[Symbol.asyncIterator]();
    for (;;) {
      const next = await lines.next().catch(() => null);
      if (!next || next.done) return null;
      const reply = follower.take(promptLineSchema.safeParse(next.value).data);
      if (reply !== null) return reply;
    }
  }

  try {
    let answer = await (onUnsent && !given.isResumed ? sendInOrder(open, onUnsent, signal) : open());
    if (!answer.ok && !given.isResumed) throw new (answer.reason === "network" ? OutOfReach : Error)(await refusalOf(answer));
    for (let tries = 0; tries < mostTries; tries += 1) {
      if (answer.ok) {
        work.onSent?.();
        const reply = await listen(answer.response.body ?? new ReadableStream());
        if (reply !== null) return reply;
        tries = 0;
        onBreak?.(true);
      } else if (answer.reason === "status" && answer.response.status !== notOpen) throw new Error(await refusalOf(answer));
      signal?.throwIfAborted();
      await pauseUntilOnline(pausesMs[tries] ?? laterPauseMs, signal);
      answer = await openPromptLines(core, target, { promptId, isResumed: true, prompt }, signal);
      if (answer.ok) onBreak?.(false);
    }
    throw new Error("The connection broke off. The work may have gone on there: look before you send this again.");
  } finally {
    signal?.removeEventListener("abort", stop);
    follower.end();
  }
}

/** Also when the connection has just broken off. */
async function tellDoor(core: FleetCore, target: FleetDevice, path: PeerPath, body: object): Promise<void> {
  for (const pauseMs of pausesMs) {
    const answer = await askPeer(core, target, path, z.unknown(), { body, isForDoor: true });
    if (answer.ok || answer.mustPair) return;
    await pauseUntilOnline(pauseMs);
  }
}
