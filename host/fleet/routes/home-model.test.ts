/*
 * Tests how a paired device uses this computer's model through the door, from the health report
 * and the streamed answer to the release of the graphics card. Each test gets its own model
 * servers, slot queue and paired studio, and they are closed afterwards. The scripted model notes
 * its requests, so the tests can check both what the device receives and what the model was asked.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { doorTokenHeader, gpuHealthPath, gpuInferPath } from "#common/fleet/door-protocol.ts";
import { startModelServers, type ModelServers } from "../../../tests/world/models/model-servers.ts";
import { GpuSlotQueue } from "../../local-models/gpu-slot-queue.ts";
import { OllamaDaemon } from "../../local-models/ollama-daemon.ts";
import { DoorForTests, withToken } from "../../../tests/world/studio-door.ts";
import { homeModelRoutes } from "./home-model.ts";

let models: ModelServers;
let slots: GpuSlotQueue;
let studio: DoorForTests;
let token: string;
let ollama: OllamaDaemon;

beforeEach(async () => {
  // Comes first, because the daemon below needs the address of these servers.
  models = await startModelServers();
  slots = new GpuSlotQueue();
  ollama = new OllamaDaemon({ address: new URL(models.addresses.ollama).host });
  // describe reads studio only when it is called. By then the variable is set, though it is still
  // empty while this line runs.
  studio = new DoorForTests("PC", homeModelRoutes({ ollama, slots, describe: () => ({ deviceName: "PC", endpoints: studio.door.endpoints() }) }));
  token = (await studio.pair()).token;
});
afterEach(async () => {
  await studio.close();
  await models.close();
});

const question = { messages: [{ role: "user", content: "How many?", images: ["cGljdHVyZQ=="] }], priority: "P0", stream: true };
/**
 * An event is "data: " with JSON behind it, and a blank line ends it. Splitting leaves an empty
 * piece after the last one, which the filter drops.
 */
const eventsIn = (body: string) => body.split("\n\n").filter(Boolean).map((event) => JSON.parse(event.replace("data: ", "")) as object);

it("lets the owner's phone think with this computer's model", async () => {
  const health = await studio.ask(gpuHealthPath, { headers: withToken(token) });
  expect(JSON.parse(health.body)).toMatchObject({ ok: true, ollamaOnline: true, residentModel: "qwen2.5-coder:7b", endpoints: { lanUrls: [`http://${studio.host}`] } });
  models.script.say("There are three.");
  const answer = await studio.ask(gpuInferPath, { headers: withToken(token), body: question });
  expect(eventsIn(answer.body)).toEqual([
    { textChunk: "There" }, { textChunk: " are" }, { textChunk: " three." },
    { done: true, model: "qwen2.5-coder:7b", queueWaitMs: expect.any(Number), inferenceMs: expect.any(Number) },
  ]);
  // The question names no limit for the answer, so the 2048 comes from the route's side.
  expect(models.script.requests[0]?.body).toMatchObject({ messages: question.messages, options: { num_predict: 2048 } });

  models.ollama.installed.add("gemma4:e4b");
  ollama.chosenModel = { name: "gemma4:e4b", contextTokens: 12_000 };
  models.script.say("Long.", { isCutShort: true });
  // 8000 times five characters make 40,000, far more than the first question, so that the larger
  // context is called for.
  const long = await studio.ask(gpuInferPath, { headers: withToken(token), body: { messages: [{ role: "user", content: "word ".repeat(8000) }] } });
  expect(eventsIn(long.body).at(-1)).toMatchObject({ done: true, isCutShort: true });
  // Both requests in their order: the short question got 8192 tokens, the long one 16,384,
  // although the chosen model names 12,000.
  expect(models.script.requests.map(({ body }) => (body as { options: { num_ctx: number } }).options.num_ctx)).toEqual([8192, 16_384]);
  expect(models.script.requests[1]?.body).toMatchObject({ model: "gemma4:e4b" });

  models.ollama.installed.clear();
  // The servers still run, but without an installed model health reports the model as offline and
  // a question gets 503.
  expect(JSON.parse((await studio.ask(gpuHealthPath, { headers: withToken(token) })).body)).toMatchObject({ ollamaOnline: false });
  expect(await studio.ask(gpuInferPath, { headers: withToken(token), body: question })).toMatchObject({ status: 503 });
});

it("frees the graphics card when the phone is gone, at work or in the queue", async () => {
  const ask = (signal?: AbortSignal) => fetch(`http://${studio.host}${gpuInferPath}`, { method: "POST", headers: { [doorTokenHeader]: token }, body: JSON.stringify(question), ...(signal && { signal }) });
  // The pauses of 200 ms keep the first answer running while the rest of the test goes on.
  models.script.say("One two three four five six seven", { pauseMs: 200 });
  const waiting = new AbortController();
  const answer = ask();
  // The second question may start only when the first has reached the model; otherwise it could
  // take the slot itself.
  await vi.waitFor(() => expect(models.script.requests).toHaveLength(1));
  // The catch is attached at once, so that the abort below doesn't become an unhandled rejection.
  const queued = ask(waiting.signal).catch(() => "hung up");
  expect(slots.idleMs).toBe(0);
  waiting.abort();
  expect(await queued).toBe("hung up");
  // The owner sends the device away.
  await studio.bridge.removeProgram(studio.bridge.programs.list()[0]?.id ?? "");
  // The answer had begun but not ended, so its body breaks off and reading it fails.
  await expect(answer.then((response) => response.text())).rejects.toThrow();
  // idleMs is 0 while a slot is taken, and grows only once it is free again.
  await vi.waitFor(() => expect(slots.idleMs).toBeGreaterThan(0));
  // Still one: the question that was given up in the queue didn't reach the model, even after the
  // slot became free.
  expect(models.script.requests).toHaveLength(1);
});
