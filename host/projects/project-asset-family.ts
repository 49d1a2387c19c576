import { existsSync, readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import type { ProjectAssetOperations } from "#common/operations/project-asset-operations.ts";
import type { DataFolder } from "../data/data-folder.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import { PlanStore } from "../plans/plan-store.ts";
import { pathInFolder } from "./path-in-folder.ts";
import { exportBackup } from "./project-backup.ts";
import { readProjectFile, writeProjectFile } from "./project-files.ts";
import { ProjectRegistry } from "./project-registry.ts";

const referenceFolder = "docs/references";
const longestExcerpt = 24_000;

/** References and backups of projects, and how their plans stand. */
export function projectAssetFamily({ path, database }: Pick<DataFolder, "path" | "database">, downloadsFolder: string): () => ProjectAssetOperations {
  const registry = new ProjectRegistry(database, path);
  const plans = new PlanStore(database);

  const operations: ProjectAssetOperations = {
    projectsAddReferenceAsset: ({ projectPath, dataUrl = "", textContent = "", fileName, ...described }) =>
      outcomeOf(async () => {
        const folder = registry.folderOf(projectPath);
        const content = dataUrl ? Buffer.from(await (await fetch(dataOnly(dataUrl))).arrayBuffer()) : Buffer.from(textContent);
        if (content.length === 0) throw new Error(`"${described.title}" is empty.`);
        const createdAt = Date.now();
        const id = `ref_${createdAt}`;
        const relativePath = `${referenceFolder}/${id}_${fileName.replace(/[^\w.-]+/g, "_").slice(-100)}`;
        writeProjectFile(folder, relativePath, content);
        const asset = {
          ...described, id, relativePath, absolutePath: join(folder, relativePath), fileSizeBytes: content.length, createdAt,
          mimeType: described.mimeType ?? "image/png",
        };
        return { asset };
      }),
    projectsDeleteReferenceAsset: ({ projectPath, assetId }) =>
      outcomeOf(async () => {
        const folder = pathInFolder(registry.folderOf(projectPath), referenceFolder);
        const files = /^ref_\d+$/.test(assetId) && existsSync(folder) ? readdirSync(folder).filter((name) => name.startsWith(`${assetId}_`)) : [];
        for (const name of files) rmSync(join(folder, name));
        return {};
      }),
    projectsExportBackup: ({ project, sessions }) =>
      outcomeOf(async () => ({ message: await exportBackup({ folder: registry.folderOf(project.path), project, sessions, downloadsFolder }) })),
    projectReadFreshPlanState: ({ projectPath, masterPlanFile = "" }) =>
      outcomeOf(async () => {
        const folder = registry.folderOf(projectPath);
        // A coding program may have named it.
        const file = masterPlanFile.endsWith(".md") ? masterPlanFile : "MASTER_PLAN.md";
        const masterPlan = { masterPlanFile: file, masterPlanExcerpt: (readProjectFile(folder, file) ?? "").slice(0, longestExcerpt) };
        const plan = plans.findOpen(folder);
        if (!plan) return masterPlan;
        const { planId, title, status, version } = plan;
        return {
          ...masterPlan,
          activePlanId: planId,
          activePlanSubtreeExcerpt: scrubSensitiveText(plans.textOf(plan, version)).scrubbedText.slice(0, longestExcerpt),
          canonicalPlanMirrorPath: `.daravor/plans/${planId}.md`,
          activeWorkspacePlan: { title, status },
        };
      }),
  };
  return () => operations;
}

/** Any other address would be fetched. */
function dataOnly(address: string): string {
  if (/^data:/i.test(address)) return address;
  throw new Error("A reference comes as its data, not as an address.");
}
