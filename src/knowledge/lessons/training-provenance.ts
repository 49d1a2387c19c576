/*
 * Decides whether a change may be used for training, and says on what ground. The checks run from
 * strictest to mildest: a proprietary model blocks outright, then a single tainted file does, and
 * only then do the caller's flags choose a label.
 */
import { frontierEditTaints, isProprietaryFrontierModel, type FrontierEditTaintMap } from "./edit-taint.ts";

/** Whether the owner's own models may learn from a change. */
export interface ProvenanceVerdict {
  trainingEligible: boolean;
  trainingProvenance:
    | "frontier_proprietary_blocked" | "frontier_disk_edit_tainted"
    | "human_authored_verified" | "local_rlvr_self_play" | "local_open_weights_verified";
  /** Only where they may not. */
  taintReason?: string;
}

export function classifyTrainingProvenance({ generatorModelId, touchedFiles, taintMap = frontierEditTaints, nowMs, isHumanAuthored, isSelfPlay }: {
  generatorModelId: string;
  touchedFiles: readonly string[];
  taintMap?: FrontierEditTaintMap;
  nowMs?: number;
  isHumanAuthored?: boolean;
  isSelfPlay?: boolean;
}): ProvenanceVerdict {
  // Comes before the flags, so isHumanAuthored can't make the output of such a model eligible.
  if (isProprietaryFrontierModel(generatorModelId)) {
    const taintReason = `Proprietary frontier model "${generatorModelId}" is permanently excluded from training datasets.`;
    return { trainingEligible: false, trainingProvenance: "frontier_proprietary_blocked", taintReason };
  }
  const taints = taintMap.findTaintedFiles(touchedFiles, nowMs);
  const [first] = taints;
  if (first) {
    const paths = taints.map(({ normalizedPath }) => normalizedPath).join(", ");
    const taintReason = `FRONTIER_DISK_EDIT_TAINT on ${paths} (edited by ${first.modelId}).`;
    return { trainingEligible: false, trainingProvenance: "frontier_disk_edit_tainted", taintReason };
  }
  // Human authorship wins if both flags are set. Without either, as when a lesson is published,
  // the label is "local_open_weights_verified".
  const trainingProvenance = isHumanAuthored ? "human_authored_verified" : isSelfPlay ? "local_rlvr_self_play" : "local_open_weights_verified";
  return { trainingEligible: true, trainingProvenance };
}
