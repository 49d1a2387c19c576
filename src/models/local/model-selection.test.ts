// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { DeviceSpec } from "./device-spec-monitor.ts";
import { withGpuFigures, withHeartbeat } from "./gpu-telemetry.ts";
import { firstHostProfile, type LocalHostProfile, type WorkflowRole } from "./host-profile.ts";
import { isMultimodalModel, isSparseMoeModel, localModelCatalogue } from "./local-model-catalogue.ts";
import { contextSizeFor, modelForRole, rateModelFit } from "./model-selection.ts";

/**
 * Builds the profile of a first start with nothing stored. The changes replace whole fields
 * afterwards: the tier isn't worked out again, and a new `thermal` or `rolePins` must be given
 * complete.
 */
function profileOf(ramGb: number, cpuCores: number, changes: Partial<LocalHostProfile> = {}): LocalHostProfile {
  const device = { ramGb, cpuCores, isMobileOrTablet: false } as DeviceSpec;
  return { ...firstHostProfile({ device, hasWebGpu: false, isWebEmbed: false, stored: {}, now: 0 }), ...changes };
}

// Each row holds memory, threads, the expected tier and the pinned coding model. Memory alone
// doesn't decide: 32 GB with 4 threads stays in tier 3, while 28 GB with 8 threads reaches tier 4.
// The smallest machine is recommended no model, yet still has a coding pin.
it.each([
  [4, 8, { tierNumber: 1, recommendedOllamaModel: "none", estimatedVramGb: 0, maxDomElements: 40 }, "qwen2.5-coder:1.5b"],
  [8, 16, { tierNumber: 2, recommendedOllamaModel: "qwen3-vl:2b", estimatedVramGb: 2 }, "qwen2.5-coder:1.5b"],
  [32, 4, { tierNumber: 3, recommendedOllamaModel: "qwen3.5:4b", estimatedVramGb: 6 }, "qwen3.5:4b"],
  [28, 8, { tierNumber: 4, recommendedOllamaModel: "gemma4:e4b-it-qat", estimatedVramGb: 8 }, "gemma4:e4b-it-qat"],
])("%i GB and %i threads make a tier", (ramGb, cores, tier, codingRepoModel) => {
  expect(profileOf(ramGb, cores)).toMatchObject({ ...tier, rolePins: { codingRepoModel } });
});

it("keeps a large coding model only where it fits the measured memory", () => {
  const device = { ramGb: 32, cpuCores: 16 } as DeviceSpec;
  const { rolePins } = profileOf(32, 16);
  // Starts from a stored pin for the 9b model and varies only the measured memory, so a different
  // result can come from nothing else.
  const codingModel = (vramTotalMb: number) => firstHostProfile({
    device, hasWebGpu: false, isWebEmbed: false, now: 0,
    stored: { rolePins: { ...rolePins, codingRepoModel: "qwen3.5:9b" }, thermal: { vramTotalMb } },
  }).rolePins.codingRepoModel;
  // At 8188 MB the stored pin gives way to the default; at 24,564 MB it is kept.
  expect([codingModel(8188), codingModel(24_564)]).toEqual(["gemma4:e4b-it-qat", "qwen3.5:9b"]);
  const stored = { rolePins: { visionVideoModel: "llava:7b" } };
  // With a single pin stored, the others must come from the defaults. `toEqual` compares the whole
  // set, so a lost pin would fail here.
  expect(firstHostProfile({ device, hasWebGpu: false, isWebEmbed: false, now: 0, stored }).rolePins).toEqual({ ...rolePins, visionVideoModel: "llava:7b" });
});

/**
 * Spreads the complete thermal sample, because `profileOf` would otherwise be left with the memory
 * total alone.
 */
const largeCard = { thermal: { ...profileOf(32, 16).thermal, vramTotalMb: 24_564 } };

// Each row gives a label, the role, the changes to a machine with 32 GB and 16 threads, and the
// expected model. The names test where a match has to end: "llama3" finds "llama3:8b" but not
// "llama3.1:8b", and a full tag doesn't match a longer one. The two coding rows have the same
// models and pins and differ only in the card's memory.
it.each<[string, WorkflowRole, Partial<LocalHostProfile>, string]>([
  ["the pinned model", "daily_multimodal", { installedOllamaModels: ["llama3:latest", "gemma4:e4b-it-qat"] }, "gemma4:e4b-it-qat"],
  ["a name without its tag", "daily_multimodal", { installedOllamaModels: ["llama3:latest"], activeOllamaModel: "llama3" }, "llama3:latest"],
  ["a name that begins another one's", "daily_multimodal", { installedOllamaModels: ["llama3.1:8b", "llama3:8b"], activeOllamaModel: "llama3" }, "llama3:8b"],
  ["the very model, not one whose name goes on", "daily_multimodal", {
    installedOllamaModels: ["gemma4:e4b-it-qat-long", "gemma4:e4b-it-qat"],
  }, "gemma4:e4b-it-qat"],
  ["any model for pictures", "vision_video", { installedOllamaModels: ["llama3:latest", "llava:7b"], activeOllamaModel: "llama3" }, "llava:7b"],
  ["the model in use on a small card", "repo_coding", {
    installedOllamaModels: ["qwen3.5:9b", "qwen3-vl:2b"], activeOllamaModel: "qwen3-vl:2b",
    rolePins: { ...profileOf(32, 16).rolePins, codingRepoModel: "qwen3.5:9b" },
  }, "qwen3-vl:2b"],
  ["the coding model on a large card", "repo_coding", {
    ...largeCard, installedOllamaModels: ["qwen3.5:9b", "qwen3-vl:2b"], activeOllamaModel: "qwen3-vl:2b",
    rolePins: { ...profileOf(32, 16).rolePins, codingRepoModel: "qwen3.5:9b" },
  }, "qwen3.5:9b"],
  ["the active model when roles don't count", "vision_video", {
    autoRouteBySessionRole: false, installedOllamaModels: ["llava:7b", "llama3:latest"], activeOllamaModel: "llama3",
  }, "llama3:latest"],
  ["the recommended model when none is there", "repo_coding", { activeOllamaModel: "" }, "gemma4:e4b-it-qat"],
])("picks %s", (_case, role, changes, model) => {
  expect(modelForRole(profileOf(32, 16, changes), role)).toBe(model);
});

