/*
 * Lists the shortcuts in a dialog and narrows them while the owner types. The query is the one
 * piece of state: each change draws the dialog again, and the groups are worked out anew from the
 * shortcut table. Closing is left to the caller, which mounts this dialog to open it.
 */
import { Search } from "lucide-react";
import { useState } from "react";
import { BrandConfig } from "#settings/brand-config.ts";
import { TextInput } from "#ui/kit/fields/TextInput.tsx";
import { Dialog } from "#ui/kit/overlays/Dialog.tsx";
import { KeyHint } from "#ui/kit/signs/KeyHint.tsx";
import { findShortcuts } from "./keyboard-shortcuts.ts";

export function KeyboardShortcutsModal({ onClose }: { onClose: () => void }) {
  const [query, setQuery] = useState("");
  // Not kept in state, so list and query can't drift apart. An empty query gives the whole table,
  // which is what the dialog opens with. A category comes once in the result, so it can be the key
  // of its section; within a category the action is the key, and so must stay unique there.
  const groups = findShortcuts(query);
  return (
    <Dialog isOpen onClose={onClose} title={`${BrandConfig.appName} Keyboard Shortcuts`}>
      {/* Beside the title. */}
      <span className="absolute top-3 right-12">
        <KeyHint keys="Ctrl+/" />
      </span>
      <TextInput
        icon={Search}
        aria-label="Search shortcuts"
        placeholder="Search shortcuts (e.g. Nebula, Voice, Ghost-Text, Zen)..."
        value={query}
        onChange={setQuery}
      />
      {/* As high as the whole list, so that the field stays in its place while the owner types. */}
      <div className="min-h-[440px]">
        {groups.map(([category, entries]) => (
          <section key={category} className="pt-4">
            <h3 className="caps pb-1">{category}</h3>
            <ul>
              {entries.map(({ action, keys }) => (
                <li key={action} className="flex min-h-7 items-center justify-between gap-3">
                  {action}
                  <KeyHint keys={keys} />
                </li>
              ))}
            </ul>
          </section>
        ))}
        {groups.length === 0 && <p className="pt-4 text-soft">{`No shortcuts match “${query}”.`}</p>}
      </div>
    </Dialog>
  );
}
