import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

const inFolder = { cwd: z.string() };
const frameSchema = z.object({ url: z.string(), line: z.number(), column: z.number() });
const positionSchema = z.object({
  ...inFolder,
  /** Where the page was served from: only its own scripts are read. */
  pageUrl: z.string(),
  /** Of the stack with which the page made the element, innermost first. */
  frames: z.array(frameSchema).max(60),
});
const blueprintSchema = z.object({
  ...inFolder,
  projectTitle: z.string(),
  activeRoute: z.string(),
  lastGreenTag: z.string().nullable().optional(),
  flightCheckPassed: z.boolean(),
  checklist: z.array(z.object({ text: z.string(), done: z.boolean() })),
  cards: z.array(z.object({ title: z.string(), route: z.string(), status: z.string(), progressPct: z.number() })),
});
const flowStepSchema = z.object({
  action: z.enum(["open", "click", "type", "choose", "key"]),
  selector: z.string(),
  /** What the element says of itself. */
  label: z.string().optional(),
  value: z.string().optional(),
  url: z.string().optional(),
  /** The page never gave its value away. */
  isSecret: z.boolean().optional(),
});
const flowSchema = z.object({ ...inFolder, slug: z.string(), route: z.string(), steps: z.array(flowStepSchema).max(2000) });
const lintSchema = z.object({ ...inFolder, planMarkdown: z.string() });

/** What the owner did on the live page, to be done again as a test. */
export type QaFlowStep = z.infer<typeof flowStepSchema>;

export interface ReviewArtifact {
  relPath: string;
  title: string;
  savedAt: number;
}

export interface PreflightCheck {
  id: string;
  label: string;
  passed: boolean;
  detail: string;
}

export interface LivePageOperations {
  /** The first place in the project's own code, and which frame led there; null where no source map does. Relative to the project. */
  livePageFindSource(request: z.infer<typeof positionSchema>): Promise<Outcome<{ source: { filePath: string; line: number; frame: number } | null }>>;
  /** The stylesheets that a file brings with it. */
  livePageFindStyles(request: { cwd: string; filePath: string }): Promise<Outcome<{ styleFiles: string[] }>>;
  studioListFiles(request: { cwd: string; maxFiles: number }): Promise<Outcome<{ files: { path: string }[] }>>;
  /** The reviews that lie in the project. */
  studioReviewListArtifacts(request: { cwd: string }): Promise<Outcome<{ artifacts: ReviewArtifact[] }>>;
  /** Compares a plan with the project as it is. */
  studioReviewPreflightLint(request: z.infer<typeof lintSchema>): Promise<Outcome<{ checks: PreflightCheck[] }>>;
}

/** Called by channel name. */
export interface LivePageChannels {
  "v11:prod-smoke-test"(request: { url: string }): Promise<{
    ok: boolean;
    statusCode: number;
    latencyMs: number;
    faultDetected: boolean;
    faultBeacon?: { message: string };
  }>;
  "v11:export-progress-blueprint"(request: z.infer<typeof blueprintSchema>): Promise<Outcome<{ relPath: string }>>;
  "v11:save-qa-flow"(request: z.infer<typeof flowSchema>): Promise<
    Outcome<{ flow: { steps: QaFlowStep[]; redactedSensitiveFields: number }; relPath: string }>
  >;
}

export const livePageArguments: ArgumentSchemas<LivePageOperations & LivePageChannels> = {
  livePageFindSource: z.tuple([positionSchema]),
  livePageFindStyles: z.tuple([z.object({ ...inFolder, filePath: z.string() })]),
  studioListFiles: z.tuple([z.object({ ...inFolder, maxFiles: z.number().int().min(1).max(10_000) })]),
  studioReviewListArtifacts: z.tuple([z.object(inFolder)]),
  studioReviewPreflightLint: z.tuple([lintSchema]),
  "v11:prod-smoke-test": z.tuple([z.object({ url: z.string() })]),
  "v11:export-progress-blueprint": z.tuple([blueprintSchema]),
  "v11:save-qa-flow": z.tuple([flowSchema]),
};
