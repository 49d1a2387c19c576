import type { LocalHostProfile, RolePins, WorkflowRole } from "./host-profile.ts";
import { inGb } from "./host-profile.ts";
import { isMultimodalModel, isSparseMoeModel, type LocalModelCatalogEntry } from "./local-model-catalogue.ts";

const pinOfRole: Record<WorkflowRole, keyof RolePins> = {
  daily_multimodal: "dailyResidentModel",
  vision_video: "visionVideoModel",
  repo_coding: "codingRepoModel",
  sparse_moe_seeder: "sparseMoeSeederModel",
};

/** The installed model of this name, else the first whose name begins with it. */
export function findInstalled(installed: readonly string[], wanted: string): string | undefined {
  const name = wanted.trim().toLowerCase();
  if (!name) return undefined;
  const beginning = (start: string) => installed.find((model) => model.trim().toLowerCase().startsWith(start));
  // "qwen3" is rather "qwen3:8b" than "qwen3.5:9b".
  return findExactly(installed, name) ?? beginning(`${name}:`) ?? beginning(name);
}

/** The model that the server runs under this name: without a tag that is the latest, and another tag is another model. */
export function findExactly(installed: readonly string[], wanted: string): string | undefined {
  const name = wanted.trim().toLowerCase();
  const names = [name, `${name}:latest`];
  return installed.find((model) => names.includes(model.trim().toLowerCase()));
}

export function detectedVramGb({ thermal, estimatedVramGb }: LocalHostProfile): number {
  return thermal.vramTotalMb > 0 ? inGb(thermal.vramTotalMb) : estimatedVramGb || 8;
}

/** How large a model may be to answer quickly here: what has no room in such memory is left to the processor. */
export function fastMemoryGb(
  { hasMeasuredGpu, estimatedVramGb, hasAppleChip, ramGb }: Pick<LocalHostProfile, "hasMeasuredGpu" | "estimatedVramGb" | "hasAppleChip" | "ramGb">,
): number {
  if (hasMeasuredGpu) return estimatedVramGb;
  return hasAppleChip ? Math.floor(ramGb * 0.7) : 0;
}

export function modelForRole(profile: LocalHostProfile, role: WorkflowRole): string {
  const { installedOllamaModels, activeOllamaModel, recommendedOllamaModel, rolePins } = profile;
  const installed = (model: string) => findInstalled(installedOllamaModels, model);
  const active = installed(activeOllamaModel);
  const multimodalActive = active && isMultimodalModel(active) ? active : undefined;
  const anyModel = active ?? installedOllamaModels[0] ?? (activeOllamaModel || recommendedOllamaModel);
  if (!profile.autoRouteBySessionRole) return anyModel;

  const wantsLargeModel = role === "repo_coding" || (role === "sparse_moe_seeder" && !isSparseMoeModel(activeOllamaModel));
  if (wantsLargeModel && detectedVramGb(profile) < 16) {
    // Loading a second model would push the one in use out of memory.
    const resident = multimodalActive ?? installed(rolePins.dailyResidentModel) ?? active;
    if (resident) return resident;
  }
  const pinned = installed(rolePins[pinOfRole[role]]);
  if (pinned) return pinned;
  const needsPictures = role === "daily_multimodal" || role === "vision_video";
  const multimodal = needsPictures ? (multimodalActive ?? installedOllamaModels.find(isMultimodalModel)) : undefined;
  return multimodal ?? anyModel;
}

/** How many tokens of context the model gets, so that both fit the memory. */
export function contextSizeFor(
  modelId: string, { ramGb, thermal, estimatedVramGb }: Pick<LocalHostProfile, "ramGb" | "thermal" | "estimatedVramGb">,
): number {
  if (/30b|27b|32b|70b/i.test(modelId) && ramGb <= 36) return 4096;
  const vramGb = thermal.vramTotalMb > 0 ? thermal.vramTotalMb / 1024 : estimatedVramGb;
  if (vramGb > 0 && vramGb <= 8.6) return 8192;
  return vramGb > 8.6 && vramGb <= 16.5 ? 16_384 : 24_576;
}

type RatedModel = Pick<LocalModelCatalogEntry, "id" | "minRamGb" | "isSparseMoe"> & { recommendedVramGb?: number };

interface ModelFitRating {
  status: "recommended_exact" | "runs_great" | "tight_fit" | "too_heavy";
  badgeText: string;
}

/** Without the figure for the fast memory, the system memory alone decides. */
export function rateModelFit(
  { id, minRamGb, isSparseMoe, recommendedVramGb = 0 }: RatedModel,
  profile?: (Pick<LocalHostProfile, "ramGb" | "recommendedOllamaModel"> & { fastMemoryGb?: number }) | null,
): ModelFitRating {
  const isFast = recommendedVramGb <= (profile?.fastMemoryGb ?? Infinity);
  const ramGb = profile?.ramGb || 16;
  const recommended = profile?.recommendedOllamaModel || "gemma4:e4b-it-qat";
  if (id.toLowerCase() === recommended.toLowerCase()) {
    return { status: "recommended_exact", badgeText: "★ Auto-Matched for Your Hardware" };
  }
  if (isFast && isSparseMoe && ramGb >= 24) return { status: "runs_great", badgeText: "⚡ Sparse MoE · Streams Fast in 32GB RAM" };
  if (isFast && ramGb >= minRamGb + 4) return { status: "runs_great", badgeText: "🟢 Runs Fast on Your Device" };
  if (ramGb >= minRamGb) return { status: "tight_fit", badgeText: "🟡 Fits Your RAM (Balanced)" };
  return { status: "too_heavy", badgeText: `⚠️ Needs ${minRamGb}GB+ RAM (Heavy for ${ramGb}GB)` };
}

const preferredModels = [
  /gemma4:e4b-it-qat|gemma4:e4b|qwen3\.5:9b|qwen3-vl:8b/i,
  /gemma4|qwen3\.5|qwen3-vl/i,
  /qwen2\.5-coder/i,
  /coder|deepseek|llama3|gemma/i,
];

/** The best of the installed models, where the one in use is gone. */
export function bestInstalledModel(installed: readonly string[]): string | undefined {
  for (const pattern of preferredModels) {
    const model = installed.find((name) => pattern.test(name));
    if (model) return model;
  }
  return installed[0];
}
