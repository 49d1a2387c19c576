/*
 * Brings nodes of the map, sections of the board and a bot's assignments into the one shape that
 * the inspector shows. A section is first turned into a node without children and then takes the
 * same way as a real node, so both get their fields from `selectionOf`. Assignments are looked up
 * in the map and end in one of these two ways.
 */
import type { AtlasSectionAssignment } from "#common/operations/atlas-operations.ts";
import { findAtlasPath } from "#workbench/atlas/atlas-subtree.ts";
import type { AtlasNode, AtlasNodeStatus, AtlasSection } from "#workbench/atlas/atlas-types.ts";
import type { AppMap } from "./atlas/use-app-map.ts";

/** What the inspector shows of a place of the app. */
export interface SectionInspectorSelection {
  id: string;
  slug: string;
  title: string;
  route: string;
  status: AtlasNodeStatus;
  progressPct: number;
  hasRuntimeFault: boolean;
  assignedBotName: string | undefined;
  files: readonly string[];
  description: string;
  /**
   * For a section this is a node made up on the spot, not one out of the map's trees.
   */
  rawNode: AtlasNode;
}

export function selectionOf(node: AtlasNode): SectionInspectorSelection {
  const { id, slug, title, route, status, progressPct, hasRuntimeFault, assignedBotName, files, children } = node;
  return {
    id, slug, title, route, status, progressPct, hasRuntimeFault, assignedBotName, files, rawNode: node,
    description: `${files.length} backing files · ${children.length} nested sub-views`,
  };
}

/** The same for a section of the board. */
export function selectionOfSection(section: AtlasSection): SectionInspectorSelection {
  const { id, title, route, progressPct, assignedBotLabel, subsections } = section;
  const status = statusOf(section);
  // Parts may share files, so the set keeps each path once, in the order of its first appearance.
  const node: AtlasNode = {
    id, slug: id, title, route, status, progressPct, assignedBotName: assignedBotLabel, hasRuntimeFault: status === "fault",
    files: [...new Set(subsections.flatMap(({ files }) => files))], ghostPlannedFiles: [], sharedSpineFiles: [], children: [],
  };
  // Replaces the node's description, which would speak of 0 nested sub-views because the made-up
  // node has no children.
  return { ...selectionOf(node), description: `${subsections.length} sub-views · Route ${route}` };
}

/** What of the app a bot has: sections, and parts of them. */
export function placesOf(assignments: readonly Pick<AtlasSectionAssignment, "sectionId" | "route">[], { sections, nodes }: Pick<AppMap, "sections" | "nodes">): SectionInspectorSelection[] {
  const allNodes = [...nodes.human_tree, ...nodes.architecture];
  return assignments.flatMap(({ sectionId, route }) => {
    const section = sections.find(({ id }) => id === sectionId);
    // A section with this id wins, and the trees are searched only without one.
    const node = section ? undefined : findAtlasPath(allNodes, sectionId).at(-1);
    if (node) return selectionOf(node);
    // Its id changes when the place gets a route, or loses it.
    const known = section ?? sections.find((other) => route !== "" && other.route === route);
    // An empty array adds nothing in `flatMap`, so a place that is gone leaves no gap.
    return known ? selectionOfSection(known) : [];
  });
}

function statusOf({ status, progressPct }: AtlasSection): AtlasNodeStatus {
  if (status === "fault") return "fault";
  // At 99 percent a built section still needs testing; from 100 on it counts as tested.
  if (status === "built") return progressPct >= 100 ? "complete_tested" : "needs_testing";
  return status === "coding" ? "partially_coded" : "planning";
}
