import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import type { StoredPlan } from "#common/operations/plan-operations.ts";
import type { PlanArtifact } from "#common/plans/plan-record.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { normalizePlanMarkdown } from "../blueprint/normalize-plan-markdown.ts";
import { headOf, withNewRevision } from "./plan-revision.ts";
import { textAsWritten } from "./text-as-written.ts";

const secretTag = /\[REDACTED_\w+\]/g;

/** The plan with what stands in its copy in the project as its newest version. Coding programs write there as well as its owner. */
export function withWrittenCopy({ plan, written }: StoredPlan): PlanArtifact {
  const head = headOf(plan);
  const markdown = head && written ? normalizePlanMarkdown(withSecrets(written, head.markdown)) : "";
  if (!head || !markdown) return plan;
  const next = withNewRevision(plan, plan, textAsWritten(markdown, plan), {
    source: "user_edit",
    hasReadOutside: true,
    changeSummary: `Edited in its file -> v${head.version + 1}`,
    comments: head.comments,
    earlierSteps: head.checklist,
  });
  return headOf(next)?.markdown.trim() === head.markdown.trim() ? plan : next;
}

/** The copy has a tag in place of each. */
function withSecrets(written: string, before: string): string {
  const { scrubbedText } = scrubSensitiveText(before);
  const between = scrubbedText.split(secretTag).map(escapePattern);
  const [, ...secrets] = new RegExp(`^${between.join("([^]*?)")}$`).exec(before) ?? [];
  const secretOf = new Map(scrubbedText.match(secretTag)?.map((tag, index) => [tag, secrets[index]]));
  return written.replaceAll("\r\n", "\n").replace(secretTag, (tag) => secretOf.get(tag) ?? tag);
}
