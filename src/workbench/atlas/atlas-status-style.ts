import type { Tone } from "#ui/kit/tone.ts";
import type { AtlasLayer, AtlasNodeStatus, AtlasSection } from "./atlas-types.ts";

interface AtlasStatusStyle {
  label: string;
  /** Of the card, and of the line that leads to it. */
  tone: Tone;
}

const styles: Record<AtlasNodeStatus | AtlasSection["status"], AtlasStatusStyle> = {
  complete_tested: { label: "Built", tone: "done" },
  built: { label: "Built", tone: "done" },
  needs_testing: { label: "Needs testing", tone: "waiting" },
  partially_coded: { label: "In work", tone: "running" },
  coding: { label: "In work", tone: "running" },
  planning: { label: "Planned", tone: "neutral" },
  ghost: { label: "Planned", tone: "neutral" },
  fault: { label: "Fails on the page", tone: "failed" },
};

/** How a place looks in a layer of the map. The code below the places is neither built nor planned by itself: it is in use. */
export function atlasStatusStyle(status: keyof typeof styles, layer: AtlasLayer = "human_tree", hasRuntimeFault = false): AtlasStatusStyle {
  if (hasRuntimeFault) return styles.fault;
  return layer === "architecture" && status === "complete_tested" ? { label: "In use", tone: "neutral" } : styles[status];
}
