import { z } from "zod";

const text = z.string();

/** What the owner reads of a step within a glance. All else that is known of it stands behind "Details". */
export const approvalCardSchema = z.object({
  /** What will happen, in one sentence. */
  headline: text,
  /** What the step itself does, such as which button it presses, and whom that concerns: no sentence can hide that. */
  facts: z.array(text),
  /** Why he is asked, a line each. */
  why: text,
  /** What would run, or be written, in full. */
  content: text,
  isCode: z.boolean(),
  /** The button that lets it happen. */
  yes: text,
});
export type ApprovalCard = z.infer<typeof approvalCardSchema>;

/** For a question that is already put as he should read it. */
export function cardOfText(description: string, reason: string): ApprovalCard {
  const [headline = "", ...more] = description.split("\n");
  return { headline, facts: [], why: [more.join("\n").trim(), reason].filter(Boolean).join("\n"), content: "", isCode: false, yes: "Yes" };
}
