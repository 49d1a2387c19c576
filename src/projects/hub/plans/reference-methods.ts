/*
 * Adds reference files to a project and removes them, keeping the file, the project's record and
 * two plan files in step. An addition first gets a spec, then has the file kept, then enters the
 * record, and then is written into the plans. A failure to keep the file ends it before the record
 * or a plan mentions it. Both methods change the store first and persist afterwards.
 */
import type { Outcome } from "#common/operations/operation-types.ts";
import { oneLine } from "#common/text/one-line.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { referenceAssetSchema, type ReferenceAsset, type ReferenceSpec } from "../project-lists.ts";
import type { ProjectRecord } from "../project-records.ts";
import type { ProjectStore } from "../project-store.ts";
import type { PlanFiles } from "./plan-files.ts";
import type { Reference } from "./reference-spec.ts";

/**
 * What the caller hands in. Without `projectId` the active project is meant.
 */
interface NewReference extends Omit<Reference, "title"> {
  projectId?: string;
  /** The file's name when left out. */
  title?: string;
  fileName: string;
  sourceUrl?: string;
}

async function extractReferenceSpecWithGemini(reference: Reference): Promise<ReferenceSpec> {
  // Few sessions need it, and it brings a model's client along.
  return (await import("./reference-spec.ts")).extractReferenceSpecWithGemini(reference);
}

/** Pictures and documents that the owner wants his app to be built after. */
export function makeReferenceMethods(store: ProjectStore, { changePlan }: PlanFiles) {
  return {
    extractReferenceSpecWithGemini,

    /** Keeps it in docs/references/, and tells architecture and truth plan of it. */
    async addReferenceAssetToProject(request: NewReference): Promise<Outcome<{ asset: ReferenceAsset }>> {
      const project = request.projectId ? store.find(request.projectId) : store.activeProject();
      if (!project) return { ok: false, error: "No active project found" };
      const { id: projectId, name } = project;
      // The id found above replaces the requested one, which may be missing. An empty title gives
      // way to the file name, and the result is put on one line because it goes into Markdown list
      // items.
      const described = { ...request, projectId, title: oneLine(request.title || request.fileName) };
      // The spec is awaited first, since it is handed over together with the file.
      const kept = await keepFile(project, { ...described, aiExtractedSpec: await extractReferenceSpecWithGemini(described) });
      if (!kept.ok) return kept;
      const { asset } = kept;
      // Newest first. The list comes from the callback and not from `project`, which was read
      // before the waits above.
      store.update(projectId, ({ referenceAssets }) => ({ referenceAssets: [asset, ...referenceAssets] }));
      const { referenceLine } = await import("./compiled-plans.ts");
      const architecture = await changePlan(projectId, "ARCHITECTURE.md", (text) =>
        `${(text || `# ${name} — ARCHITECTURAL PLAN`).trim()}\n\n${referenceLine(asset)}\n`);
      const truth = await changePlan(projectId, "TRUTH_PLAN.md", (text) =>
        `${(text || `# ${name} — TRUTH PLAN`).trim()}\n- [ ] Verify implementation matches reference asset [${asset.title}](${asset.relativePath})\n`);
      // A plan that could not be changed does not undo the addition; it is merely left out of this
      // list.
      const linkedInPlans = [...(architecture.ok ? ["ARCHITECTURE.md"] : []), ...(truth.ok ? ["TRUTH_PLAN.md"] : [])];
      const linked = { ...asset, linkedInPlans };
      // Replaces by id, so an asset that was deleted during the plan changes does not come back.
      store.update(projectId, ({ referenceAssets }) => ({ referenceAssets: referenceAssets.map((known) => (known.id === asset.id ? linked : known)) }));
      await store.persist(projectId);
      return { ok: true, asset: linked };
    },

    /** The plans keep their lines about it. */
    async deleteReferenceAssetFromProject(projectId: string, assetId: string): Promise<Outcome> {
      const project = projectId ? store.find(projectId) : store.activeProject();
      if (!project) return { ok: false, error: "No active project found" };
      // Without a shell this gives undefined and the record alone is changed. When the shell
      // reports a failure, the record keeps the asset.
      const deleted = await getShellBridge()?.projectsDeleteReferenceAsset?.({ projectPath: project.path, assetId }).catch(asFailure);
      if (deleted?.ok === false) return deleted;
      store.update(project.id, ({ referenceAssets }) => ({ referenceAssets: referenceAssets.filter(({ id }) => id !== assetId) }));
      await store.persist(project.id);
      return { ok: true };
    },
  };
}

type DescribedReference = NewReference & Pick<ReferenceAsset, "projectId" | "title" | "aiExtractedSpec">;

/** Without a folder the record alone tells of it. */
async function keepFile({ path }: ProjectRecord, reference: DescribedReference): Promise<Outcome<{ asset: ReferenceAsset }>> {
  const keep = getShellBridge()?.projectsAddReferenceAsset;
  if (keep && path) {
    const kept = await keep({ ...reference, projectPath: path }).catch(asFailure);
    return kept.ok ? { ok: true, asset: referenceAssetSchema.parse(kept.asset) } : kept;
  }
  // The file's content and text are taken out here, so that the record doesn't carry them.
  const { fileName, dataUrl = "", textContent: _text, ...described } = reference;
  const createdAt = Date.now();
  const id = `ref_${createdAt}`;
  // "My plan (v2).pdf" ends as "My_plan_v2_.pdf", behind the id and an underscore.
  const file = `${id}_${fileName.replace(/[^\w.-]+/g, "_")}`;
  // Base64 spends four characters on three bytes, so a data URL of 4000 characters counts as 3000
  // bytes.
  return {
    ok: true,
    asset: referenceAssetSchema.parse({
      ...described, id, createdAt, relativePath: `docs/references/${file}`, absolutePath: `${path}\\docs\\references\\${file}`,
      mimeType: described.mimeType ?? "image/png", fileSizeBytes: Math.round(dataUrl.length * 0.75),
    }),
  };
}
