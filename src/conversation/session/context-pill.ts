import { z } from "zod";

/** A piece of context that goes with the next message. What it stands for is read when the message is sent. */
export const contextPillSchema = z.object({
  id: z.string(),
  category: z.enum(["project", "browser", "xray", "mcp", "skill", "file", "diagnostics"]),
  /** As the chip shows it: "@project". */
  token: z.string(),
  label: z.string(),
  /** The path, address or id that it is about; of diagnostics the whole text. */
  value: z.string(),
  /** Of diagnostics: one line for each. */
  stepLines: z.array(z.string()).optional(),
  /** Of diagnostics: what to ask when the owner has typed nothing. */
  defaultPrompt: z.string().optional(),
});

export type ContextPill = z.infer<typeof contextPillSchema>;
export type PillCategory = ContextPill["category"];
