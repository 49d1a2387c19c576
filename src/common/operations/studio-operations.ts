import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

const ofPlan = { cwd: z.string(), planId: z.string().optional() };
const stageSchema = z.object({
  ...ofPlan,
  planTitle: z.string().optional(),
  relPath: z.string(),
  proposedContent: z.string(),
  sectionRoute: z.string().optional(),
  phaseLabel: z.string().optional(),
  editorModelId: z.string().optional(),
  /** Of the file that this was made from, where that isn't the one of now: as with what has waited before. */
  baseDiskSha256: z.string().nullable().optional(),
});
const acceptSchema = z.object({
  ...ofPlan,
  relPaths: z.array(z.string()).optional(),
  approvalMode: z.string(),
  /** The owner has just confirmed the sensitive files. */
  humanApproved: z.boolean(),
});
const rejectSchema = z.object({ ...ofPlan, relPaths: z.array(z.string()).optional() });
const detailSchema = z.object({ ...ofPlan, relPath: z.string() });
const fileSchema = z.object({ cwd: z.string(), relPath: z.string() });
/** The marks of findings that the owner has dismissed. */
const dismissed = z.array(z.string()).optional();
/** What the owner looks at in that project, by the names that coding programs read. */
const sidekickSchema = z.looseObject({ projectPath: z.string() });
const scanSchema = z.object({ cwd: z.string(), dismissed });
const launchpadSchema = z.object({
  workspaceRoot: z.string(),
  /** Null while the app shows nowhere. */
  consoleErrorsCount: z.number().nullable(),
  dismissed,
  createRollbackTag: z.boolean(),
  skipTscForFastAudit: z.boolean(),
});

/** A file that waits, beside the project's own, until the owner takes it over. */
export interface StagedEditEntry {
  relPath: string;
  planId: string;
  planTitle?: string;
  sectionRoute?: string;
  phaseLabel?: string;
  status: "new" | "modified";
  /** Of the file when this was staged. */
  baseDiskSha256: string | null;
  stagedSha256: string;
  additions: number;
  deletions: number;
  tsErrorCount: number;
  requiresHumanGate: boolean;
  stagedAt: number;
}

export interface DiffRow {
  leftLine: number | null;
  leftText: string;
  leftType: "equal" | "del" | "empty";
  rightLine: number | null;
  rightText: string;
  rightType: "equal" | "add" | "empty";
}

export interface SideBySideDiff {
  ops: unknown[];
  sideBySide: DiffRow[];
  additions: number;
  deletions: number;
}

export interface StagedDiagnostic {
  line: number;
  message: string;
}

export interface StagedAcceptResult {
  ok: boolean;
  appliedFiles: string[];
  /** They wait for the owner; nothing was written. */
  pausedForHumanGate?: string[];
  checkpointTag?: string;
  error?: string;
}

export interface SecurityFinding {
  id: string;
  /** The same for the same line of a file, wherever it moves to. */
  mark?: string;
  category: string;
  severity: "critical" | "warning" | "info";
  title: string;
  detail: string;
  /** A file, or the address of an answer. */
  source: string;
  line?: number;
  remediation: string;
  detectedAt: number;
  resolved?: boolean;
}

export interface SlopsquattingReport {
  ok: boolean;
  scannedAt: number;
  packagesChecked: number;
  criticalCount: number;
  warningCount: number;
  blockedForDeploy: boolean;
  offlineDegraded: boolean;
  findings: { packageName: string; severity: "critical" | "warning"; detail: string }[];
}

export interface LaunchpadCheck {
  id: string;
  label: string;
  passed: boolean;
  blocking: boolean;
  severity: "pass" | "warn" | "fail";
  detail: string;
  durationMs: number;
}

export interface PreDeployLaunchpadReport {
  ok: boolean;
  readyToDeploy: boolean;
  ranAt: number;
  workspaceRoot: string;
  rollbackTag: string | null;
  checks: LaunchpadCheck[];
  /** What the files show; see `studioSecurityScanWorkspace`. Missing where they weren't read. */
  findings?: SecurityFinding[] | undefined;
  /** The folder as it was checked; see `studioReadFilesState`. */
  filesState?: string;
}

/** The code workbench's side of a project's folder. What is read here is written back: secrets stand in it as they are. */
export interface StudioOperations {
  readWorkbenchFile(request: z.infer<typeof fileSchema>): Promise<Outcome<{ exists: boolean; content: string }>>;
  /** Of every plan, when none is named. */
  studioListStaged(request: { cwd: string; planId?: string | undefined }): Promise<Outcome<{ entries: StagedEditEntry[] }>>;
  studioGetStagedDetail(request: z.infer<typeof detailSchema>): Promise<
    Outcome<{ entry: StagedEditEntry; originalContent: string; stagedContent: string; diff: SideBySideDiff }>
  >;
  studioStageFile(request: z.infer<typeof stageSchema>): Promise<
    Outcome<{ entry: StagedEditEntry; diagnostics: StagedDiagnostic[]; diff: SideBySideDiff }>
  >;
  /** All files or none, and none over newer work. */
  studioAcceptStaged(request: z.infer<typeof acceptSchema>): Promise<StagedAcceptResult>;
  studioRejectStaged(request: z.infer<typeof rejectSchema>): Promise<{ ok: boolean; removed: string[] }>;
  /** With the project's own program. */
  studioFormatOrLint(request: { cwd: string; relPath: string; tool: string }): Promise<{ ok: boolean; output?: string; error?: string }>;
  studioSecurityScanWorkspace(request: z.infer<typeof scanSchema>): Promise<Outcome<{ findings: SecurityFinding[] }>>;
  /** Another text as soon as any file of the project has changed. */
  studioReadFilesState(request: { cwd: string }): Promise<Outcome<{ filesState: string }>>;
  /** What coding programs are told of the screen; each caller sets its own fields. */
  studioUpdateSidekickContext(context: z.infer<typeof sidekickSchema>): Promise<void>;
}

/** Called by channel name. */
export interface StudioChannels {
  "ide:slopsquatting-scan"(request: { workspaceRoot: string; checkOnlineRegistry: boolean }): Promise<SlopsquattingReport>;
  "ide:pre-deploy-launchpad-run"(request: z.infer<typeof launchpadSchema>): Promise<PreDeployLaunchpadReport>;
}

export const studioArguments: ArgumentSchemas<StudioOperations & StudioChannels> = {
  readWorkbenchFile: z.tuple([fileSchema]),
  studioListStaged: z.tuple([z.object(ofPlan)]),
  studioGetStagedDetail: z.tuple([detailSchema]),
  studioStageFile: z.tuple([stageSchema]),
  studioAcceptStaged: z.tuple([acceptSchema]),
  studioRejectStaged: z.tuple([rejectSchema]),
  studioFormatOrLint: z.tuple([z.object({ cwd: z.string(), relPath: z.string(), tool: z.string() })]),
  studioSecurityScanWorkspace: z.tuple([scanSchema]),
  studioReadFilesState: z.tuple([z.object({ cwd: z.string() })]),
  studioUpdateSidekickContext: z.tuple([sidekickSchema]),
  "ide:slopsquatting-scan": z.tuple([z.object({ workspaceRoot: z.string(), checkOnlineRegistry: z.boolean() })]),
  "ide:pre-deploy-launchpad-run": z.tuple([launchpadSchema]),
};
