import type { SectionPlanVersion } from "#common/operations/section-operations.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { appAtlas } from "#workbench/atlas/app-atlas.ts";
import { getCardScopedFiles, type VisualIdeCard } from "#workbench/card-context/visual-card.ts";
import { writtenText, type DockWorkspacePlan } from "../../app/workspace-plan.ts";

export interface SectionPlans {
  /** The newest first. */
  versions: readonly SectionPlanVersion[];
  /** Whether the section's files are still as they were with the newest one; null without one. */
  drift: { drifted: boolean; badgeText: string; changedFiles: readonly string[] } | null;
}

/** Under which the plans are kept. */
export function planSlugOf(card: VisualIdeCard | null): string {
  return card?.slug || "workspace";
}

/** Without a section, the plan is about the whole app. */
export function filesBehind(card: VisualIdeCard | null): string[] {
  const sections = appAtlas.getState().index?.sections ?? [];
  return card ? getCardScopedFiles(card) : [...new Set(sections.flatMap((section) => [section, ...section.subsections]).flatMap(({ files }) => files))];
}

export const noSectionPlans: SectionPlans = { versions: [], drift: null };

export async function loadSectionPlans(cwd: string, slug: string, scopedFiles: string[]): Promise<SectionPlans> {
  const bridge = getShellBridge();
  const [listed, drift] = await Promise.all([
    bridge?.invoke("studio:section-plan-list", { cwd, slug }).catch(() => null),
    bridge?.invoke("studio:section-merkle-drift", { cwd, slug, scopedFiles }).catch(() => null),
  ]);
  return { versions: listed?.ok ? listed.versions : [], drift: drift?.ok && scopedFiles.length > 0 ? drift : null };
}

/** Keeps the plan with a fingerprint of the section's files, and gives what to tell the owner. */
export async function saveSectionPlan(cwd: string, card: VisualIdeCard | null, plan: DockWorkspacePlan): Promise<string> {
  const slug = planSlugOf(card);
  const title = card?.title || plan.planTitle || "Section Plan";
  const route = card?.route || "/";
  const markdown = writtenText(plan) || `# ${card?.title || "Section Plan"}\n\nRoute: \`${route}\``;
  const saved = await getShellBridge()
    ?.invoke("studio:section-plan-save", { cwd, slug, title, route, markdown, scopedFiles: filesBehind(card) })
    .catch(asFailure);
  if (!saved) return "";
  return saved.ok ? `📌 Saved ${saved.record.relPath} with a Merkle baseline.` : `⚠️ The plan was not saved: ${saved.error}`;
}
