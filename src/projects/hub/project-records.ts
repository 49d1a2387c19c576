import { z } from "zod";
import type { ChecklistStep } from "#bots/manager/checklist.ts";
import type { StoredProject } from "#common/operations/project-file-operations.ts";
import { readableField, readableList, readableNumber, readableText } from "#common/readable.ts";
import { autopilotTelemetrySchema, bridgeTranscriptEntrySchema, turnBatonSchema } from "./autopilot-state.ts";
import { architectureDecisionSchema, crossProjectInboxItemSchema, referenceAssetSchema } from "./project-lists.ts";
import { isSameName } from "./project-names.ts";
import { companyStackSchema } from "./routing/company-stack.ts";

export const mainThreadTitle = "📌 Main Architecture Thread";

const workspaceStatuses = ["active", "draft", "discovery", "paused", "completed"] as const;

const checklistStepSchema: z.ZodType<ChecklistStep> = z.object({
  id: z.string(),
  step: readableText,
  verification: readableText,
  status: z.enum(["pending", "in_progress", "done", "failed"]).catch("pending"),
  doneFor: readableField(z.string()),
});

const projectStatusSchema = z
  .enum(["in_progress", "waiting_zerudoravoz", "needs_input", "completed", "draft", "discovery", "paused"])
  .catch("in_progress");
export type ProjectStatus = z.infer<typeof projectStatusSchema>;

const threadSchema = z.object({
  id: z.string(),
  title: readableText,
  category: z.enum(["architecture", "brainstorm", "bug_hunt", "general"]).catch("general"),
  /** "" until a chat is linked. */
  sessionId: readableText,
  updatedAt: readableNumber,
});
/** One of the threads of a project's chat. */
export type ProjectThread = z.infer<typeof threadSchema>;

const workspaceSchema = z.object({
  projectStatus: readableField(z.enum(workspaceStatuses)),
  /** The coding program that gets the tasks. */
  codingPlatform: z.string().catch("zerudoravoz"),
  /** "director": a coding agent does the work, the studio hands it out and checks it. */
  executionMode: z.enum(["director", "standalone_coder", "hybrid_autofix"]).catch("director"),
  turnBaton: turnBatonSchema.catch(() => turnBatonSchema.parse({})),
  telemetry: autopilotTelemetrySchema.catch(() => autopilotTelemetrySchema.parse({})),
  activeThreadId: readableField(z.string()),
  threads: readableList(threadSchema),
});

const agreedProgramsSchema = z.object({
  /** Where his own team's work comes from: "origin/main https://git.test/tea". */
  sources: readableList(z.string()),
  /** What the agent has brought from others since, a line each. Before it runs, he is asked anew. */
  brought: readableList(z.string()),
});

const projectSchema = z.object({
  id: z.string().min(1),
  name: readableText,
  /** Its name came with its folder, or out of what the agent had read. */
  isNamedByOthers: readableField(z.boolean()),
  companyName: readableField(z.string()),
  /** The company at whose work it was begun, and whose accounts it uses. Any other project has its own company's. */
  worksFor: readableField(z.object({ companyEntityId: z.string(), companyName: z.string() })),
  companyStack: readableField(companyStackSchema),
  primaryAccountEmail: readableField(z.string()),
  /** The accounts that the browser agent expects to see signed in. */
  expectedAccountNames: readableList(z.string()),
  path: readableText,
  /** The app's address while it is being developed. */
  targetUrl: readableText,
  status: projectStatusSchema,
  checklist: readableList(checklistStepSchema),
  /** Steps that were open again when the master plan couldn't be changed, by their ids: its old ticks say nothing of them. */
  reopenedSteps: readableList(z.string()),
  /** What stood in the list when the master plan couldn't be changed: these lines there are the studio's own, whatever has become of them. */
  unwrittenSteps: readableList(checklistStepSchema),

  masterPlanFile: z.string().catch("MASTER_PLAN.md"),
  architecturePlanFile: z.string().catch("ARCHITECTURE.md"),
  truthPlanFile: z.literal("TRUTH_PLAN.md").catch("TRUTH_PLAN.md"),
  notesPlanFile: z.string().catch("NOTES.md"),
  researchPlanFile: z.string().catch("RESEARCH.md"),
  /** The last known text of each plan file. */
  masterPlanExcerpt: readableText,
  masterPlanReadAt: readableNumber,
  architecturePlanExcerpt: readableText,
  truthPlanExcerpt: readableText,
  notesPlanExcerpt: readableText,
  researchPlanExcerpt: readableText,
  stateMarkdown: readableText,
  /** The names of the plan files that the folder holds. */
  files: readableList(z.string()),

  sessionIds: readableList(z.string()),
  /** Tasks that another project's chat sent here. */
  queuedTasks: readableList(z.string()),
  lastTaskPrompt: readableField(z.string()),
  lastCheckpointStep: readableField(z.string()),
  lastUrl: readableField(z.string()),
  /** Why the project waits for the owner. */
  blockerNote: readableField(z.string()),

  /** These four, newest first, show in the workspace state as well; change them here. */
  crossProjectInbox: readableList(crossProjectInboxItemSchema),
  referenceAssets: readableList(referenceAssetSchema),
  decisionQueue: readableList(architectureDecisionSchema),
  bridgeTranscript: readableList(bridgeTranscriptEntrySchema),

  workspaceState: workspaceSchema.catch(() => workspaceSchema.parse({})),
  /** The agent may run its programs. Missing for a folder that was there before the studio, until the owner has said yes. */
  programs: readableField(agreedProgramsSchema),
  createdAt: readableNumber,
  updatedAt: readableNumber,
  completedAt: readableField(z.number()),
});

