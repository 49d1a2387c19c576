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
  { category: "Chat", action: "Send the message", keys: "Enter" },
  { category: "Chat", action: "Start a new line", keys: "Shift+Enter" },
  { category: "Chat", action: "Stop the running task", keys: "Esc" },
  { category: "Chat", action: "Deny the step that asks for your approval", keys: "Esc" },
  { category: "Conversations", action: "Go from one to the next", keys: "Arrows" },
  { category: "Conversations", action: "Rename", keys: "F2" },
  { category: "Conversations", action: "Delete", keys: "Del" },
  { category: "Conversations", action: "Bring back what was just deleted", keys: "Ctrl+Z" },
  { category: "Dock", action: "Uncover the chat", keys: "Esc" },
  { category: "Dock", action: "Load the page again", keys: "F5" },
  { category: "Dock", action: "Leave the page", keys: "F6" },
  { category: "Edges between panes", action: "Make the pane larger or smaller", keys: "Arrows" },
  { category: "Edges between panes", action: "Fold or unfold the sidebar", keys: "Enter" },
];

/** The entries that hold the query in action, keys or category, by category. */
export function findShortcuts(query: string): [category: string, entries: ShortcutEntry[]][] {
  const wanted = query.trim().toLowerCase();
  const groups = new Map<string, ShortcutEntry[]>();
  for (const entry of keyboardShortcutTable) {
    const { category, action, keys } = entry;
    if (![action, keys, category].some((text) => text.toLowerCase().includes(wanted))) continue;
    groups.set(category, [...(groups.get(category) ?? []), entry]);
  }
  return [...groups];
}
