/*
 * Tests the local voice and its models together, with real processes and files. The voice program
 * is built once; each test then gets an empty temporary folder, a repository whose `fault` decides
 * how it misbehaves, and new objects over both. Failures come from outside, as signals to the
 * process or changed bytes on disk, and are judged by what a caller sees.
 */
import { spawn } from "node:child_process";
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { build } from "vite";
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { KokoroSynthesisRequest } from "#common/operations/voice-operations.ts";
import { startModelRepository, type ModelRepository } from "../../tests/world/speech/model-repository.ts";
import { LocalVoice } from "./local-voice.ts";
import { SpeechModels } from "./speech-models.ts";

const root = resolve(import.meta.dirname, "../..");
/** Below the packages that the program needs. */
const builtFolder = join(root, `node_modules/.cache/speech-${process.pid}`);
const program = join(builtFolder, "kokoro-process.js");
const [window, otherWindow] = [{ id: "1" }, { id: "2" }];

let folder: string;
let repository: ModelRepository;
let models: SpeechModels;
let voice: LocalVoice;

function openModels(): SpeechModels {
  // Called again within a test, it stands for the next start of the host: the new object knows
  // only what is on disk.
  return new SpeechModels({ folder, repositories: repository.address });
}

function speech(text: string, request: Partial<KokoroSynthesisRequest> = {}): KokoroSynthesisRequest {
  return { text, voice: "af_heart", speed: 1, isWhisper: false, emotion: "", priority: "high", ...request };
}

/** Of a WAV file with 32 bits a sample. */
function seconds(wav: Uint8Array): number {
  // After the 44 bytes of the header, a sample takes 4 bytes and a second 24,000 samples, so
  // 96,044 bytes last one second.
  return (wav.length - 44) / 4 / 24_000;
}

beforeAll(async () => {
  await build({
    root, configFile: false, publicDir: false, logLevel: "error",
    build: { ssr: "host/speech/kokoro-process.ts", outDir: builtFolder, target: "node20" },
  });
});
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), "speech-"));
  repository = await startModelRepository();
  models = openModels();
  voice = new LocalVoice({ models, program });
});
afterEach(async () => {
  // The folder goes last: the process reads from it, and `models.close` waits until no download
  // writes to it.
  voice.close();
  await models.close();
  await repository.close();
  rmSync(folder, { recursive: true });
});
afterAll(() => rmSync(builtFolder, { recursive: true, force: true }));

test("the downloaded voice speaks, and comes back after its process has died", async () => {
  await expect(voice.preload()).rejects.toThrow("isn't on this computer yet");
  await models.download("kokoro-q8");
  await expect(voice.preload()).resolves.toBe("Kokoro Q8");
  const { wav } = await voice.synthesize(speech("How is the build?"), window);
  expect(Buffer.from(wav).toString("latin1", 0, 4)).toBe("RIFF");
  expect(seconds(wav)).toBeGreaterThan(0.5);

  // Not awaited yet, so the kill comes while this request is still open.
  const cut = voice.synthesize(speech("This one is cut off."), window);
  process.kill(voice.pid ?? Number.NaN, "SIGKILL");
  await expect(cut).rejects.toThrow("has ended");
  await expect(voice.synthesize(speech("Back again."), window)).resolves.toHaveProperty("engine", "Kokoro Q8");
  await expect(voice.synthesize(speech("Hello.", { voice: "nobody" }), window)).rejects.toThrow('no local voice "nobody"');

  // The model takes about 500 sounds at once; the rest must not be lost.
  const [short, long] = await Promise.all([9, 90].map((times) => voice.synthesize(speech("one, two ".repeat(times)), window)));
  // Ten times the words must last more than eight times as long; if the end were lost, the ratio
  // would fall short.
  expect(seconds(long?.wav ?? wav) / seconds(short?.wav ?? wav)).toBeGreaterThan(8);
});

test("a voice that hangs is ended, and the next sentence is spoken", async () => {
  await models.download("kokoro-q8");
  await voice.preload();
  // A stopped process sends no answer and doesn't exit either, so no event of the child can reject
  // the request.
  process.kill(voice.pid ?? Number.NaN, "SIGSTOP");
  // Only intervals are faked; other timers and the messages of the process go on in real time. It
  // must come before the request, whose watch would otherwise use the real ones.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  onTestFinished(() => void vi.useRealTimers());
  const unheard = expect(voice.synthesize(speech("Is anybody there?"), window)).rejects.toThrow("hung and was ended");
  vi.advanceTimersByTime(15_000);
  await unheard;
  await expect(voice.synthesize(speech("Here I am."), window)).resolves.toHaveProperty("engine", "Kokoro Q8");
});

