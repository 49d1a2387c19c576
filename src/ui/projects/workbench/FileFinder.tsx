/*
 * A search field with a list of matching paths below it, used by keyboard or mouse. What is typed
 * goes into `query`, an effect fetches the matches, and `found` keeps them together with the query
 * they answer. Enter or a press on an entry closes the list and opens the file in the workbench.
 * The focus stays in the field throughout, so the marked entry is told to screen readers through
 * its id.
 */
import { Search } from "lucide-react";
import { useEffect, useId, useState, type KeyboardEvent, type MouseEvent } from "react";
import { codeWorkbench } from "#workbench/studio/code-workbench.ts";
import { listRepoFiles } from "#workbench/studio/staged-edits.ts";
import { classes } from "../../kit/classes.ts";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { menuLook } from "../../kit/overlays/menu-look.ts";

const mostShown = 50;
/** The focus stays in the field. */
const list = { role: "listbox", "aria-label": "Files", tabIndex: -1 } as const;

/** Opens a file of the project by a part of its name. */
export function FileFinder({ cwd, current }: { cwd: string; current: string }) {
  const listId = useId();
  // Null means closed, and the field then shows the current file. An empty string is an open
  // search without letters yet.
  const [query, setQuery] = useState<string | null>(null);
  // The query is kept beside its files so that Enter can tell whether the list belongs to what is
  // typed now.
  const [found, setFound] = useState<{ query: string | null; files: string[] }>({ query: null, files: [] });
  const [marked, setMarked] = useState(0);
  const { files } = found;
  // Waits for the first answer, so the note that nothing was found can't appear before anything
  // was asked.
  const isOpen = query !== null && found.query !== null;

  useEffect(() => {
    if (query === null) return undefined;
    // Cleared when the query or folder changes. An answer for "ca" that arrives after "car" was
    // typed is dropped instead of replacing the newer list.
    let isCurrent = true;
    void listRepoFiles({ cwd, query, limit: mostShown }).then((named) => {
      if (!isCurrent) return;
      setFound({ query, files: named });
      // The old position might lie beyond the end of the new list.
      setMarked(0);
    });
    return () => void (isCurrent = false);
  }, [cwd, query]);

  // Without a file, as when nothing matches, this just closes the list.
  function open(file: string | undefined) {
    setQuery(null);
    if (file) void codeWorkbench.openFile(file);
  }

  /** He may press Enter before the files of his last letter are there. */
  async function openMarked(wanted: string) {
    // If the list still answers "car" while "cart" is typed, its marked entry isn't what was
    // meant, so the first match for "cart" is fetched instead.
    open(found.query === wanted ? files[marked] : (await listRepoFiles({ cwd, query: wanted, limit: 1 }))[0]);
  }

  const field = {
    role: "combobox",
    "aria-expanded": isOpen,
    "aria-controls": listId,
    "aria-activedescendant": isOpen ? `${listId}-${marked}` : undefined,
    onKeyDown: (event: KeyboardEvent) => {
      if (event.key === "Escape") setQuery(null);
      if (event.key === "Enter" && query !== null) {
        // The editor may have the focus before the key is up.
        event.preventDefault();
        void openMarked(query);
      }
      // Undefined for keys other than the two arrows. The mark goes round at both ends: with 5
      // files, up from 0 gives (0 - 1 + 5) % 5 = 4, and adding the length keeps the number from
      // falling below 0.
      const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
      if (!step) return;
      event.preventDefault();
      // On a closed list, an arrow key opens it and moves no mark yet.
      if (query === null) setQuery("");
      else if (files.length > 0) setMarked((marked + step + files.length) % files.length);
    },
  };
  const optionAt = (index: number, file: string) => ({
    role: "option",
    "aria-selected": index === marked,
    // Acts on the press, not on the click: the press would take the focus from the field, whose
    // blur closes the list before a click could arrive.
    onMouseDown: (event: MouseEvent) => {
      event.preventDefault();
      open(file);
    },
  });

  return (
    <div className="relative min-w-0 flex-1">
      <TextInput
        {...field}
        icon={Search}
        aria-label="Open a file"
        placeholder="Open a file"
        spellCheck={false}
        value={query ?? current}
        onChange={setQuery}
        onFocus={(event) => (current ? event.currentTarget.select() : setQuery(""))}
        onBlur={() => setQuery(null)}
      />
      {isOpen && (
        <div {...list} id={listId} className={classes(menuLook, "absolute inset-x-0 top-full z-menu mt-1 max-h-80 overflow-y-auto")}>
          {files.length === 0 && <p className="px-2 py-1 text-soft">No file has this in its path.</p>}
          {files.map((file, index) => (
            <div
              {...optionAt(index, file)}
              key={file}
              id={`${listId}-${index}`}
              className="flex min-h-row items-center rounded-inner px-2 py-1 select-none hover:bg-strong/5 aria-selected:bg-strong/8"
            >
              <span className="truncate">{file}</span>
            </div>
          ))}
        </div>
      )}
    </div>
  );
}
