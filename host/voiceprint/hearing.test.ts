/*
 * Runs speech recognition and voice recognition end to end, with the model programs built by Vite
 * and the models downloaded from a repository that the test starts itself. The setup builds both
 * programs and makes one SpeechModels that the two tests share, each downloading the model it
 * needs. Voices are replaced by sine tones, whose pitch stands for the speaker. The built programs
 * lie inside node_modules so that their imports resolve, in a folder named by process id so that
 * parallel runs don't collide.
 */
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { build } from "vite";
import { afterAll, beforeAll, expect, test } from "vitest";
import { startModelRepository, type ModelRepository } from "../../tests/world/speech/model-repository.ts";
import { openDatabase } from "../data/database.ts";
import { DownloadedModel } from "../speech/downloaded-model.ts";
import { SpeechModels } from "../speech/speech-models.ts";
import { openVault } from "../vault/vault-family.ts";
import { voiceprintFamily } from "./voiceprint-family.ts";

const root = resolve(import.meta.dirname, "../..");
/** Below the packages that the programs need. */
const builtFolder = join(root, `node_modules/.cache/hearing-${process.pid}`);
const sampleRate = 16_000;

let folder: string;
let repository: ModelRepository;
let models: SpeechModels;

beforeAll(async () => {
  await build({
    root, configFile: false, publicDir: false, logLevel: "error",
    build: { ssr: true, rollupOptions: { input: ["host/speech/whisper-process.ts", "host/voiceprint/voiceprint-process.ts"] }, outDir: builtFolder, target: "node20" },
  });
  folder = mkdtempSync(join(tmpdir(), "hearing-"));
  repository = await startModelRepository();
  models = new SpeechModels({ folder, repositories: repository.address });
});
afterAll(async () => {
  // The models are closed first, while the repository and the folder they were given still exist.
  await models.close();
  await repository.close();
  rmSync(folder, { recursive: true });
  rmSync(builtFolder, { recursive: true, force: true });
});

/** A voice that hums. */
function hum(hertz: number, seconds = 2): { samples: number[]; sampleRate: 16_000 } {
  const samples = Array.from({ length: seconds * sampleRate }, (_, index) => 0.3 * Math.sin((2 * Math.PI * hertz * index) / sampleRate));
  return { samples, sampleRate };
}

test("a recording is understood, one of more than half a minute too, once the model is there", async () => {
  const recogniser = new DownloadedModel<Float32Array, string>({ models, id: "whisper", program: join(builtFolder, "whisper-process.js"), missingText: "Not here yet." });
  const file = readFileSync(join(root, "tests/world/speech/run-the-checks.wav"));
  // The samples begin after the 44 bytes of the WAV header. Copying into a new Uint8Array gives a
  // buffer that starts with the file, which a Node Buffer doesn't promise. Dividing by 32,768
  // brings 16-bit values into the range from -1 to 1.
  const samples = Float32Array.from(new Int16Array(Uint8Array.from(file).buffer, 44), (sample) => sample / 32_768);
  // The same recogniser is asked before and after the download, so a first refusal must not stick.
  await expect(recogniser.ask(samples)).rejects.toThrow("Not here yet.");
  await models.download("whisper");
  await expect(recogniser.ask(samples)).resolves.toBe("run the checks.");
  // One second of silence has to give an empty text, not invented words.
  await expect(recogniser.ask(new Float32Array(sampleRate))).resolves.toBe("");
  const long = new Float32Array(45 * sampleRate);
  // The sentence starts at second 38, so it is lost if just the first half minute is heard.
  long.set(samples, 38 * sampleRate);
  await expect(recogniser.ask(long)).resolves.toContain("run the checks.");
  recogniser.close();
});

test("an enrolled voice is told from others, stands sealed, and can be forgotten", async () => {
  const { database } = openDatabase(":memory:");
  // A key store that fails both ways makes the vault work without one.
  const noKeyStore = { read: () => Promise.reject(new Error("none")), write: () => Promise.reject(new Error("none")) };
  const locator = new DownloadedModel<Float32Array, number[]>({ models, id: "voiceprint", program: join(builtFolder, "voiceprint-process.js"), missingText: "" });
  await models.download("voiceprint");
  // Each call opens the vault and the family anew, so what was enrolled has to come back from
  // storage and not from memory.
  const open = () => voiceprintFamily(openVault({ path: folder, database }, { keyStore: noKeyStore }).family(), (samples) => locator.ask(samples))();

  await expect(open()["bot-voice:voiceprint-match"]({ utterance: hum(300) })).resolves.toMatchObject({ ok: false });
  // Three tones this far apart must fall below the bar for one voice, and nothing may be enrolled
  // from them.
  const mixed = { ownerLabel: "Ann of the tea shop", utterances: [hum(300), hum(3000), hum(6000)] };
  await expect(open()["bot-voice:voiceprint-enroll"](mixed)).resolves.toMatchObject({ ok: false, error: expect.stringContaining("one voice") });
  const enrolled = await open()["bot-voice:voiceprint-enroll"]({ ownerLabel: "Ann of the tea shop", utterances: [hum(300), hum(310), hum(290)] });
  expect(enrolled).toEqual({ ok: true, profile: { ownerLabel: "Ann of the tea shop", utteranceCount: 3 } });
  // The tone lasts one second instead of two, and 305 hertz is none of the enrolled pitches, so a
  // match needs likeness and not equality.
  const match = async (hertz: number) => open()["bot-voice:voiceprint-match"]({ utterance: hum(hertz, 1) });
  expect([await match(305), await match(4000)]).toMatchObject([{ ok: true, isOwner: true }, { ok: true, isOwner: false }]);
  expect(JSON.stringify(database.all("SELECT * FROM settings_secrets"))).not.toContain("Ann of the tea shop");

  await open()["bot-voice:voiceprint-forget"]();
  // Forgetting has to remove the row itself, not leave an empty list sealed in it.
  expect([await open()["bot-voice:voiceprint-status"](), database.all("SELECT * FROM settings_secrets")]).toEqual([{ profiles: [] }, []]);
  locator.close();
});
