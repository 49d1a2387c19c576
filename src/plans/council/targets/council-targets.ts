/*
 * Gathers the seats that exist right now and settles which of them take part in the next run. The
 * catalogue joins the sources and adds the lenses; resolveCouncilTargets then filters by privacy,
 * picks, cuts to size and fills in what is still open, in that order. As the filter comes first,
 * neither a chosen seat nor a recommended one gets past it.
 */
import type { AppSettings } from "#settings/app-settings.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";
import { loadSettings } from "#settings/settings-store.ts";
import type { CouncilTarget, ReviewStudioPrefs, RoleLens } from "../council-types.ts";
import { staysWithOwner } from "../seats/seat-privacy.ts";
import { councilPrefs } from "./council-prefs.ts";
import { recommendCouncilMix } from "./recommend-council-mix.ts";
import { cloudTargets, localTargets, serverTargets, webAiTargetsInUse } from "./seat-sources.ts";

interface CouncilSeats {
  targets: CouncilTarget[];
  prefs: ReviewStudioPrefs;
  tooltip: string;
}

const mostSeats = 8;
/**
 * By place in the run, for seats that have no lens yet. From the fourth on the last one is used
 * again.
 */
const lensesBySeat: readonly RoleLens[] = ["architecture", "security_dlp", "scale_cost"];

/** Every seat that can be asked as things stand. */
export function listCouncilTargetCatalogue(settings: AppSettings, prefs: ReviewStudioPrefs): CouncilTarget[] {
  // The order counts: the mix fills its free places from the front of this list, so local models
  // come first.
  const targets = [...localTargets(prefs), ...cloudTargets(settings), ...serverTargets(prefs), ...webAiTargetsInUse(prefs)];
  return targets.map((target) => {
    const usualLens = target.backend === "local_ollama" ? "scale_cost" : undefined;
    return { ...target, roleLens: prefs.targetRoleLenses[target.id] ?? usualLens };
  });
}

/** The seats of the next run: those that the owner has chosen, else a mix of different models. */
export function resolveCouncilTargets({ settings = loadSettings(), prefs = councilPrefs.getState(), maxSeats }: {
  settings?: AppSettings;
  prefs?: ReviewStudioPrefs;
  maxSeats?: number;
} = {}): CouncilSeats {
  const privacyModeEnabled = isLocalOnly(settings);
  const availableTargets = listCouncilTargetCatalogue(settings, prefs).filter((target) => !privacyModeEnabled || staysWithOwner(target, prefs));
  const seats = Math.max(1, maxSeats ?? (prefs.mode === "single" ? 1 : mostSeats));
  // Keeps the owner's order. An id without an available seat drops out, and when none is left the
  // mix steps in.
  const chosen = prefs.selectedTargetIds.flatMap((id) => availableTargets.find((target) => target.id === id) ?? []);
  const wanted = chosen.length > 0 ? chosen : recommendCouncilMix({ availableTargets, maxSeats: seats, privacyModeEnabled }).targets;
  const targets = wanted.slice(0, prefs.mode === "single" ? 1 : seats).map((target, seat): CouncilTarget => ({
    ...target,
    thinkingLevel: prefs.targetThinkingLevels[target.id] ?? prefs.thinkingLevel ?? "high",
    roleLens: target.roleLens ?? lensesBySeat[Math.min(seat, lensesBySeat.length - 1)],
  }));
  const names = targets.map(({ label, thinkingLevel }) => `${label} (${thinkingLevel})`).join(" + ");
  const tooltip = names ? `1-Click Submit Review with: ${names}` : "Click to configure a reviewer model in Review Studio";
  return { targets, prefs, tooltip };
}
