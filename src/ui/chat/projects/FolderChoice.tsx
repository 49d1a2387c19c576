/*
 * Shows the folders under one path and lets the owner walk through them by clicking. The listings
 * come from the shell bridge through listFolders, first for "~" when the component mounts. Each
 * click goes through choose, which lists the folder, puts it on screen and hands its path to the
 * parent. Until a first listing has succeeded, nothing is drawn.
 */
import { CornerLeftUp, Folder } from "lucide-react";
import { useEffect, useState } from "react";
import type { FolderToChoose } from "#common/operations/project-file-operations.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { ScrollArea } from "../../kit/layout/ScrollArea.tsx";

const rowLook = "flex min-h-control w-full items-center gap-2 rounded-control px-2 text-left hover:bg-hover";

/** The folders on this computer, for who would rather click than type. A click opens one, and chooses it where it may be a project's. */
export function FolderChoice({ onChoose }: { onChoose: (path: string) => void }) {
  const [shown, setShown] = useState<FolderToChoose | null>(null);
  const [problem, setProblem] = useState("");

  async function choose(path: string) {
    const found = await listFolders(path);
    // A listing that fails leaves the last folders on screen with the message below them, and the
    // parent keeps the path it had.
    setProblem(found.ok ? "" : found.error);
    if (!found.ok) return;
    setShown(found);
    // In NewProjectForm this sets the text field, so a folder that may not be opened empties it,
    // and submitting then does nothing.
    onChoose(found.mayOpen ? found.path : "");
  }
  useEffect(() => {
    // Only shows the start folder and doesn't call onChoose, so a path already typed stays until
    // the first click.
    void listFolders("~").then((found) => found.ok && setShown(found));
  }, []);

  if (!shown) return null;
  const { path, parent, folders } = shown;
  return (
    <ScrollArea label={`In ${path}`} className="-mt-2 max-h-60 flex-none rounded-control border border-line p-1">
      {parent !== undefined && (
        <button type="button" className={rowLook} onClick={() => void choose(parent)}>
          <CornerLeftUp aria-hidden className="shrink-0 text-soft" />
          <span className="min-w-0 truncate text-soft">Back from {path}</span>
        </button>
      )}
      {folders.map((folder) => (
        <button key={folder.path} type="button" className={rowLook} onClick={() => void choose(folder.path)}>
          <Folder aria-hidden className="shrink-0 text-soft" />
          <span className="min-w-0 truncate">{folder.name}</span>
        </button>
      ))}
      {folders.length === 0 && <p className="px-2 py-1 text-soft">No more folders in here.</p>}
      {problem && <p role="alert" className="px-2 py-1 text-failed">{problem}</p>}
    </ScrollArea>
  );
}

async function listFolders(path: string) {
  // A rejected call becomes a failure through asFailure, and a missing bridge or method gives
  // undefined, which ?? turns into one as well. Callers need to look at ok alone.
  return (await getShellBridge()?.projectsListFolders?.({ path }).catch(asFailure)) ?? asFailure("The studio's program isn't there.");
}
