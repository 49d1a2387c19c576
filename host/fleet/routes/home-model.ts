/*
 * Gives a phone two routes to the models on this computer. One reports whether a chat model is
 * found and at which addresses the computer can be reached; the other streams a model's answer as
 * server-sent events. A question first waits for a slot in the shared queue, then runs the model,
 * and gives the slot back however the work ends. When the response closes, both the waiting and
 * the work are called off.
 */
import { once } from "node:events";
import type { ServerResponse } from "node:http";
import { gpuHealthPath, gpuInferPath, inferRequestSchema } from "#common/fleet/door-protocol.ts";
import { createId } from "#common/ids.ts";
import type { DoorEndpoints } from "#common/operations/fleet-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { readBody } from "../../bridge/programs/program-request.ts";
import type { GpuSlotQueue } from "../../local-models/gpu-slot-queue.ts";
import type { OllamaDaemon } from "../../local-models/ollama-daemon.ts";
import { sendJson, tell, type DoorRoute } from "../door/door-server.ts";

/** A question may bring pictures along. */
const largestQuestion = 20_000_000;
const longestWorkMs = 10 * 60_000;
/** Some tunnels end a connection on which nothing comes. */
const breathMs = 20_000;

/** A question goes before what a device does by itself afterwards. */
const priorities = { P0: "P1", P1: "P2" } as const;

interface HomeModelParts {
  ollama: OllamaDaemon;
  /** Shared with the studio's own windows. */
  slots: GpuSlotQueue;
  describe: () => { deviceName: string; endpoints: DoorEndpoints };
}

/** Lets the owner's phone think with this computer's graphics card. */
export function homeModelRoutes({ ollama, slots, describe }: HomeModelParts): DoorRoute[] {
  return [
    {
      methods: ["GET"], path: gpuHealthPath,
      async handle(_request, response) {
        // Without a model the answer is still a 200 with ok: true; only ollamaOnline is false and
        // residentModel "".
        const model = await ollama.findChatModel();
        const { deviceName, endpoints: { lanUrls, tailscaleUrls, tunnelUrl } } = describe();
        sendJson(response, { ok: true, ollamaOnline: model !== null, residentModel: model?.name ?? "", deviceName, endpoints: { lanUrls, tailscaleUrls, tunnelUrl } });
      },
    },
    {
      methods: ["POST"], path: gpuInferPath,
      async handle(request, response, peer) {
        const { data: asked } = inferRequestSchema.safeParse(await readBody(request, largestQuestion));
        if (!asked) return tell(response, 400, "This is no question for a model.");
        const hangUp = new AbortController();
        const requestId = createId("door", 8);
        // Must be set before the wait for a slot, so that a phone that leaves while queued gives
        // up its place. It also fires after a normal end.
        response.once("close", () => {
          hangUp.abort();
          slots.cancel(requestId, "device_gone");
        });
        const { ok, leaseId = "", queueWaitMs = 0 } = await slots.acquire({
          requestId, priority: priorities[asked.priority], callerLabel: "door", botId: "", workflowRole: "", leaseMaxHoldMs: longestWorkMs,
        }, peer);
        if (!ok) return tell(response, 503, "The graphics card is busy with other work.");
        try {
          await answer(response, asked, queueWaitMs, hangUp.signal);
        } catch (error) {
          // Once the headers are out, the status can't change any more: a broken connection is
          // then the only sign that the answer is incomplete.
          if (response.headersSent) response.destroy();
          else tell(response, 503, reasonOf(error));
        } finally {
          slots.release(leaseId);
        }
      },
    },
  ];

  async function answer(response: ServerResponse, { messages, maxTokens }: Parameters<OllamaDaemon["chat"]>[1], queueWaitMs: number, signal: AbortSignal): Promise<void> {
    const model = await ollama.findChatModel();
    if (!model) throw new Error("No model answers on this computer.");
    const startedAt = performance.now();
    // Awaited before the headers are written, so a model that fails to start still gives a 503
    // with its reason.
    const pieces = await ollama.chat(model, { messages, maxTokens }, signal);
    const write = (event: object) => response.write(`data: ${JSON.stringify(event)}\n\n`);
    response.writeHead(200, { "content-type": "text/event-stream", "cache-control": "no-store" }).flushHeaders();
    // A line that starts with a colon is a comment in an event stream, so readers skip it.
    const breath = setInterval(() => response.write(":\n\n"), breathMs);
    let isCutShort = false;
    try {
      for await (const { text: textChunk, ...piece } of pieces) {
        // Each piece sets the flag anew, so the last one decides. The wait for "drain" below takes
        // the signal, since a phone that hung up never drains.
        ({ isCutShort } = piece);
        // A slow phone shouldn't fill this computer's memory.
        if (textChunk && !write({ textChunk })) await once(response, "drain", { signal });
      }
    } finally {
      clearInterval(breath);
    }
    write({ done: true, model: model.name, queueWaitMs, inferenceMs: Math.round(performance.now() - startedAt), ...(isCutShort && { isCutShort }) });
    response.end();
  }
}
