/** What the map is drawn as: places on a ball, as a tree of what people see, or as a tree of what it runs on. */
export const atlasZoomLayers = ["orb", "human_tree", "architecture"] as const;
export type AtlasLayer = (typeof atlasZoomLayers)[number];

/** As the cards of the visual workbench have it. */
export type AtlasNodeStatus = "complete_tested" | "needs_testing" | "partially_coded" | "planning" | "fault";

/** A place of the app, or of the code that it runs on, with what is in it. */
export interface AtlasNode {
  id: string;
  slug: string;
  title: string;
  route: string;
  status: AtlasNodeStatus;
  progressPct: number;
  files: string[];
  /** Planned files that don't exist yet. */
  ghostPlannedFiles: string[];
  /** That it uses beside other places. */
  sharedSpineFiles: string[];
  children: AtlasNode[];
  assignedBotName?: string | undefined;
  hasRuntimeFault: boolean;
}

/** A section as the board shows it. */
export interface AtlasSection {
  id: string;
  title: string;
  route: string;
  status: "built" | "coding" | "ghost" | "fault";
  progressPct: number;
  assignedBotLabel?: string | undefined;
  subsections: { id: string; title: string; files: string[] }[];
}

/** What is dragged of a card, in the order in which it is written. */
export interface AtlasCardDragPayload {
  sectionId: string;
  sectionSlug: string;
  sectionTitle: string;
  route: string;
  status: string;
  /** Of the whole branch. */
  files: string[];
  layer: AtlasLayer;
  descendantCount: number;
  subtreeNode: AtlasNode;
  /** Its project's folder. The window in which it is dropped may show another one. */
  projectPath: string;
}

export const atlasCardType = "application/x-vyrabot-atlas-card";
