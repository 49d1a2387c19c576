import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

const inFolder = { cwd: z.string() };
/** As a card was dropped: the host takes slug, route and files from its own map, by the section's id. */
const droppedSectionSchema = z.looseObject({ sectionId: z.string().min(1), sectionTitle: z.string().optional(), route: z.string().optional() });
const dropSchema = z.object({
  /** Without one, the active project's folder. */
  cwd: z.string().optional(),
  botId: z.string().min(1),
  botName: z.string(),
  section: droppedSectionSchema,
  planId: z.string().optional(),
});
const draggedSectionSchema = z.object({
  sectionId: z.string(), sectionSlug: z.string(), sectionTitle: z.string(), route: z.string(), status: z.string(), files: z.array(z.string()),
});
const savedPlanSchema = z.object({
  ...inFolder,
  fileName: z.string(),
  content: z.string(),
  /** The text that the editor began with. Where another stands on disk by now, nothing is written. */
  basedOn: z.string().optional(),
});
const themeSchema = z.object({ ...inFolder, template: z.string(), writeToDisk: z.boolean() });

/** A part of a section that has a route, or a folder, of its own. */
export interface AtlasSubsection {
  id: string;
  slug: string;
  title: string;
  route: string;
  /** Of the section's own files, those that it uses. */
  files: string[];
  /** Planned files that don't exist yet. */
  ghostPlannedFiles: string[];
  /** Nothing but a plan knows it. */
  isPlanned?: boolean;
}

/** A place of the owner's app: the first part of its routes, or a folder where it has none. */
export interface AtlasIndexSection {
  /** Stays the same as long as the place has its route. */
  id: string;
  slug: string;
  /** "" for one that has none, such as a folder. */
  route: string;
  title: string;
  /** "ghost": planned only. */
  status: "built" | "coding" | "ghost";
  progressPct: number;
  /** A plan says that something of it is done, which isn't there. */
  hasPlanDrift: boolean;
  /** That it alone uses, those of its subsections among them. */
  files: string[];
  ghostPlannedFiles: string[];
  /** That it uses beside other sections. */
  sharedSpineFiles: string[];
  domainZone: string;
  /** Where the project's plans speak of it. */
  planSources: { fileName: string; headings: string[] }[];
  subsections: AtlasSubsection[];
}

/** A folder of code that is no place of the app: what all places lean on, and the server. */
export interface AtlasEngine {
  id: string;
  slug: string;
  title: string;
  files: string[];
}

export interface AtlasIndex {
  /** Where the routes were found: in a router's table, in file names, or nowhere. */
  routesFrom: "router" | "file_names" | "folders";
  sections: AtlasIndexSection[];
  engines: AtlasEngine[];
  builtAt: number;
}

export interface AtlasSectionAssignment {
  id: string;
  botId: string;
  botName: string;
  sectionId: string;
  sectionTitle: string;
  route: string;
  /** The bot works on it in a folder and on a branch of its own. */
  worktreeEnabled: boolean;
  worktreeBranch?: string;
}

/** One of the four plans that the command center shows. */
export interface MasterPlanFile {
  key: string;
  fileName: string;
  /** The name that it has in this project, where that is another. */
  ownFileName?: string;
  exists: boolean;
  content: string;
  /** The others were changed long after it. */
  driftWarning?: string;
}

export interface WrittenPlan {
  /** The name that the plan has in this project. */
  fileName: string;
  content: string;
}

/** The owner's app as a map of places. */
export interface AtlasOperations {
  /** What hasn't changed on disk since the last time isn't read again, unless `forceRebuild` says so. */
  atlasBuildIndex(request: { cwd: string; forceRebuild: boolean }): Promise<Outcome<{ index: AtlasIndex }>>;
  /** The project whose map this window shows, null for none: its changes on disk are told as "onAtlasChanged". */
  atlasFollow(request: { cwd: string | null }): Promise<void>;
  /** Without a folder, of the active project. */
  atlasGetAssignments(request?: { cwd?: string | undefined }): Promise<{ assignments: AtlasSectionAssignment[] }>;
  atlasDropAssign(request: z.infer<typeof dropSchema>): Promise<
    Outcome<{
      parallelWorktreeTriggered: boolean;
      assignment: AtlasSectionAssignment;
      /** Why the bot got no folder of its own, though another works on the app at the same time. */
      worktreeProblem?: string;
    }>
  >;
  atlasRemoveAssignment(request: { cwd: string; assignmentId: string }): Promise<Outcome>;
  /** Tells the studio's other windows what the owner is dragging. */
  atlasDragStart(section: z.infer<typeof draggedSectionSchema>): Promise<void>;
  /** The plans of the project in a folder; its callers look for them in either place. */
  atlasReadFourPlans(request: { cwd: string }): Promise<Outcome<{ plans: MasterPlanFile[]; snapshot: { plans: MasterPlanFile[] } }>>;
  /** Without secrets, of which it tells the number. The text before is kept. `written` is what then stands on disk. */
  atlasSaveMasterPlan(request: z.infer<typeof savedPlanSchema>): Promise<Outcome<{ dlpRedactionCount: number; written: WrittenPlan }>>;
  /** A theme plan from the colours and sizes that the project's styles use. */
  atlasExtractThemePlan(request: z.infer<typeof themeSchema>): Promise<
    Outcome<{ markdown: string; scannedFiles: number; extractedVarCount: number; extractedColorCount: number }>
  >;
}

export interface AtlasEvents {
  /** Files of a followed project have changed. */
  onAtlasChanged: { cwd: string };
  onAtlasAssignmentUpdated: { cwd: string };
  onAtlasDragStart: z.infer<typeof draggedSectionSchema>;
}

export const atlasArguments: ArgumentSchemas<AtlasOperations> = {
  atlasBuildIndex: z.tuple([z.object({ ...inFolder, forceRebuild: z.boolean() })]),
  atlasFollow: z.tuple([z.object({ cwd: z.string().nullable() })]),
  atlasGetAssignments: z.tuple([z.object({ cwd: z.string().optional() }).optional()]),
  atlasDropAssign: z.tuple([dropSchema]),
  atlasRemoveAssignment: z.tuple([z.object({ ...inFolder, assignmentId: z.string() })]),
  atlasDragStart: z.tuple([draggedSectionSchema]),
  atlasReadFourPlans: z.tuple([z.object(inFolder)]),
  atlasSaveMasterPlan: z.tuple([savedPlanSchema]),
  atlasExtractThemePlan: z.tuple([themeSchema]),
};
