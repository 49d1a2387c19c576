/*
 * Writes plan files through the shell and turns each outcome into a notice for the owner. Null
 * means there was nothing to do or no host to do it, so no notice is due. The atlas is read again
 * after writing, so that the screen shows what the files hold now.
 */
import type { MasterPlanFile } from "#common/operations/atlas-operations.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { refreshAtlas } from "#workbench/atlas/app-atlas.ts";
import { saveMasterPlan } from "#workbench/atlas/save-master-plan.ts";
import type { Notice } from "../atlas/Notice.tsx";
import { planSkeleton } from "./master-plan-texts.ts";

/** Null where nothing could be done. The plan is given as the owner sees it: one that has changed since isn't replaced. */
export async function savePlanText(cwd: string, { fileName, content: basedOn }: MasterPlanFile, content: string): Promise<Notice | null> {
  const saved = await saveMasterPlan({ cwd, fileName, content, basedOn });
  if (!saved) return null;
  // Comes before the check for failure, so the atlas is also read again after a refused save.
  await refreshAtlas();
  if (!saved.ok) return { tone: "failed", text: saved.error };
  const scrubbed = saved.dlpRedactionCount > 0 ? ` (${saved.dlpRedactionCount} secret pattern(s) DLP-scrubbed)` : "";
  return { tone: "done", text: `Saved ${fileName}${scrubbed}.` };
}

/** `before` is the theme plan that it replaces. */
export async function extractThemePlan(cwd: string, template: string, before: MasterPlanFile): Promise<Notice | null> {
  // A call that rejects goes through `asFailure` and is then reported like a refusal. Only a host
  // without this call gives null.
  const theme = await getShellBridge()?.atlasExtractThemePlan?.({ cwd, template, writeToDisk: true }).catch(asFailure);
  if (!theme) return null;
  if (!theme.ok) return { tone: "failed", text: theme.error };
  await refreshAtlas();
  const { markdown: content, scannedFiles, extractedVarCount, extractedColorCount } = theme;
  // Taking it back saves the old text on the basis of the extracted one, so it gives way to
  // changes made since. Where there was no old text, nothing is offered.
  return {
    tone: "done",
    text: `Extracted THEME_GUIDE_PLAN.md from ${scannedFiles} style file(s) (${extractedVarCount} CSS vars, ${extractedColorCount} hex tokens).`,
    ...(before.content && { offer: { label: "Take it back", run: () => savePlanText(cwd, { ...before, content }, before.content) } }),
  };
}

/** Counts only what is really there afterwards. */
export async function initializeMissingPlans(
  cwd: string, plans: readonly MasterPlanFile[], { projectName, template }: { projectName: string; template: string },
): Promise<Notice | null> {
  const bridge = getShellBridge();
  const missing = plans.filter(({ exists }) => !exists);
  if (missing.length === 0 || !bridge?.atlasSaveMasterPlan) return null;
  let count = 0;
  let error = "";
  // One file after the other. A theme that can't be extracted falls through to the plain skeleton,
  // like any other plan.
  for (const { key, fileName } of missing) {
    const theme = key === "theme" && (await bridge.atlasExtractThemePlan?.({ cwd, template, writeToDisk: true }).catch(asFailure));
    // An app without styles has no theme to write down yet.
    const made = theme && theme.ok ? theme : await saveMasterPlan({ cwd, fileName, content: planSkeleton(fileName, projectName), basedOn: "" });
    // A later failure overwrites an earlier one, so the notice gives one reason at most.
    if (made?.ok) count += 1;
    else error = made?.error ?? "";
  }
  await refreshAtlas();
  if (count === 0) return { tone: "failed", text: error };
  const said = `Vid Ovir initialized ${count} missing Master Plan file(s) with DLP protection.`;
  // A partial success has the tone of a failure but still tells the count: with one plan written
  // and one refused, it says 1 and adds the reason.
  return error ? { tone: "failed", text: `${said} ${error}` } : { tone: "done", text: said };
}
