import { z } from "zod";
import type { PlaybookStep, SitePlaybook, VerificationAssertion } from "./playbook-types.ts";

/** As older versions, and other programs, may have stored one: all but its steps can be put right. */
export type ReadablePlaybook = Partial<SitePlaybook> & Pick<SitePlaybook, "domain" | "urlPathPattern" | "stepsJson">;

const text = z.string().optional();
const texts = z.array(z.string()).optional();

const stepTexts: ReadonlySet<string> = new Set([
  "targetUrlPattern", "exactText", "cssSelector", "ariaRole", "ariaName", "tagName", "testIdSelector", "popoverFollowUpIntent", "popoverFollowUpSelector", "key",
  "valuePlaceholder", "description",
]);

export const stepSchema: z.ZodType<PlaybookStep> = z.looseObject({
  action: z.string(),
  ...Object.fromEntries([...stepTexts].map((name) => [name, text])),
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
/** Without a schema: there may be a thousand, and all are asked before the first is looked up. */
export function isReadablePlaybook(entry: unknown): boolean {
  const { domain, urlPathPattern, stepsJson } = (entry ?? {}) as Partial<Record<string, unknown>>;
  const isNamed = [domain, urlPathPattern].every((name) => typeof name === "string" && name !== "");
  // Where a step can't be read, the others lead elsewhere.
  return isNamed && Array.isArray(stepsJson) && stepsJson.every((step) => step === null || isReadableStep(step as unknown));
}

function isReadableStep(step: unknown): boolean {
  const given = (typeof step === "object" ? step : {}) as Partial<Record<string, unknown>>;
  if (typeof given["action"] !== "string") return false;
  // Few of all that it may have.
  for (const name in given) if (typeof (given[name] ?? "") !== "string" && stepTexts.has(name)) return false;
  return true;
}

/** Whether nothing has to be put right. */
export function isWholePlaybook(entry: ReadablePlaybook): entry is SitePlaybook {
  // A step looks up a few. For these, it would take longest to write a program first.
  return wholeSchema.safeParse(entry, { jitless: true }).success;
}
