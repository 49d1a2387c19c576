/*
 * Sorts the steps of a plan into simple ones and ones that need care, by the words in their titles
 * alone, and picks who could do the simple ones. splitChecklistIntoTiers does the reading and
 * counting, and hasSimpleSteps asks it whether there is anything simple at all.
 * pickTierAOffloadProvider is independent of the plan and goes by the settings and the local host.
 * Nothing is kept between calls.
 */
import { linesOf, readPlanLines } from "#plans/blueprint/plan-lines.ts";
import type { AppSettings } from "#settings/app-settings.ts";

export interface TieredTask {
  id: string;
  title: string;
  tier: "tier_a_mechanical" | "tier_b_architectural";
  rationale: string;
  targetFiles: string[];
  checked: boolean;
}

/** Which steps of a plan a small model can do. The counts are of the open ones. */
interface ChecklistTierSplit {
  planFileName: string;
  /** It is a plan's file, and has steps. */
  detected: boolean;
  totalTasks: number;
  tierACount: number;
  tierBCount: number;
  estimatedIdeQuotaSavedPct: number;
  /**
   * The done ones too, unlike the counts.
   */
  tasks: TieredTask[];
}

interface TierAOffloadChoice {
  provider: "ollama" | "byok" | "central_router";
  modelId: string;
  wholesaleUsdPerTurnEstimate: number;
  isZeroCreditLocal: boolean;
  reason: string;
}

/**
 * The word may stand anywhere in the last part of the path: "my-roadmap-2.md" fits,
 * "tasks/notes.md" doesn't.
 */
const planFile = /(?:plan|blueprint|roadmap|todo|tasks?|checklist)[^/]*\.md$/i;
/**
 * What may not follow the ending keeps it whole: "app.json" isn't cut to "app.js". What may not
 * precede keeps a match from starting in the middle of a path.
 */
const fileReference = /(?<![\w./-])[\w./-]+\.(?:tsx?|jsx?|json|rs|css|md|sql|py)(?![\w/])/g;
const mostFiles = 6;

/**
 * Whole words, with open stems where a star follows: "renaming" fits, but "formatting" doesn't, as
 * only "format" is listed. Without the g flag, test() keeps no position from one title to the
 * next.
 */
const mechanicalWork =
  /\b(?:renam\w*|reformat\w*|format|lint\w*|typos?|spelling|wording|comments?|docs?|readme|changelog|boilerplate|stubs?|scaffold\w*|fixtures?|snapshots?|unit tests?|imports?|labels?|icons?|styles?|css|translat\w+|(?:button|new|our|page|the) copy|bump|sort (?:the )?imports|move (?:\S+ ){0,3}(?:code|components?|constants?|files?|folders?|functions?|helpers?|types?)|remove unused|type annotations?)\b/i;
/**
 * One of these outweighs any mechanical word in the same title.
 */
const highStakes =
  /\b(?:architect\w*|schema|migrat\w+|databases?|auth\w*|security|permissions?|encrypt\w*|secrets?|tokens?|passwords?|payments?|payroll|billing|tenants?|concurren\w+|race|protocol|production|deploy\w*|delet\w+|rollback)\b/i;

const rationales: Record<TieredTask["tier"], string> = {
  tier_a_mechanical: "Deterministic, mechanical edit — verifiable by the type checker and unit tests in an isolated worktree.",
  tier_b_architectural: "High-stakes architectural or security-sensitive change — keep on frontier reviewer.",
};

export function splitChecklistIntoTiers(planFileName: string, markdown: string): ChecklistTierSplit {
  // Lines that aren't steps become empty arrays, which flatMap drops. Any status other than done
  // leaves a step open.
  const found = readPlanLines(linesOf(markdown)).flatMap((read) => (read.kind === "step" ? { title: read.label, checked: read.status === "done" } : []));
  const tasks = found.map(({ title, checked }, index): TieredTask => {
    // A title that fits neither list is treated as needing care.
    const tier = mechanicalWork.test(title) && !highStakes.test(title) ? "tier_a_mechanical" : "tier_b_architectural";
    // Without a file name match() gives null, from which Set makes an empty set.
    const targetFiles = [...new Set(title.match(fileReference))].slice(0, mostFiles);
    // Numbered from 1 over all steps in their order, so a step put in earlier shifts the ids after
    // it.
    return { id: `arb_${index + 1}`, title, tier, rationale: rationales[tier], targetFiles, checked };
  });
  const open = tasks.filter(({ checked }) => !checked);
  const tierACount = open.filter(({ tier }) => tier === "tier_a_mechanical").length;
  return {
    planFileName,
    detected: planFile.test(planFileName) && tasks.length > 0,
    totalTasks: open.length,
    tierACount,
    tierBCount: open.length - tierACount,
    estimatedIdeQuotaSavedPct: open.length === 0 ? 0 : Math.round((100 * tierACount) / open.length),
    tasks,
  };
}

/** Whether a small model could take anything off the coding program. */
export function hasSimpleSteps(markdown: string): boolean {
  // Done steps count as well, so ticking the last simple one doesn't take the answer back to
  // false. The file name has no part in sorting.
  return splitChecklistIntoTiers("", markdown).tasks.some(({ tier }) => tier === "tier_a_mechanical");
}

interface OffloadFacts {
  activeLocalModelId?: string;
  settings: AppSettings;
  localOllamaOnline: boolean;
  centralRouterFastModelId?: string;
}

/**
 * In characters, after trimming. A shorter key counts as none.
 */
const shortestKey = 10;

/** Who takes the mechanical steps off the coding program. */
export function pickTierAOffloadProvider({
  activeLocalModelId, settings, localOllamaOnline, centralRouterFastModelId,
}: OffloadFacts): TierAOffloadChoice {
  const { providers, ollamaModel, activeProvider } = settings;
  const localModel = providers.local.model || providers.local.defaultModel;
  // Comes before any key of the owner's. The model that the host has active is preferred to those
  // in the settings, and || also passes over empty names.
  if (localOllamaOnline) {
    return {
      provider: "ollama",
      modelId: activeLocalModelId || localModel || ollamaModel || "gemma4:e4b-it-qat",
      wholesaleUsdPerTurnEstimate: 0,
      isZeroCreditLocal: true,
      reason: "Local GPU / Ollama active — $0.00 zero-credit Tier-A offload.",
    };
  }
  const slot = providers[activeProvider];
  const modelId = centralRouterFastModelId || slot.model || slot.defaultModel || localModel || "active-router-default";
  // The key decides the provider, the estimate and the reason, but not the model: with nine
  // characters it is the central router at 0.003, with ten the owner's key at 0.002.
  const hasOwnKey = slot.apiKey.trim().length >= shortestKey;
  return {
    provider: hasOwnKey ? "byok" : "central_router",
    modelId,
    wholesaleUsdPerTurnEstimate: hasOwnKey ? 0.002 : 0.003,
    isZeroCreditLocal: false,
    reason: hasOwnKey
      ? `Using user's BYOK ${activeProvider} model (${modelId}) from central settings.`
      : `Pulled dynamically from active central model router (${modelId}).`,
  };
}
