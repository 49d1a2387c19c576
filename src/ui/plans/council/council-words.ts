/*
 * Holds the wording for review lenses and thinking levels and turns both into option lists for the
 * form fields.
 */
import { thinkingLevels, type ThinkingLevel } from "#models/clients/thinking-level.ts";
import { roleLenses, type RoleLens } from "#plans/council/council-types.ts";

/**
 * The Record type makes the compiler ask for a name as soon as a lens is added.
 */
export const lensNames: Record<RoleLens, string> = {
  architecture: "Architecture",
  security_dlp: "Security and data",
  scale_cost: "Scale and cost",
  ux_edge_cases: "Users and edge cases",
};

/** `label` says all, `short` fits a button. */
export const levelNames: Record<ThinkingLevel, { label: string; short: string }> = {
  low: { label: "Quick look", short: "Low" },
  medium: { label: "Each main path once", short: "Medium" },
  high: { label: "Every path, also where steps fail", short: "High" },
};

/**
 * The order on screen is that of roleLenses, not that of the names above.
 */
export const lensOptions = roleLenses.map((value) => ({ value, label: lensNames[value] }));
export const levelOptions = thinkingLevels.map((value) => ({ value, ...levelNames[value] }));