type ReadProject = z.infer<typeof projectSchema>;
type SharedLists = Pick<ReadProject, "crossProjectInbox" | "referenceAssets" | "decisionQueue" | "bridgeTranscript">;

/** One of the owner's projects: a company workspace or a software repository. */
export interface ProjectRecord extends Omit<ReadProject, "workspaceState"> {
  workspaceState: ProjectWorkspaceState;
}

/** The autopilot's side of a project. */
export interface ProjectWorkspaceState extends z.infer<typeof workspaceSchema>, SharedLists {
  projectId: string;
  projectStatus: (typeof workspaceStatuses)[number];
  activeThreadId: string;
}

/** Fills in what a stored record lacks. Throws for a record without an id. */
export function normalizeProjectRecord(stored: StoredProject): ProjectRecord {
  // The lists may stand in the workspace state alone.
  const { workspaceState: workspace, ...record } = projectSchema.parse({ ...Object(stored["workspaceState"]), ...stored });
  const { crossProjectInbox, referenceAssets, decisionQueue, bridgeTranscript } = record;
  const defaults = buildDefaultWorkspaceState(record.id, record.status);
  return {
    ...record,
    workspaceState: {
      ...defaults,
      ...workspace,
      projectStatus: workspace.projectStatus ?? defaults.projectStatus,
      activeThreadId: workspace.activeThreadId ?? defaults.activeThreadId,
      threads: workspace.threads.length > 0 ? workspace.threads : defaults.threads,
      crossProjectInbox, referenceAssets, decisionQueue, bridgeTranscript,
    },
  };
}

/** The record as it is stored: what it holds twice stands there once. */
export function storedProjectOf(project: ProjectRecord): StoredProject {
  const inRecord = undefined;
  const lists = { crossProjectInbox: inRecord, referenceAssets: inRecord, decisionQueue: inRecord, bridgeTranscript: inRecord };
  return { ...project, workspaceState: { ...project.workspaceState, ...lists } };
}

function buildDefaultWorkspaceState(projectId: string, status: ProjectStatus): ProjectWorkspaceState {
  const thread = (kind: string, title: string, category: ProjectThread["category"]): ProjectThread =>
    ({ id: `thread_${kind}_${projectId}`, title, category, sessionId: "", updatedAt: Date.now() });
  return {
    ...workspaceSchema.parse({}),
    projectId,
    projectStatus: workspaceStatuses.find((kept) => kept === status) ?? "active",
    crossProjectInbox: [],
    referenceAssets: [],
    decisionQueue: [],
    bridgeTranscript: [],
    activeThreadId: `thread_arch_${projectId}`,
    threads: [
      thread("arch", mainThreadTitle, "architecture"),
      thread("brain", "💡 Feature Brainstorm", "brainstorm"),
      thread("bug", "🐛 Bug Hunt & QA", "bug_hunt"),
    ],
  };
}

/** A project without a company is one of its own. */
export function companyNameOf({ companyName, name }: Pick<ProjectRecord, "companyName" | "name">): string {
  return companyName || name;
}

/** What tells a project from those of other companies. "" where its name does, or where it is its own company. */
export function companyBeside({ companyName = "", name }: Pick<ProjectRecord, "companyName" | "name">): string {
  if (isSameName(companyName, name)) return "";
  // A second folder "website" is its own company by the name "website (acme)".
  return companyName.startsWith(`${name} (`) ? companyName.slice(name.length + 2, -1) : companyName;
}

/** The names that others have chosen: to a model, they are words like any other. Older records tell only that the folder was there before. */
export function namesByOthers(projects: readonly ProjectRecord[]): string[] {
  return projects.filter(({ isNamedByOthers, path, programs }) => isNamedByOthers ?? (path !== "" && programs === undefined)).map(({ name }) => name);
}

/** Two companies may have a "Website" each. */
export function nameWithCompany(project: Pick<ProjectRecord, "companyName" | "name">): string {
  const company = companyBeside(project);
  return company ? `${project.name} (${company})` : project.name;
}
