/*
 * Turns sections of the map into the cards a phone lists, and counts those cards by status. A
 * status is settled first, from the section's own status, plan drift and faults, and the progress
 * then follows from it. Missing fields get fallbacks, so a partial section still gives a whole
 * card.
 */
import type { AtlasIndexSection, AtlasSectionAssignment } from "#common/operations/atlas-operations.ts";
import { findAssignment } from "./atlas-views.ts";

export type AtlasModuleStatus = "complete_tested" | "needs_testing" | "partially_coded" | "planning";

/** A place of the app as a phone shows it. */
export interface AtlasModuleCard {
  id: string;
  title: string;
  route: string;
  status: AtlasModuleStatus;
  progressPct: number;
  fileCount: number;
  /**
   * The larger of the written and the planned file counts, and at least 1 even when there are
   * none.
   */
  subCount: number;
  domainZone: string;
  hasRuntimeFault: boolean;
  assignedBotName: string | undefined;
  files: readonly string[];
  /**
   * Up to three plan headings, or a sentence with the file count when the plans have none.
   */
  planSummary: string;
}

type Section = Partial<Omit<AtlasIndexSection, "status">> & {
  status?: AtlasIndexSection["status"] | "fault";
  navLabel?: string;
  runtimeFault?: boolean;
};

export function atlasModuleStatus(section: Section, assignments: readonly AtlasSectionAssignment[]): AtlasModuleCard {
  const { id, navLabel, domainZone, files = [], ghostPlannedFiles = [], planSources = [] } = section;
  const route = section.route || "/";
  const hasRuntimeFault = section.runtimeFault === true || section.status === "fault";
  const status = statusOf(section, hasRuntimeFault);
  const headings = planSources.flatMap((source) => source.headings).slice(0, 3);
  return {
    id: id || section.route || "sec",
    title: section.title || navLabel || section.route || "Module",
    route,
    status,
    progressPct: progressOf(status, files.length, ghostPlannedFiles.length),
    fileCount: files.length,
    subCount: Math.max(files.length, ghostPlannedFiles.length, 1),
    domainZone: domainZone || "core",
    hasRuntimeFault,
    assignedBotName: findAssignment({ id: id ?? "", route: section.route ?? "" }, assignments)?.botName,
    files,
    planSummary: headings.join(" · ") || `${files.length} implementation file(s) mapped to ${route}`,
  };
}

/**
 * A fault outranks everything, so a built section that fails needs testing. So does one that has
 * drifted from its plan.
 */
function statusOf({ status, hasPlanDrift }: Section, hasRuntimeFault: boolean): AtlasModuleStatus {
  if (hasRuntimeFault) return "needs_testing";
  if (status === "built") return hasPlanDrift ? "needs_testing" : "complete_tested";
  return status === "coding" ? "partially_coded" : "planning";
}

/**
 * Unfinished work stays between 18 and 95, so it never looks untouched or done. Two files with one
 * planned give 67; none with five planned give 0, raised to 18; four with none planned give 100,
 * lowered to 95. The inner `Math.max` avoids dividing by zero.
 */
function progressOf(status: AtlasModuleStatus, fileCount: number, plannedCount: number): number {
  if (status === "complete_tested") return 100;
  if (status === "planning") return 0;
  return Math.min(95, Math.max(18, Math.round((fileCount / Math.max(1, fileCount + plannedCount)) * 100)));
}

export function countModules(cards: readonly AtlasModuleCard[]): { green: number; yellow: number; orange: number; red: number } {
  const count = (status: AtlasModuleStatus) => cards.filter((card) => card.status === status).length;
  const [green, yellow, orange] = [count("complete_tested"), count("needs_testing"), count("partially_coded")];
  // Red is what remains, which is the cards in planning, so the four numbers add up to all cards.
  return { green, yellow, orange, red: cards.length - green - yellow - orange };
}
