import { z } from "zod";

/** What a playbook can be about: its `domainId`. */
export const codingDomain = 1;
export const xrayDomain = 2;

/** An empty text would be found in every prompt. */
const texts = z.array(z.string()).catch([]).transform((list) => list.filter((text) => text.trim() !== ""));

export const systemPlaybookSchema = z.object({
  playbookId: z.string().min(1),
  version: z.union([z.string(), z.number()]).catch(""),
  ownerVerified: z.literal(true),
  /** What the model is told to do. */
  compactRecipeMarkdown: z.string().max(1600),
  domainId: z.number().int().catch(0),
  referencedTools: texts,
  intentRegexSources: texts,
  intentKeywords: texts,
  /** "general", "coder", "supervisor", "tester". */
  botRoles: texts,
  /** None: it suits every coding mode. */
  codingExecutionModes: texts,
});

/** A short recipe that goes into the model's prompt when the owner's prompt calls for it. */
export type SystemPlaybook = z.infer<typeof systemPlaybookSchema>;
