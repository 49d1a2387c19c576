import { ProviderCatalog } from "#settings/provider-catalog.ts";

interface ProviderEntry {
  /** Missing counts as true. */
  enabled?: boolean | undefined;
  apiKey?: string | undefined;
  defaultModel?: string | undefined;
}

type ProviderTable = Readonly<Record<string, ProviderEntry>>;

/** What the owner has set up; the settings object fits. */
interface TeacherSettings {
  providers?: ProviderTable;
  cloudTeacherProvider?: string;
  cloudTeacherModel?: string;
}

type CloudTeacherChoice =
  | { available: true; providerId: string; modelId: string; source: "explicit_byok" | "auto_byok" }
  | { available: false; providerId: null; modelId: null; source: "none" };

/** The state of one step of a run. */
interface TeacherStepFacts extends TeacherSettings {
  activeProvider: string;
  strictLocalOnlyMode: boolean;
  /** The owner lets a cloud model help the local one. */
  cloudTeacherOnHiveMiss: boolean;
  preferHumanTeachBeforeCloud: boolean;
  isOffline: boolean;
  maxCloudTeacherSteps: number;
  cloudTeacherStepsUsed: number;
  /** A known workflow covers this step. */
  hiveBlueprintIsHit: boolean;
  consecutiveStallSteps: number;
  localReplayElapsedMs: number;
  staleRepairTimeoutMs: number;
  cloudTeacherAlreadyActive: boolean;
}

type ReasonNotToTeach =
  | "already_cloud_provider" | "strict_local_only" | "toggle_disabled" | "human_teach_first" | "offline"
  | "no_cloud_key_or_credits" | "step_cap_reached" | "local_default_hive_hit";
type ReasonToTeach = "teacher_miss" | "teacher_stale_repair" | "teacher_sticky_continuation";

interface CloudTeacherDecision {
  useCloudTeacher: boolean;
  reason: ReasonNotToTeach | ReasonToTeach;
  providerId: string | null;
  modelId: string | null;
  teacherSource: CloudTeacherChoice["source"];
  stepsRemaining: number;
}

const fallbackModel = "gemini-3.8-flash";
/** Who teaches where the owner has several keys: the best at working in pages first. */
const teachers = ["claude", "openai", "gemini_byok", "openrouter", "deepseek", "groq"];
/** Each knows no other's models; those who offer them all name the maker before a slash. */
const makers: readonly [provider: string, itsModels: RegExp][] = [
  ["claude", /^claude/i], ["openai", /^(?:gpt|chatgpt|o\d)/i], ["gemini_byok", /^gemini/i], ["deepseek", /^deepseek/i],
];
const noTeacher: CloudTeacherChoice = { available: false, providerId: null, modelId: null, source: "none" };

function resolveTeacherModelId(
  providerId: string,
  requestedModel: string,
  providers: ProviderTable,
  mayOverride = true,
): string {
  const requested = mayOverride && !isAuto(requestedModel) ? requestedModel.trim() : "";
  const model = requested || providers[providerId]?.defaultModel || usualModelOf(providerId);
  return /^gemini(?:_byok)?$/.test(providerId) && !canTeach(model.toLowerCase()) ? fallbackModel : model;
}

/** The cloud model that helps the local one out: the owner's choice, else the first that has a key. */
export function resolveCloudTeacherProvider({
  providers = {},
  cloudTeacherProvider = "auto",
  cloudTeacherModel = "auto",
}: TeacherSettings): CloudTeacherChoice {
  const hasKey = (id: string) => {
    const entry = Object.hasOwn(providers, id) ? providers[id] : undefined;
    return id !== "local" && id !== "gemini" && entry?.enabled !== false && Boolean(entry?.apiKey?.trim());
  };
  const chosen = cloudTeacherProvider.trim();
  if (hasKey(chosen)) {
    const modelId = resolveTeacherModelId(chosen, cloudTeacherModel, providers);
    return { available: true, providerId: chosen, modelId, source: "explicit_byok" };
  }
  const [maker] = makers.find(([, itsModels]) => isAuto(chosen) && itsModels.test(cloudTeacherModel.trim())) ?? [];
  const providerId = [...(maker ? [maker] : []), ...teachers, ...Object.keys(providers)].find(hasKey);
  if (!providerId) return noTeacher;
  // A model that was chosen for one provider is unknown to the others.
  const mayOverride = isAuto(chosen) && (!maker || maker === providerId);
  const modelId = resolveTeacherModelId(providerId, cloudTeacherModel, providers, mayOverride);
  return { available: true, providerId, modelId, source: "auto_byok" };
}

