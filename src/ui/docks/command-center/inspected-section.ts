import type { AtlasNode, AtlasNodeStatus, AtlasSection } from "#workbench/atlas/atlas-types.ts";
import { chooseAtlasNode } from "#workbench/atlas/card-of-node.ts";
import { setActiveVisualCard } from "#workbench/card-context/card-context-store.ts";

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
  /** When it was chosen on the map. */
  rawNode?: AtlasNode;
}

/** Shows a card of the map, and makes it the one that the owner works on. */
export function inspectNode(node: AtlasNode): SectionInspectorSelection {
  chooseAtlasNode(node);
  return selectionOf(node);
}

export function selectionOf(node: AtlasNode): SectionInspectorSelection {
  const { id, slug, title, route, status, progressPct, hasRuntimeFault, assignedBotName, files, children } = node;
  return {
    id, slug, title, route, status, progressPct, hasRuntimeFault, assignedBotName, files, rawNode: node,
    description: `${files.length} backing files · ${children.length} nested sub-views`,
  };
}

/** The same for a section of the board. */
export function inspectSection(section: AtlasSection): SectionInspectorSelection {
  const { id, title, route, progressPct, assignedBotLabel, subsections } = section;
  const files = subsections.flatMap((subsection) => subsection.files);
  const status = statusOf(section);
  const hasRuntimeFault = status === "fault";
  setActiveVisualCard({ cardId: id, slug: id, title, route, status, progressPct, files, assignedBotName: assignedBotLabel ?? null, hasRuntimeFault });
  return {
    id, slug: id, title, route, status, progressPct, hasRuntimeFault, assignedBotName: assignedBotLabel, files,
    description: `${subsections.length} sub-views · Route ${route}`,
  };
}

function statusOf({ status, progressPct }: AtlasSection): AtlasNodeStatus {
  if (status === "fault") return "fault";
  if (status === "built") return progressPct >= 100 ? "complete_tested" : "needs_testing";
  return status === "coding" ? "partially_coded" : "planning";
}
