import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

const inFolder = { cwd: z.string() };
const newWorktreeSchema = z.object({
  ...inFolder,
  botId: z.string().min(1),
  botName: z.string(),
  sectionId: z.string().min(1),
  sectionRoute: z.string(),
  subsectionId: z.string().optional(),
  planId: z.string().optional(),
  gpuTarget: z.string(),
});
const mergeSchema = z.object({ ...inFolder, worktreeId: z.string().min(1), humanConfirmed: z.boolean() });
const rewindSchema = z.object({
  ...inFolder,
  sectionSlug: z.string(),
  /** A commit, a tag or a checkpoint, such as "HEAD~1". */
  targetRef: z.string().min(1),
  sectionFiles: z.array(z.string()),
  sharedSpineFiles: z.array(z.string()),
  allOtherSectionFiles: z.array(z.string()),
});
const rewindNowSchema = rewindSchema.extend({
  sectionTitle: z.string(), includeSharedFiles: z.boolean(), confirmSharedFiles: z.boolean(), runTscGate: z.boolean(),
});
const archivedPlanSchema = z.object({
  ...inFolder, sectionSlug: z.string(), sectionTitle: z.string(), markdown: z.string(), summary: z.string(), exclusiveFiles: z.array(z.string()),
});
const savedPlanSchema = z.object({
  ...inFolder, slug: z.string(), title: z.string(), route: z.string(), markdown: z.string(), scopedFiles: z.array(z.string()),
});

/** A folder and branch of its own in which one place of the app is worked on. */
export interface SectionWorktree {
  id: string;
  botId: string;
  botName: string;
  sectionId: string;
  sectionRoute: string;
  branchName: string;
  /** Its folder: what works on the section works there. */
  path: string;
  status: "active" | "merged";
  createdAt: number;
}

export interface SectionRewindPreview {
  targetRef: string;
  commitShort: string;
  /** What would change, and how; "removed" for one that didn't exist then. */
  changes: { filePath: string; change: "restored" | "removed" | "recreated"; isShared: boolean }[];
}

/** A section's plan as it was kept, with a fingerprint of its files. */
export interface SectionPlanVersion {
  version: number;
  title: string;
  relPath: string;
  savedAt: number;
}

export interface SectionOperations {
  provisionSectionWorktree(request: z.infer<typeof newWorktreeSchema>): Promise<Outcome<{ worktree: SectionWorktree }>>;
  listSectionWorktrees(request: { cwd: string }): Promise<Outcome<{ worktrees: SectionWorktree[] }>>;
  /** The project is as before, or has everything. Without `humanConfirmed` it may answer that the owner has to agree first. */
  verifyAndMergeWorktree(request: z.infer<typeof mergeSchema>): Promise<
    | { ok: true; /** A check of types ran, and found nothing new. */ isTypeChecked: boolean }
    | { ok: false; error: string; requiresHumanConfirmation?: boolean; humanGateReason?: string; conflictingFiles?: string[] }
  >;
  /** What was never merged is kept as a checkpoint of the project first. */
  removeSectionWorktree(request: { cwd: string; worktreeId: string }): Promise<Outcome>;

  atlasPreviewSurgicalRewind(request: z.infer<typeof rewindSchema>): Promise<Outcome<{ preview: SectionRewindPreview } & SectionRewindPreview>>;
  atlasExecuteSurgicalRewind(request: z.infer<typeof rewindNowSchema>): Promise<
    Outcome<{ restoredFiles: string[]; preRewindTag: string; isTypeChecked: boolean }>
  >;
  atlasArchiveSectionPlan(request: z.infer<typeof archivedPlanSchema>): Promise<Outcome<{ record: SectionPlanVersion }>>;
}

/** Called by channel name. */
export interface SectionChannels {
  /** The newest first. */
  "studio:section-plan-list"(request: { cwd: string; slug: string }): Promise<Outcome<{ versions: SectionPlanVersion[] }>>;
  "studio:section-merkle-drift"(request: { cwd: string; slug: string; scopedFiles: string[] }): Promise<
    Outcome<{ drifted: boolean; latestVersion: number; badgeText: string; changedFiles: string[]; durationMs: number }>
  >;
  "studio:section-plan-save"(request: z.infer<typeof savedPlanSchema>): Promise<Outcome<{ record: SectionPlanVersion }>>;
}

export const sectionArguments: ArgumentSchemas<SectionOperations & SectionChannels> = {
  provisionSectionWorktree: z.tuple([newWorktreeSchema]),
  listSectionWorktrees: z.tuple([z.object(inFolder)]),
  verifyAndMergeWorktree: z.tuple([mergeSchema]),
  removeSectionWorktree: z.tuple([z.object({ ...inFolder, worktreeId: z.string().min(1) })]),
  atlasPreviewSurgicalRewind: z.tuple([rewindSchema]),
  atlasExecuteSurgicalRewind: z.tuple([rewindNowSchema]),
  atlasArchiveSectionPlan: z.tuple([archivedPlanSchema]),
  "studio:section-plan-list": z.tuple([z.object({ ...inFolder, slug: z.string() })]),
  "studio:section-merkle-drift": z.tuple([z.object({ ...inFolder, slug: z.string(), scopedFiles: z.array(z.string()) })]),
  "studio:section-plan-save": z.tuple([savedPlanSchema]),
};
