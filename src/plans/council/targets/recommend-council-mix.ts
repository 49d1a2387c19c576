/*
 * Picks reviewers in two passes that add to one list. The first goes through the lenses and seats
 * for each the best match from a family that isn't there yet; the second fills the places left
 * from the front of the allowed seats, whatever their family. Seats are copied when they get their
 * lens, so those passed in stay as they are.
 */
import type { CouncilTarget, RoleLens } from "../council-types.ts";
import { isCloudSeat } from "../seats/seat-privacy.ts";
import { modelFamilyOf } from "./model-family.ts";

const mostRecommendedSeats = 3;

type SeatRule = (target: CouncilTarget) => boolean;
const hasId = (id: string): SeatRule => (target) => target.id === id;

/** For each lens whom to ask, the best first. */
const mixRules: readonly { roleLens: RoleLens; rules: readonly SeatRule[] }[] = [
  {
    roleLens: "scale_cost",
    rules: [
      ({ backend, unloadAfterReview }) => backend === "local_ollama" && unloadAfterReview === true,
      ({ backend, modelId }) => backend === "local_ollama" && !/1\.5b|0\.5b|1b/i.test(modelId),
    ],
  },
  { roleLens: "architecture", rules: ["byok:gemini-4-argon", "byok:gemini-3.8-flash", "web_ai:gemini"].map(hasId) },
  {
    roleLens: "security_dlp",
    rules: [
      ...["byok:claude", "lan_ollama:custom", "self_hosted:custom", "byok:openai", "web_ai:claude"].map(hasId),
      ({ backend }) => backend === "mcp_bridge",
    ],
  },
];

/** At most three reviewers, as different from each other as can be. */
export function recommendCouncilMix({ availableTargets, maxSeats = mostRecommendedSeats, privacyModeEnabled = false }: {
  availableTargets: readonly CouncilTarget[];
  maxSeats?: number;
  privacyModeEnabled?: boolean;
}): { targets: CouncilTarget[]; summary: string } {
  const allowed = availableTargets.filter((target) => !privacyModeEnabled || !isCloudSeat(target));
  // A wish for 8 gives 3, and one for 0 still gives 1.
  const most = Math.min(Math.max(maxSeats, 1), mostRecommendedSeats);
  const targets: CouncilTarget[] = [];
  const isSeated = ({ id }: CouncilTarget) => targets.some((seated) => seated.id === id);
  const familyOf = ({ modelId, backend }: CouncilTarget) => modelFamilyOf(modelId, backend);
  const isNewFamily = (target: CouncilTarget) => !targets.some((seated) => familyOf(seated) === familyOf(target));

  for (const { roleLens, rules } of mixRules) {
    if (targets.length === most) break;
    // Each rule searches all allowed seats, and the first rule with a hit decides, wherever its
    // seat stands in the list. Without a hit the lens goes to nobody.
    const found = rules.map((rule) => allowed.find((target) => rule(target) && !isSeated(target) && isNewFamily(target))).find(Boolean);
    if (found) targets.push({ ...found, roleLens });
  }
  for (const target of allowed) {
    if (targets.length === most) break;
    // Models of 1b may fill up, though the rule for local models above passes them over.
    if (isSeated(target) || /1\.5b|0\.5b/i.test(target.modelId)) continue;
    // A small model that is the only one to be had thus gets "architecture".
    targets.push({ ...target, roleLens: targets.length === 0 ? "architecture" : "ux_edge_cases" });
  }
  const names = targets.map(({ label }) => label).join(" + ");
  const summary = names
    ? `Recommended ${targets.length}-Model Mix: ${names}`
    : "Connect a local Ollama model, Web AI account, or API key to run a review.";
  return { targets, summary };
}
