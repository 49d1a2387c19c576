/*
 * Checks the shortcut search by the number of entries found, with queries in the several ways an
 * owner may write them.
 */
import { expect, it } from "vitest";
import { findShortcuts, keyboardShortcutTable } from "./keyboard-shortcuts.ts";

it.each([
  ["  ", keyboardShortcutTable.length],
  ["DOCK", keyboardShortcutTable.filter(({ category }) => category === "Dock").length],
  ["shift+enter", 1],
  ["Ctrl Shift O", 1],
  ["ctrl + /", 1],
  ["new line", 1],
  // The search field names these.
  ...["Nebula", "Voice", "Ghost-Text", "Zen"].map((example) => [example, 1] as [string, number]),
  ["no such thing", 0],
])("finds by action, keys and category: %j", (query, count) => {
  // The groups are flattened first, so the count is of entries and not of categories.
  expect(findShortcuts(query).flatMap(([, entries]) => entries)).toHaveLength(count);
});
