/*
 * Runs LlamaCppEngine against a release server started here and asks real local ports whether an
 * engine's server lives. That release server is shared by the tests, so its fault and download
 * count are set back before each one, while the folders, the list of programs and the engines are
 * made anew. Engines come from makeEngine, which notes them so that they are closed before their
 * folders go. The first group follows a program from a release into the folder, the second a model
 * from the request to the end of its server.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it } from "vitest";
import type { EngineAddress, EngineSetupProgress } from "#common/operations/local-model-operations.ts";
import type { Outcome } from "#common/operations/operation-types.ts";
import { startEngineReleases, type EngineReleases } from "../../../tests/world/models/engine-releases.ts";
import { serve } from "../../../tests/world/serve.ts";
import type { PageWindow } from "../../operations/operation-family.ts";
import { RunningPrograms } from "../../programs/running-programs.ts";
import { localModelFamily } from "../local-model-family.ts";
import { SystemHeartbeat } from "../system-heartbeat.ts";
import { OllamaDaemon } from "../ollama-daemon.ts";
import { LlamaCppEngine, type LlamaCppEngineOptions } from "./llama-cpp-engine.ts";

const model = { modelId: "qwen3-vl:30b-a3b-instruct", contextTokens: 4096 };
const other = { modelId: "mixtral", contextTokens: 4096 };
let world: EngineReleases;
let folder: string;
/**
 * Kept apart from the engine's folder, so that the tests that list that folder see only what the
 * engine put there.
 */
let listFolder: string;
let programs: RunningPrograms;
let engines: LlamaCppEngine[];

beforeAll(async () => {
  world = await startEngineReleases({ [model.modelId]: "good", mixtral: "good", "broken:8x7b": "broken", "silent:8x7b": "silent" });
});
afterAll(() => world.close());
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "engine-"));
  listFolder = mkdtempSync(join(tmpdir(), "engine-runs-"));
  programs = new RunningPrograms(join(listFolder, "running"));
  engines = [];
  world.fault = "none";
  world.downloads = 0;
});
afterEach(async () => {
  await Promise.all(engines.map((engine) => engine.close()));
  rmSync(folder, { recursive: true, force: true });
  rmSync(listFolder, { recursive: true, force: true });
});

/**
 * By default no installed program is found, so one on the developer's machine can't change a
 * result. The first model folder doesn't exist, so a model is found only if the search goes on to
 * the second.
 */
function makeEngine(options: Partial<LlamaCppEngineOptions> = {}): LlamaCppEngine {
  const engine = new LlamaCppEngine({
    folder, programs, releases: world.address, findInstalled: () => null, modelFolders: [join(folder, "none"), world.modelFolder], ...options,
  });
  engines.push(engine);
  return engine;
}

const withProgram = (options: Partial<LlamaCppEngineOptions> = {}) => makeEngine({ findInstalled: () => world.program, ...options });
const install = (engine: LlamaCppEngine, forceGithubDownload = false, progress: EngineSetupProgress[] = []) =>
  engine.install({ forceGithubDownload }, (step) => progress.push(step));

/**
 * Turns a refused request into a thrown error, so that a test fails with the engine's own reason
 * and not with a missing address.
 */
function addressIn(answer: Outcome<EngineAddress>): string {
  if (!answer.ok) throw new Error(answer.error);
  return answer.address;
}

/**
 * A refused connection rejects the fetch and counts as false, which is how the tests see that a
 * server has ended.
 */
const isAnswering = (address: string) => fetch(`${address}/health`).then(({ ok }) => ok, () => false);

describe("the installation", () => {
  it("comes from the newest release that has a build, once, and outlasts the run", async () => {
    const engine = makeEngine();
    expect(await engine.find()).toMatchObject({ ok: true, installed: false });
    const progress: EngineSetupProgress[] = [];
    // Both calls come before the first has finished, so the second gets the same promise. Its own
    // progress listener isn't used.
    const [first] = await Promise.all([install(engine, false, progress), install(engine)]);
    expect(first).toMatchObject({
      ok: true, installed: true, version: "9001", devices: ["Test Graphics 8"], hasVulkan: true, hasCpuMoeFlag: true, installSource: "official_release",
    });
    expect(progress.map(({ percent }) => percent)).toEqual([90, 92]);
    // A new engine on the same folder has no program in its memory and must find the one on disk,
    // so the count of downloads stays at 1. The forced installation below skips that search and
    // raises it to 2.
    expect(await install(makeEngine())).toMatchObject({ installed: true });
    expect(world.downloads).toBe(1);
    expect(await install(engine, true)).toMatchObject({ installed: true });
    expect(world.downloads).toBe(2);
  });

  it("takes the owner's own program without a download", async () => {
    expect(await install(withProgram())).toMatchObject({ installed: true, binaryPath: world.program, installSource: "found_on_this_computer" });
    expect(world.downloads).toBe(0);
  });

  it.each([
    ["other file", "not the file that the release describes"],
    ["no digest", "names no digest"],
    ["cut off", "broke off"],
  ] as const)("leaves nothing of a download with the fault: %s", async (fault, error) => {
    world.fault = fault;
    expect(await install(makeEngine())).toMatchObject({ ok: false, installed: false, error: expect.stringContaining(error) });
    expect(readdirSync(folder)).toEqual([]);
  });

  it.runIf(process.platform === "linux")("says that the disk is full, and keeps the engine that is there", async () => {
    const engine = makeEngine();
    await install(engine);
    // Made after the engine, because its constructor clears away what an earlier download left
    // behind.
    mkdirSync(join(folder, "program.new"));
    const machine = process.arch === "arm64" ? "arm64" : "x64";
    // Each write to /dev/full fails for want of space. The link has the name of the archive for
    // this machine, so the download runs into it. The forced installation then fails, but still
    // reports the program that was there.
    symlinkSync("/dev/full", join(folder, "program.new", `llama-b9001-bin-ubuntu-${machine}.tar.gz`));
    expect(await install(engine, true)).toMatchObject({ ok: false, installed: true, error: expect.stringContaining("not enough room") });
    expect(readdirSync(folder)).toEqual(["program"]);
  });
});