test.each([
  ["are cut off", (file: Buffer) => file.subarray(0, -9)],
  ["have one wrong byte", (file: Buffer) => file.fill((file[500] ?? 0) ^ 1, 500, 501)],
  ["are something else", (file: Buffer) => Buffer.alloc(file.length)],
])("weights that %s don't stay installed: the studio downloads them again", async (_, damage) => {
  await models.download("kokoro-q8");
  const weights = join(folder, "kokoro-q8/onnx/model_quantized.onnx");
  const sound = readFileSync(weights);
  // Damages a copy, since `fill` changes a buffer in place and `sound` is compared with the new
  // download below.
  writeFileSync(weights, damage(Buffer.from(sound)));
  await voice.preload().catch(() => {});
  models.resumeDownloads();
  // Both conditions are needed: with the right size, damaged weights still count as installed
  // until their digest has been checked.
  await vi.waitUntil(() => models.folderOf("kokoro-q8") && readFileSync(weights).equals(sound));
  // One for the first download and one for the replacement.
  expect(repository.ranges).toHaveLength(2);
  await expect(voice.synthesize(speech("Here I am again."), window)).resolves.toHaveProperty("engine", "Kokoro Q8");
});

test("what is about to sound is rendered first, and nothing for a window that has fallen silent", async () => {
  await models.download("kokoro-q8");
  const order: string[] = [];
  // Notes the name when a request settles, with "not" for a rejected one, so the array shows the
  // order of the outcomes.
  const ask = (name: string, owner: typeof window, priority: "high" | "prefetch") =>
    voice.synthesize(speech(name, { priority }), owner).then(() => order.push(name), () => order.push(`not ${name}`));
  const all = [
    ask("under way", window, "high"), ask("ahead", window, "prefetch"), ask("other window's", otherWindow, "prefetch"), ask("now", otherWindow, "high"),
  ];
  // Comes after all four requests: the first is being rendered and still finishes, while "ahead"
  // is dropped from the queue and so settles before anything else.
  voice.forget(window);
  await Promise.all(all);
  expect(order).toEqual(["not ahead", "under way", "now", "other window's"]);
});

test("the process ends with a host that was killed", async () => {
  await models.download("kokoro-q8");
  // Spread into `fork` below, these are the program and its own arguments, the folder and the kind
  // of weights.
  const args = JSON.stringify([program, [models.folderOf("kokoro-q8"), "q8"]]);
  // A small host of its own, as the test can't kill the process it runs in. It prints the child's
  // pid, and the interval keeps it alive.
  const host = spawn(process.execPath, ["-e", `console.log(require("child_process").fork(...${args}).pid); setInterval(() => {}, 1000)`]);
  const pid = Number(await new Promise((tell) => host.stdout.once("data", tell)));
  const isRunning = () => {
    try {
      // Signal 0 ends nothing: the call returns true when the process exists and throws when it
      // doesn't.
      return process.kill(pid, 0);
    } catch {
      return false;
    }
  };
  expect(isRunning()).toBe(true);
  // Leaves the host no chance to end its child, which must notice the loss by itself.
  host.kill("SIGKILL");
  await vi.waitUntil(() => !isRunning());
});

test("a download that a kill broke off goes on at the next start, unless the owner had stopped it", async () => {
  repository.fault = "stalls";
  const broken = models.download("kokoro-q8").catch(String);
  const weights = join(folder, "kokoro-q8.download/onnx/model_quantized.onnx");
  // Waits for the first bytes of the weights, since a missing or empty file counts as false.
  // Without them there would be nothing to go on from.
  await vi.waitUntil(() => statSync(weights, { throwIfNoEntry: false })?.size);
  expect(models.folderOf("kokoro-q8")).toBeNull();
  await models.close();
  await expect(broken).resolves.toContain("The download was stopped.");

  repository.fault = "none";
  models = openModels();
  models.resumeDownloads();
  // Holds at once, as the entry is made before `download` first waits for anything.
  expect(models.list()[0]).toMatchObject({ id: "kokoro-q8", isDownloading: true });
  await models.download("kokoro-q8");
  // The second range begins above 0, which shows that the bytes from before the stop were used.
  expect(repository.ranges).toEqual(["bytes=0-", expect.stringMatching(/^bytes=[1-9]\d*-$/)]);
  expect(models.list()[0]).toMatchObject({ id: "kokoro-q8", isInstalled: true, isDownloading: false });

  repository.fault = "stalls";
  const stopped = models.download("whisper").catch(String);
  // The third range belongs to this model, after two for the voice, so its download is surely
  // under way.
  await vi.waitUntil(() => repository.ranges.length === 3);
  await models.cancelDownload("whisper");
  await stopped;
  models = openModels();
  models.resumeDownloads();
  // The voice is whole and the recogniser's folder says that it was stopped, so there is nothing
  // to resume.
  expect(models.list().some(({ isDownloading }) => isDownloading)).toBe(false);
});

test("a file that isn't what the repository describes is never used", async () => {
  repository.fault = "other file";
  await expect(models.download("kokoro-fp32")).rejects.toThrow("is not the file that the repository describes");
  expect(models.folderOf("kokoro-fp32")).toBeNull();
  repository.fault = "none";
  await models.download("kokoro-fp32");
  await models.remove("kokoro-fp32");
  // The failed attempt leaves nothing either, because the second download took over its folder.
  expect(readdirSync(folder)).toEqual([]);
});
