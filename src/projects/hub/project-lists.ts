import { z } from "zod";
import { readableField, readableList, readableNumber, readableText } from "#common/readable.ts";

/** A note that was routed here from another project's chat. */
export const crossProjectInboxItemSchema = z.object({
  id: z.string(),
  /** "external" when no project was active. */
  sourceProjectId: readableText,
  sourceProjectName: readableText,
  targetProjectId: readableText,
  targetProjectName: readableText,
  category: readableText,
  note: readableText,
  createdAt: readableNumber,
  read: z.boolean().catch(false),
  status: z.enum(["unread", "promoted_to_milestone", "sent_to_agent", "kept_in_notes"]).catch("unread"),
});
export type CrossProjectInboxItem = z.infer<typeof crossProjectInboxItemSchema>;

/** What a model read out of a reference. */
const referenceSpecSchema = z.object({
  summary: readableText,
  layoutAndComponents: readableList(z.string()),
  colorPaletteHex: readableList(z.string()),
  typographyNotes: readableList(z.string()),
  apiOrSchemaNotes: readableField(z.array(z.string())),
  acceptanceCriteria: readableList(z.string()),
  extractedAt: readableNumber,
  modelUsed: readableText,
});
export type ReferenceSpec = z.infer<typeof referenceSpecSchema>;

/** A picture or document that the owner attached as a design reference. */
export const referenceAssetSchema = z.object({
  id: z.string(),
  projectId: readableText,
  title: readableText,
  mediaType: readableText,
  relativePath: readableText,
  absolutePath: readableText,
  mimeType: readableText,
  fileSizeBytes: readableNumber,
  sourceUrl: readableField(z.string()),
  userNotes: readableField(z.string()),
  aiExtractedSpec: readableField(referenceSpecSchema),
  linkedInPlans: readableList(z.string()),
  createdAt: readableNumber,
});
export type ReferenceAsset = z.infer<typeof referenceAssetSchema>;

const decisionOptionSchema = z.looseObject({ label: z.string() });

/** A choice that the autopilot leaves to the owner while it works on. */
export const architectureDecisionSchema = z.object({
  id: z.string(),
  projectId: readableText,
  milestoneId: readableText,
  milestoneTitle: readableText,
  question: readableText,
  contextSummary: readableText,
  optionA: decisionOptionSchema,
  optionB: decisionOptionSchema,
  recommendedOption: readableText,
  /** "pending" until the owner has chosen. */
  status: readableText,
  createdAt: readableNumber,
  resolutionNote: readableField(z.string()),
  resolvedAt: readableField(z.number()),
});
export type ArchitectureDecision = z.infer<typeof architectureDecisionSchema>;
