/**
 * Holds the table of shortcuts as plain data and searches it. The table describes keys and binds
 * none, so a change to a key handler has to be repeated here by hand. A search brings the query
 * and each text of an entry into one plain form, compares them, and gathers the hits by category
 * in the order of the table.
 */
export interface ShortcutEntry {
  category: string;
  action: string;
  keys: string;
}

/** Every shortcut of the studio, by where it works. */
export const keyboardShortcutTable: readonly ShortcutEntry[] = [
  { category: "Everywhere", action: "Show the keyboard shortcuts", keys: "Ctrl+/" },
  { category: "Everywhere", action: "Search the conversations", keys: "Ctrl+K" },
  { category: "Everywhere", action: "Begin a new chat", keys: "Ctrl+Shift+O" },
  { category: "Everywhere", action: "Close a menu or dialog", keys: "Esc" },
  { category: "Everywhere", action: "Bring back what was just deleted", keys: "Ctrl+Z" },
  { category: "Chat", action: "Send the message", keys: "Enter" },
  { category: "Chat", action: "Start a new line", keys: "Shift+Enter" },
  { category: "Chat", action: "Stop the running task", keys: "Esc" },
  { category: "Chat", action: "Deny the step that asks for your approval", keys: "Esc" },
  { category: "Voice", action: "Silence the voice", keys: "Esc" },
  { category: "Conversations", action: "Go from one to the next", keys: "Arrows" },
  { category: "Conversations", action: "Rename", keys: "F2" },
  { category: "Conversations", action: "Delete", keys: "Del" },
  { category: "Dock", action: "Uncover the chat", keys: "Esc" },
  { category: "Dock", action: "Find in the page", keys: "Ctrl+F" },
  { category: "Dock", action: "Load the page again", keys: "F5" },
  { category: "Dock", action: "Leave the page", keys: "F6" },
  { category: "Code editor", action: "Save the file", keys: "Ctrl+S" },
  { category: "Code editor", action: "Take over the ghost-text after the cursor", keys: "Tab" },
  { category: "Code editor", action: "Leave the editor", keys: "Esc" },
  { category: "Nebula View", action: "Send what you have written about a section", keys: "Enter" },
  { category: "Plans", action: "Save the plan as its next version", keys: "Ctrl+Enter" },
  { category: "Settings", action: "Search the settings", keys: "Ctrl+K" },
  { category: "Edges between panes", action: "Make the pane larger or smaller", keys: "Arrows" },
  { category: "Edges between panes", action: "Fold or unfold the sidebar (zen)", keys: "Enter" },
];

/** The entries that hold the query in action, keys or category, by category. */
export function findShortcuts(query: string): [category: string, entries: ShortcutEntry[]][] {
  // A blank query becomes the empty string, which every text includes, so the whole table comes
  // back.
  const wanted = plain(query);
  // A Map keeps the order in which its keys first came, so categories follow the table, and
  // entries of one category join up even if they stand apart in it.
  const groups = new Map<string, ShortcutEntry[]>();
  for (const entry of keyboardShortcutTable) {
    const { category, action, keys } = entry;
    // Each text is tested alone: "ctrl k" finds an entry under Everywhere and one under Settings,
    // but "search ctrl k" finds none, as it runs across two texts.
    if (![action, keys, category].some((text) => plain(text).includes(wanted))) continue;
    // Builds a new list each time, so the shared table is never changed.
    groups.set(category, [...(groups.get(category) ?? []), entry]);
  }
  return [...groups];
}

/** Buttons name the same keys as "Ctrl K". */
function plain(text: string): string {
  // A plus and the blanks around it become one blank: "Ctrl + /" and "Ctrl+/" both end as "ctrl
  // /". The trim comes first, so a half-typed "ctrl+" keeps a blank at its end and still matches
  // "ctrl k".
  return text.trim().toLowerCase().replace(/\s*\+\s*/g, " ");
}
