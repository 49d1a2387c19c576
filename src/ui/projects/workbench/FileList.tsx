/*
 * Lists the project's files in groups by folder and opens the one that is pressed. The paths are
 * fetched once per folder of the project, split by `byFolder` and joined again for `openFile`.
 * Until the answer is there nothing is drawn, and an empty project gets a hint instead.
 */
import { File } from "lucide-react";
import { useEffect, useState } from "react";
import { codeWorkbench } from "#workbench/studio/code-workbench.ts";
import { listRepoFiles } from "#workbench/studio/staged-edits.ts";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { ScrollArea } from "../../kit/layout/ScrollArea.tsx";

/**
 * Also the sign that the list was cut: when exactly this many come back, the note at the end
 * points to the search.
 */
const mostShown = 300;

/** The project's files by their folders, to open one. */
export function FileList({ cwd }: { cwd: string }) {
  // Null means not answered yet, which must stay apart from an empty list, or the hint for an
  // empty folder would flash up first.
  const [files, setFiles] = useState<readonly string[] | null>(null);
  useEffect(() => {
    // Keeps a late answer for the former folder from replacing the new one's files.
    let isCurrent = true;
    void listRepoFiles({ cwd, limit: mostShown }).then((listed) => isCurrent && setFiles(listed));
    return () => void (isCurrent = false);
  }, [cwd]);

  if (!files) return null;
  if (files.length === 0) return <EmptyState icon={File}>The folder is empty. Say in the chat what you want to build.</EmptyState>;
  return (
    <ScrollArea className="p-2">
      {[...byFolder(files)].map(([folder, names]) => (
        <section key={folder} aria-label={folder || "The project's folder"} className="pb-2">
          {folder && <h3 className="truncate px-2 py-1 text-label text-soft">{folder}</h3>}
          <ul>
            {names.map((name) => (
              <li key={name}>
                <button
                  type="button"
                  onClick={() => void codeWorkbench.openFile(folder ? `${folder}/${name}` : name)}
                  className="flex min-h-row w-full items-center gap-2 rounded-control px-2 text-left -outline-offset-2 hover:bg-hover"
                >
                  <File aria-hidden className="size-3.5! text-soft" />
                  <span className="truncate">{name}</span>
                </button>
              </li>
            ))}
          </ul>
        </section>
      ))}
      {files.length === mostShown && <p className="px-2 py-1 text-soft">There are more. Type a part of the name above.</p>}
    </ScrollArea>
  );
}

/** The project's own folder first, then the others by name. */
function byFolder(files: readonly string[]): Map<string, string[]> {
  const folders = new Map<string, string[]>();
  for (const file of files) {
    const end = file.lastIndexOf("/");
    // Without a slash `end` is -1, and slicing to -1 would cut a letter off: "README.md" would
    // land in a folder "README.m". With 0 the folder is empty and the whole path is the name.
    // "src/ui/a.ts" gives "src/ui" and "a.ts".
    const folder = file.slice(0, Math.max(0, end));
    folders.set(folder, [...(folders.get(folder) ?? []), file.slice(end + 1)]);
  }
  // The empty name sorts before all others, which puts the project's own files on top. Keys of a
  // map are unique, so equal names need no case; files within a folder keep the order they came
  // in.
  return new Map([...folders].sort(([one], [other]) => (one < other ? -1 : 1)));
}
