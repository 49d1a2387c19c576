import { z } from "zod";
import { readableField, readableList, readableNumber, readableText } from "#common/readable.ts";

const directorStageSchema = z.enum([
  "idle",
  /** A coding program builds, or mends what was found. */
  "directing_build",
  "local_test_qa",
  "live_verify_qa",
  /** All checks on this computer passed; the owner decides. */
  "awaiting_live_approval",
  "deploying_live",
  "live_verified_complete",
]);
export type DirectorStage = z.infer<typeof directorStageSchema>;

const environmentSchema = z.enum(["test_server", "live_server"]).catch("test_server");

const directiveSchema = z.object({
  id: z.string(),
  title: readableText,
  startedAt: readableText,
  latestSitrep: readableField(z.string()),
});

const sectionSchema = z.object({
  id: z.string(),
  phaseTitle: readableText,
  sectionTitle: readableText,
  summary: readableText,
  completedAt: readableText,
  verifiedOnTestServer: z.boolean().catch(false),
  verifiedOnLiveServer: z.boolean().catch(false),
});

const bugSchema = z.object({
  id: z.string(),
  bridgeMessageId: readableField(z.string()),
  /** Two reports with the same one are one bug. */
  dedupSignature: readableText,
  title: readableText,
  routeUrl: readableText,
  environment: environmentSchema,
  errorSummary: readableText,
  /** How often it went back to the coding program. */
  strikes: z.number().catch(1),
  status: z.enum(["open_with_zerudoravoz", "fix_ready_retesting", "fixed_and_verified", "escalated_unresolved"]),
  reportedAt: readableText,
  updatedAt: readableText,
  resolvedAt: readableField(z.string()),
  resolutionNotes: readableField(z.string()),
});
export type DirectorBug = z.infer<typeof bugSchema>;

const pageAuditSchema = z.object({
  url: readableText,
  environment: environmentSchema,
  checkedAt: readableText,
  healthy: z.boolean(),
  consoleErrorCount: readableNumber,
  httpErrorCount: readableNumber,
  overlayError: readableField(z.string()),
});
export type DirectorPageAudit = z.infer<typeof pageAuditSchema>;

/** What the director knows of one project. Lists newest first, times as ISO texts. */
export const directorRecordSchema = z.object({
  projectKey: z.string(),
  projectName: readableText,
  projectPath: readableText,
  testServerUrl: readableText,
  liveServerUrl: readableText,
  releaseMode: z.enum(["review_before_live", "full_auto_to_live"]).catch("review_before_live"),
  activeStage: directorStageSchema.catch("idle"),
  activeDirective: directiveSchema.nullable().catch(null),
  completedSections: readableList(sectionSchema),
  bugs: readableList(bugSchema),
  pageAudits: readableList(pageAuditSchema),
  updatedAt: readableText,
});
export type DirectorProjectRecord = z.infer<typeof directorRecordSchema>;
