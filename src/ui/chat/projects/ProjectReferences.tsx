/*
 * Adds reference files to a project, lists them and deletes them. Chosen files go one by one
 * through addReference, which checks the size, reads the content as text or as a data URL and
 * hands it to the hub. The list is drawn from the project record, so neither component keeps a
 * copy that could fall behind. Failures on both sides are told in a toast, and a deletion is asked
 * about first.
 */
import { Trash2 } from "lucide-react";
import { useState } from "react";
import { decodeText } from "#common/text/decode-text.ts";
import { toDataUrl } from "#platform/data-url.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import type { ReferenceAsset } from "#projects/hub/project-lists.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { FileButton } from "../../kit/controls/FileButton.tsx";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { Fold } from "../../kit/layout/Fold.tsx";
import { ConfirmDialog } from "../../kit/overlays/ConfirmDialog.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { Spinner } from "../../kit/signs/Spinner.tsx";

/**
 * In bytes, as File.size counts. A file of exactly this size still passes.
 */
const largestFile = 20_000_000;

/** Gives the project pictures and documents that its app is to be built after. */
export function AddReferences({ project: { id } }: { project: ProjectRecord }) {
  const [isBusy, setIsBusy] = useState(false);

  async function add(files: readonly File[]) {
    // While this is set a spinner takes the button's place, so no second batch can begin beside
    // the first.
    setIsBusy(true);
    // One file after another, each with its own toast. A file that can't be read becomes a failure
    // through asFailure, so it doesn't keep the later ones from being added.
    for (const file of files) {
      const added = await addReference(id, file).catch(asFailure);
      if (added.ok) showToast(`“${file.name}” is a reference of the project now.`, { tone: "done" });
      else showToast(`“${file.name}” was not added: ${added.error}`, { tone: "failed" });
    }
    setIsBusy(false);
  }

  if (isBusy) return <Spinner label="Reading the reference" />;
  return <FileButton accept="image/*,application/pdf,text/*,.md" allowsSeveral onFiles={(files) => void add(files)}>Add references</FileButton>;
}

async function addReference(projectId: string, file: File): ReturnType<typeof projectHub.addReferenceAssetToProject> {
  // Checked before anything is read, so a huge file is never loaded into memory.
  if (file.size > largestFile) return { ok: false, error: "It is larger than 20 MB." };
  // Browsers may leave the type of a Markdown file empty, so the ending counts as well.
  const isText = file.type.startsWith("text/") || file.name.endsWith(".md");
  // Sends either textContent or dataUrl, never both. "notes.md" without a type goes as a
  // "text/plain" document with its text; "cart.png" of type "image/png" goes as an image with a
  // data URL.
  return projectHub.addReferenceAssetToProject({
    projectId, fileName: file.name, mimeType: file.type || "text/plain", mediaType: file.type.startsWith("image/") ? "image" : "document",
    ...(isText ? { textContent: decodeText(new Uint8Array(await file.arrayBuffer())) } : { dataUrl: await toDataUrl(file) }),
  });
}

export function References({ project: { id, referenceAssets } }: { project: ProjectRecord }) {
  // The reference that the dialog asks about; null means that the dialog is closed.
  const [deleted, setDeleted] = useState<ReferenceAsset | null>(null);
  // Must stay below useState, as React needs the same hooks on every render, also once the first
  // reference arrives.
  if (referenceAssets.length === 0) return null;

  async function remove(asset: ReferenceAsset) {
    // Success needs no toast, since the entry is meant to leave the list with the next project
    // record.
    const removed = await projectHub.deleteReferenceAssetFromProject(id, asset.id);
    if (!removed.ok) showToast(`“${asset.title}” was not deleted: ${removed.error}`, { tone: "failed" });
  }

  return (
    <Fold label={`References (${referenceAssets.length})`}>
      <ul>
        {referenceAssets.map((asset) => (
          <li key={asset.id} className="flex items-center gap-2">
            <span className="min-w-0 flex-1 truncate" title={asset.aiExtractedSpec?.summary}>{asset.title}</span>
            <IconButton size="small" icon={Trash2} label={`Delete ${asset.title}`} onClick={() => setDeleted(asset)} />
          </li>
        ))}
      </ul>
      <ConfirmDialog
        isOpen={deleted !== null}
        title={`Delete “${deleted?.title}”?`}
        text="The project's copy of the file goes away for good. What the plans say of it stays."
        confirmLabel="Delete"
        isDangerous
        onConfirm={() => deleted && void remove(deleted)}
        onClose={() => setDeleted(null)}
      />
    </Fold>
  );
}