it("gives a model as much context as fits beside it", () => {
  // The estimate is set to 0 so that it can't stand in for the card's total.
  const vram = (vramTotalMb: number) => profileOf(32, 16, { thermal: { ...largeCard.thermal, vramTotalMb }, estimatedVramGb: 0 });
  expect(contextSizeFor("qwen3-vl:30b-a3b-instruct", vram(24_564))).toBe(4096);
  // The context grows with the card, from 8192 to 24,576. A total of 0 gives the largest value
  // rather than the smallest, while the 30b model above gets just 4096 on the large card.
  expect([8188, 16_384, 24_564, 0].map((total) => contextSizeFor("qwen3.5:4b", vram(total)))).toEqual([8192, 16_384, 24_576, 24_576]);
});

it("rates how well a model fits", () => {
  const rate = (minRamGb: number, isSparseMoe = false, ramGb = 16) =>
    rateModelFit({ id: "any", minRamGb, isSparseMoe }, { ramGb, recommendedOllamaModel: "" });
  // On 16 GB, a need of 12 runs well, 16 is tight and 24 is too much. A sparse model that asks for
  // 32 still runs well on 24.
  expect([rate(12), rate(16), rate(24), rate(32, true, 24)].map(({ status }) => status))
    .toEqual(["runs_great", "tight_fit", "too_heavy", "runs_great"]);
  const onProcessor = { ramGb: 64, recommendedOllamaModel: "none", fastMemoryGb: 0 };
  const fits = localModelCatalogue.map((entry) => rateModelFit(entry, onProcessor).status);
  // The set folds equal ratings together, so a single model rated otherwise fails the test.
  // Without fast memory, even 64 GB of RAM gives nothing better than a tight fit.
  expect(new Set(fits)).toEqual(new Set(["tight_fit"]));
  expect(rate(24).badgeText).toBe("⚠️ Needs 24GB+ RAM (Heavy for 16GB)");
  // The recommended model is found regardless of upper and lower case, and its rating outranks the
  // memory rule: it asks for 64 GB on a machine with 16.
  expect(rateModelFit({ id: "GEMMA4:e4b-it-qat", minRamGb: 64, isSparseMoe: false }).status).toBe("recommended_exact");
});

it("knows the kinds of the models it offers by their names", () => {
  for (const { id, isMultimodal, isSparseMoe } of localModelCatalogue) {
    // The id is part of both lists so that a failure names the model concerned.
    expect([id, isMultimodalModel(id), isSparseMoeModel(id)]).toEqual([id, isMultimodal, isSparseMoe]);
  }
});

it("throttles by heat until the processor has cooled down", () => {
  const ram = { sysRamUsedGb: 10, sysRamTotalGb: 32 };
  // Feeds each result into the next reading, since whether 83 degrees throttles depends on what
  // came before.
  const after = (temperatures: number[], isProtected = true) => temperatures.reduce(
    (last, tempC) => withGpuFigures(last, { tempC }, ram, isProtected, 0), profileOf(32, 16).thermal,
  ).autoThrottledByHeat;
  // 86 degrees starts the throttling, 83 keeps it going and 81 ends it. Starting at 83 doesn't set
  // it off, and without protection not even 90 does.
  expect([after([86, 83]), after([86, 83, 81]), after([83]), after([90], false)]).toEqual([true, false, false, false]);

  const { thermal } = profileOf(32, 16);
  // 83 degrees Celsius are 181.4 Fahrenheit, rounded to 181.
  expect(withGpuFigures(thermal, { tempC: 83, loadPct: 35, vramTotalMb: 16_384 }, ram, true, 0))
    .toMatchObject({ thermalState: "warm", gpuTempF: 181, gpuPowerWatts: 15, cpuLoadPercent: 27 });
  // 5120 MB become 5 GB. Figures the heartbeat leaves out keep their last value, such as the 32 GB
  // total, and the sample's own timestamp of 5 wins over the 9 passed in.
  expect(withHeartbeat(thermal, { gpuTempC: 83, ramUsedMb: 5120, timestamp: 5 }, 9))
    .toMatchObject({ thermalState: "hot", sysRamUsedGb: 5, sysRamTotalGb: 32, vramTotalMb: 8188, updatedAt: 5 });
});
