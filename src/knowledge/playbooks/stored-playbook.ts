import { z } from "zod";
import { withoutNulls } from "#common/stored/without-nulls.ts";
import type { PlaybookStep, SitePlaybook, VerificationAssertion } from "./playbook-types.ts";

/** As older versions, and other programs, may have stored one: all but its steps can be put right. */
export type ReadablePlaybook = Partial<SitePlaybook> & Pick<SitePlaybook, "domain" | "urlPathPattern" | "stepsJson">;

const text = z.string().optional();
const texts = z.array(z.string()).optional();

export const stepSchema: z.ZodType<PlaybookStep> = z.looseObject({
  action: z.string(), targetUrlPattern: text, exactText: text, cssSelector: text, ariaRole: text, ariaName: text, tagName: text, testIdSelector: text,
  popoverFollowUpIntent: text, popoverFollowUpSelector: text, key: text, valuePlaceholder: text, description: text,
});
const assertionSchema: z.ZodType<VerificationAssertion> = z.looseObject({
  expectedUrlContains: text, expectedSelectorPresent: text, expectedToastRegex: text, confirmationSignals: texts,
  network2xxAssertions: z.array(z.looseObject({ method: z.string(), pathPattern: z.string(), statusCode: z.number() })).optional(),
});
const wholeSchema: z.ZodType<SitePlaybook> = z.looseObject({
  playbookHash: z.string(), domain: z.string(), urlPathPattern: z.string(), routeFamilyPattern: z.string(),
  workflowKind: z.enum(["read_only", "mutation"]).optional(), playbookVersion: z.number().optional(),
  previousStepsJson: z.array(stepSchema).optional(), previousVersionUpdatedAt: text,
  intentCategory: z.string().min(1), intentSummary: z.string(), subTabLabel: text, learnedFor: text, localhostRouteSetKey: text, canonicalRoutes: texts,
  localOnly: z.boolean(), stepsJson: z.array(stepSchema), verificationAssertion: assertionSchema,
  status: z.enum(["candidate", "verified", "invalid"]), confirmationSignal: text, successCount: z.number(), failCount: z.number(),
  updatedAt: z.string(), source: z.enum(["local", "hive_vault"]), isBorrowed: z.boolean().optional(),
});
const readableSchema = z.looseObject({
  domain: z.string().min(1),
  urlPathPattern: z.string().min(1),
  // Where a step can't be read, the others lead elsewhere.
  stepsJson: z.array(z.preprocess(withoutNulls, stepSchema.nullable())),
});

export function isReadablePlaybook(entry: unknown): boolean {
  return readableSchema.safeParse(entry).success;
}

/** Whether nothing has to be put right. */
export function isWholePlaybook(entry: ReadablePlaybook): entry is SitePlaybook {
  return wholeSchema.safeParse(entry).success;
}
