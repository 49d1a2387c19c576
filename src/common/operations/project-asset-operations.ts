import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

const assetSchema = z.looseObject({ id: z.string() });
const newAssetSchema = z.object({
  projectId: z.string(),
  projectPath: z.string(),
  title: z.string(),
  mediaType: z.string(),
  mimeType: z.string().optional(),
  dataUrl: z.string().optional(),
  textContent: z.string().optional(),
  userNotes: z.string().optional(),
  fileName: z.string(),
  sourceUrl: z.string().optional(),
  /** What a model read out of it; kept as it comes. */
  aiExtractedSpec: z.unknown().optional(),
});
const backupSchema = z.object({ project: z.looseObject({ id: z.string(), path: z.string() }), sessions: z.array(z.looseObject({ id: z.string() })) });
const planStateSchema = z.object({ projectPath: z.string(), masterPlanFile: z.string().optional() });

/** One of the records in docs/references/, as `ReferenceAsset` has them. */
export type StoredReferenceAsset = z.infer<typeof assetSchema>;

/** The plans as they stand on disk and in the plan store. */
export interface FreshPlanState {
  masterPlanFile: string;
  masterPlanExcerpt: string;
  activePlanSubtreeExcerpt?: string;
  activePlanId?: string;
  canonicalPlanMirrorPath?: string;
  activeWorkspacePlan?: { title: string; status: string };
}

export interface ProjectAssetOperations {
  /** The project's record keeps the list of them. */
  projectsAddReferenceAsset(request: z.infer<typeof newAssetSchema>): Promise<Outcome<{ asset: StoredReferenceAsset }>>;
  projectsDeleteReferenceAsset(request: { projectPath: string; assetId: string }): Promise<Outcome>;
  /** One archive in the downloads with record, chats and files, without secrets. */
  projectsExportBackup(request: z.infer<typeof backupSchema>): Promise<Outcome<{ message: string }>>;
  projectReadFreshPlanState(request: z.infer<typeof planStateSchema>): Promise<Outcome<FreshPlanState>>;
}

export const projectAssetArguments: ArgumentSchemas<ProjectAssetOperations> = {
  projectsAddReferenceAsset: z.tuple([newAssetSchema]),
  projectsDeleteReferenceAsset: z.tuple([z.object({ projectPath: z.string(), assetId: z.string() })]),
  projectsExportBackup: z.tuple([backupSchema]),
  projectReadFreshPlanState: z.tuple([planStateSchema]),
};
