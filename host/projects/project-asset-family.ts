/*
 * Stores and deletes reference files inside a project's folder, and hands backups on to the
 * exporter. Each operation first has the registry turn the given project path into a folder, and
 * errors thrown on the way go through the shared outcome wrapper. No list of references is kept
 * here: the id is the beginning of the file's name, and deleting finds the file by that.
 */
import { existsSync, readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import type { ProjectAssetOperations } from "#common/operations/project-asset-operations.ts";
import type { DataFolder } from "../data/data-folder.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import { pathInFolder } from "./path-in-folder.ts";
import { exportBackup } from "./project-backup.ts";
import { writeProjectFile } from "./project-files.ts";
import { ProjectRegistry } from "./project-registry.ts";

const referenceFolder = "docs/references";

/** References and backups of projects. */
export function projectAssetFamily({ path, database }: Pick<DataFolder, "path" | "database">, downloadsFolder: string): () => Omit<ProjectAssetOperations, "projectReadFreshPlanState"> {
  const registry = new ProjectRegistry(database, path);

  const operations: ReturnType<ReturnType<typeof projectAssetFamily>> = {
    projectsAddReferenceAsset: ({ projectPath, dataUrl = "", textContent = "", fileName, ...described }) =>
      outcomeOf(async () => {
        const folder = registry.folderOf(projectPath);
        // Fetch does nothing but decode the data address here. The text counts only where no data
        // address was given.
        const content = dataUrl ? Buffer.from(await (await fetch(dataOnly(dataUrl))).arrayBuffer()) : Buffer.from(textContent);
        if (content.length === 0) throw new Error(`"${described.title}" is empty.`);
        const createdAt = Date.now();
        const id = `ref_${createdAt}`;
        // Slashes become underscores too, so the name can't lead to another folder: "../our (new)
        // shelf.png" ends as ".._our_new_shelf.png". Cutting from the front keeps the file's
        // extension.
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
        // Without the pattern, "ref" would match the beginning of every reference. The underscore
        // after the id keeps "ref_12" from taking "ref_123_a.png" along. An id that matches
        // nothing still succeeds.
        const files = /^ref_\d+$/.test(assetId) && existsSync(folder) ? readdirSync(folder).filter((name) => name.startsWith(`${assetId}_`)) : [];
        for (const name of files) rmSync(join(folder, name));
        return {};
      }),
    projectsExportBackup: ({ project, sessions }) =>
      outcomeOf(async () => ({ message: await exportBackup({ folder: registry.folderOf(project.path), project, sessions, downloadsFolder }) })),
  };
  return () => operations;
}

/** Any other address would be fetched. */
function dataOnly(address: string): string {
  if (/^data:/i.test(address)) return address;
  throw new Error("A reference comes as its data, not as an address.");
}