describe("the server", () => {
  it("loads a model once for all who ask, makes room for the next, and ends with the studio", async () => {
    const engine = withProgram();
    const [first, second] = await Promise.all([engine.serve(model), engine.serve(model)]);
    // The second request waits for the first, finds the same model and weights in memory, and gets
    // the same address and key.
    expect(second).toEqual(first);
    const next = addressIn(await engine.serve(other));
    // A name without a tag is completed before it is served, so "mixtral" is kept as
    // "mixtral:latest".
    expect(engine.modelInMemory).toBe("mixtral:latest");
    expect([await isAnswering(addressIn(first)), await isAnswering(next)]).toEqual([false, true]);
    await engine.close();
    expect(await isAnswering(next)).toBe(false);
    expect(readdirSync(folder)).toEqual([]);
  });

  it("is replaced by a newer one only between two replies", async () => {
    const engine = makeEngine();
    await install(engine);
    const address = addressIn(await engine.serve(model));
    const told: string[] = [];
    let close = () => {};
    const window: PageWindow = {
      id: "main", sendEvent: (name) => told.push(name), sendPicture: () => true, onClosed: (listener) => (close = listener),
    };
    const { gpuAcquireSlot, gpuReleaseSlot, llamaCppInstallEngine } = localModelFamily(new OllamaDaemon(), engine, new SystemHeartbeat())(window);
    const reply = { requestId: "reply", priority: "P1", callerLabel: "", botId: "", workflowRole: "", leaseMaxHoldMs: 60_000 } as const;
    // The lease stands for a reply that is being written. The update asks for a slot as well
    // before it stops the old server, so it has to wait for this one.
    const lease = await gpuAcquireSlot?.(reply);
    const update = llamaCppInstallEngine?.({ forceGithubDownload: true });
    await expect.poll(() => told.filter((name) => name === "onLlamaCppSetupProgress").length, { timeout: 10_000 }).toBe(2);
    // Both steps of progress have been told by now. The pause gives an update that didn't wait the
    // time to end the server, which the next line would notice.
    await new Promise((resolve) => setTimeout(resolve, 1000));
    expect(await isAnswering(address)).toBe(true);
    await gpuReleaseSlot?.({ leaseId: lease?.leaseId ?? "", reason: "" });
    expect(await update).toMatchObject({ ok: true, installed: true });
    expect(await isAnswering(address)).toBe(false);
    close();
  });

  it("answers only who has the key", async () => {
    const answer = await withProgram().serve(model);
    expect((await fetch(`${addressIn(answer)}/v1/chat/completions`, { method: "POST", body: "{}" })).status).toBe(401);
  });

  it("goes to another port where one is taken, and never takes a stranger for itself", async () => {
    const stranger = await serve((_request, response) => void response.end('{"data":[{"id":"stranger"}]}'));
    const ports = [stranger.port];
    // Opened and closed again only to learn the number of a port that is free.
    const free = await serve(() => {});
    await free.close();
    // The first attempt gets the stranger's port, and the list is empty for the second, which
    // falls back to the free one. The stranger answers all requests with a model list, so an
    // answer alone can't prove that the engine's own server is ready.
    const address = addressIn(await withProgram({ findPort: async () => ports.shift() ?? free.port }).serve(model));
    expect(address).toBe(`http://127.0.0.1:${free.port}`);
    await stranger.close();
  });

  it.each([
    ["dies", "broken:8x7b", "could not run broken:8x7b."],
    ["never answers", "silent:8x7b", "could not run"],
    ["has no files of the model", "../../etc:passwd", "keeps no file"],
  ])("leaves the model to Ollama when it %s", async (_case, modelId, error) => {
    // The short limit is for the silent model, which would otherwise be waited for through the
    // usual three minutes. "../../etc:passwd" starts no server: its parts are "..", "..", "etc"
    // and "passwd", and a part must begin with a letter, a digit or an underscore.
    const engine = withProgram({ longestLoadMs: 1500 });
    expect(await engine.serve({ ...model, modelId })).toEqual({ ok: false, error: expect.stringContaining(error) });
    expect(engine.modelInMemory).toBeNull();
  });

  it("stops while it loads, and then loads nothing that was asked for before", async () => {
    const engine = withProgram();
    const answers = Promise.all([engine.serve({ ...model, modelId: "silent:8x7b" }), engine.serve(model)]);
    // A model counts as in memory from the moment its server is started, before it is ready, so
    // this catches the engine in the middle of loading.
    await expect.poll(() => engine.modelInMemory, { timeout: 10_000 }).toBe("silent:8x7b");
    await engine.stop();
    // The first request ends because its server was stopped. The second was still waiting and sees
    // that the count of stops has changed since it was made. Neither marks its model as unusable,
    // so the next request can load it.
    expect(await answers).toEqual([1, 2].map(() => ({ ok: false, error: "The engine was stopped." })));
    expect(await engine.serve(model)).toMatchObject({ ok: true });
  });

  it("that a killed studio left running is ended by the next one", async () => {
    const address = addressIn(await withProgram().serve(model));
    // The first engine isn't closed here, as after a kill. A second list on the same path has to
    // end the server that the first one noted.
    new RunningPrograms(join(listFolder, "running"));
    await expect.poll(() => isAnswering(address), { timeout: 10_000 }).toBe(false);
  });
});