/** Whether a cloud model does this step of a run that is the local model's. */
export function decideCloudTeacherStep(facts: TeacherStepFacts): CloudTeacherDecision {
  const cap = teacherStepCap(facts.maxCloudTeacherSteps);
  const stepsRemaining = Math.max(0, cap - Math.max(0, facts.cloudTeacherStepsUsed));
  const stayLocal = (reason: ReasonNotToTeach): CloudTeacherDecision => {
    return { useCloudTeacher: false, reason, providerId: null, modelId: null, teacherSource: "none", stepsRemaining };
  };
  if (facts.activeProvider !== "local") return stayLocal("already_cloud_provider");
  if (facts.strictLocalOnlyMode) return stayLocal("strict_local_only");
  if (!facts.cloudTeacherOnHiveMiss) return stayLocal("toggle_disabled");
  if (facts.preferHumanTeachBeforeCloud) return stayLocal("human_teach_first");
  if (facts.isOffline) return stayLocal("offline");

  const { available, providerId, modelId, source } = resolveCloudTeacherProvider(facts);
  if (!available) return stayLocal("no_cloud_key_or_credits");
  if (stepsRemaining === 0) return stayLocal("step_cap_reached");
  const reason = reasonToTeach(facts);
  if (!reason) return stayLocal("local_default_hive_hit");
  return { useCloudTeacher: true, reason, providerId, modelId, teacherSource: source, stepsRemaining };
}

/** Whether the local model has had its last tries after the cloud teacher's steps were used up. */
export function checkPostTeacherLocalCap(facts: {
  maxPostTeacherLocalSteps: number;
  cloudTeacherActivatedInTask: boolean;
  cloudTeacherStepsUsed: number;
  maxCloudTeacherSteps: number;
  postTeacherLocalStepsUsed: number;
}): { halted: boolean; remainingSteps: number; reason?: string } {
  const localCap = Math.max(1, facts.maxPostTeacherLocalSteps);
  const teacherCap = teacherStepCap(facts.maxCloudTeacherSteps);
  if (!facts.cloudTeacherActivatedInTask || facts.cloudTeacherStepsUsed < teacherCap) {
    return { halted: false, remainingSteps: localCap };
  }
  const remainingSteps = Math.max(0, localCap - facts.postTeacherLocalStepsUsed);
  if (remainingSteps > 0) return { halted: false, remainingSteps };
  const reason = `Cloud Teacher cap (${teacherCap}) + bounded local recovery cap (${localCap} steps) reached — stopping cleanly instead of entering a 600-step local runaway loop.`;
  return { halted: true, remainingSteps, reason };
}

function teacherStepCap(maxCloudTeacherSteps: number): number {
  return Math.min(Math.max(maxCloudTeacherSteps, 1), 30);
}

function reasonToTeach(facts: TeacherStepFacts): ReasonToTeach | null {
  if (!facts.hiveBlueprintIsHit) return "teacher_miss";
  const isStale = facts.localReplayElapsedMs >= Math.max(5000, facts.staleRepairTimeoutMs);
  if (facts.consecutiveStallSteps >= 2 || isStale) return "teacher_stale_repair";
  return facts.cloudTeacherAlreadyActive ? "teacher_sticky_continuation" : null;
}

/** The owner may have emptied the field of his provider's model. */
function usualModelOf(providerId: string): string {
  return Object.values(ProviderCatalog).find(({ id }) => id === providerId)?.defaultModel ?? fallbackModel;
}

function isAuto(choice: string): boolean {
  return /^(?:auto)?$/i.test(choice.trim());
}

function canTeach(geminiModel: string): boolean {
  return geminiModel.startsWith("gemini") && !/2\.[05]/.test(geminiModel) && geminiModel !== "gemini-3.8-pro";
}
