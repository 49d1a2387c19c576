/*
 * Turns the index of an app into the two views of it: a tree of nodes for the map, and a flat list
 * of sections for the board. Both find faults and bots in the same facts, but the tree translates
 * each state into its own words and nests parts as children, while the board keeps the words of
 * the index. Nothing is stored between calls, and arrays of the index are passed on uncopied, so
 * whoever changes a node's files changes the index.
 */
import type { AtlasEngine, AtlasIndex, AtlasIndexSection, AtlasSectionAssignment, AtlasSubsection } from "#common/operations/atlas-operations.ts";
import type { AtlasLayer, AtlasNode, AtlasNodeStatus, AtlasSection } from "./atlas-types.ts";

export interface AtlasFacts {
  index: AtlasIndex;
  assignments: readonly AtlasSectionAssignment[];
  /** Ids of sections in which the running page has failed. */
  faults?: ReadonlySet<string>;
}

/**
 * `fault` and `needs_testing` are missing here because nodeOfSection settles them before it looks
 * up the status.
 */
const statuses: Record<AtlasIndexSection["status"], AtlasNodeStatus> = { built: "complete_tested", coding: "partially_coded", ghost: "planning" };

/** The map as a tree: of places with their parts, or of the code that they lean on. */
export function atlasTree(facts: AtlasFacts, layer: AtlasLayer): AtlasNode[] {
  return layer === "architecture" ? facts.index.engines.map(nodeOfEngine) : facts.index.sections.map((section) => nodeOfSection(section, facts));
}

/** The same places for the board. */
export function atlasBoard(facts: AtlasFacts): AtlasSection[] {
  return facts.index.sections.map((section) => ({
    id: section.id,
    title: section.title,
    route: section.route,
    status: facts.faults?.has(section.id) ? "fault" : section.status,
    progressPct: section.progressPct,
    assignedBotLabel: findAssignment(section, facts.assignments)?.botName,
    subsections: partsOf(section),
  }));
}

/** All files of a section stand in one of them: those that no part has for itself are the section's own page. */
function partsOf({ id, title, files, subsections }: AtlasIndexSection): AtlasSection["subsections"] {
  // With files a, b and c, and a part that has b, the section comes first with a and c. One
  // without parts is listed even with no files, so the result is never empty.
  const inParts = new Set(subsections.flatMap((part) => part.files));
  const own = files.filter((file) => !inParts.has(file));
  return own.length > 0 || subsections.length === 0 ? [{ id, title, files: own }, ...subsections] : subsections;
}

export function findAssignment(
  section: Pick<AtlasIndexSection, "id" | "route">,
  assignments: readonly AtlasSectionAssignment[],
): AtlasSectionAssignment | undefined {
  // The first match in list order wins, by id or by route. Without the check for "", places that
  // have no route, such as engines, would match each other's assignments.
  return assignments.find(({ sectionId, route }) => sectionId === section.id || (route !== "" && route === section.route));
}

function nodeOfSection(section: AtlasIndexSection, { assignments, faults }: AtlasFacts): AtlasNode {
  const hasRuntimeFault = faults?.has(section.id) ?? false;
  const isUntested = section.status === "built" && section.hasPlanDrift;
  // A fault outranks plan drift, and drift counts only once a section is built: one in coding
  // stays `partially_coded`.
  const status = hasRuntimeFault ? "fault" : isUntested ? "needs_testing" : statuses[section.status];
  const { id, slug, title, route, progressPct, files, ghostPlannedFiles, sharedSpineFiles } = section;
  return {
    id, slug, title, route, status, progressPct, files, ghostPlannedFiles, sharedSpineFiles, hasRuntimeFault,
    children: section.subsections.map((part) => nodeOfPart(part, faults?.has(part.id) ?? false)),
    assignedBotName: findAssignment(section, assignments)?.botName,
  };
}

/**
 * The fault is looked up by the part's own id, so it doesn't mark the section around it.
 */
function nodeOfPart({ id, slug, title, route, files, ghostPlannedFiles, isPlanned = false }: AtlasSubsection, hasRuntimeFault: boolean): AtlasNode {
  return {
    id, slug, title, route, files, ghostPlannedFiles, sharedSpineFiles: [], children: [], hasRuntimeFault,
    status: hasRuntimeFault ? "fault" : isPlanned ? "planning" : "complete_tested",
    progressPct: isPlanned ? 0 : 100,
  };
}

/**
 * The fixed `complete_tested` is what atlasStatusStyle shows as "In use" in this layer.
 */
function nodeOfEngine({ id, slug, title, files }: AtlasEngine): AtlasNode {
  return {
    id, slug, title, files, route: "", status: "complete_tested", progressPct: 100, ghostPlannedFiles: [], sharedSpineFiles: [], children: [],
    hasRuntimeFault: false,
  };
}
