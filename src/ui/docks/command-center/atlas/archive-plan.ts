/*
 * Has the shell archive a section's plan and turns the answer into a notice, with the atlas
 * refreshed in between when it succeeded.
 */
import type { SectionOperations } from "#common/operations/section-operations.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { refreshAtlas } from "#workbench/atlas/app-atlas.ts";
import type { Notice } from "./Notice.tsx";

/** Keeps a section's plan as it is now, for good. */
export async function archiveSectionPlan(plan: Parameters<SectionOperations["atlasArchiveSectionPlan"]>[0]): Promise<Notice | null> {
  const answer = await getShellBridge()?.atlasArchiveSectionPlan?.(plan).catch(asFailure);
  // Null means that the shell or this operation is absent; a call that rejects comes back through
  // `asFailure` as a notice instead.
  if (!answer) return null;
  if (!answer.ok) return { tone: "failed", text: answer.error };
  await refreshAtlas();
  return { tone: "done", text: `Archived immutable DLP-scrubbed snapshot .daravor/section-plans/${plan.sectionSlug}/v${answer.record.version}.md` };
}
