/*
 * Shows one vault entry as a button with its site, user name, kind and any warnings. The row keeps
 * no state and hands the whole entry to onOpen when clicked.
 */
import { memo } from "react";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { Pill } from "../../kit/signs/Pill.tsx";
import { entryKinds } from "./entry-kinds.ts";
import { siteOf } from "./find-entries.ts";

interface VaultEntryRowProps {
  entry: VaultEntry;
  onOpen: (entry: VaultEntry) => void;
}

/**
 * The memo spares rows whose entry is unchanged, for instance while someone types in the search.
 * It works only as long as the parent passes the same onOpen function each time.
 */
export const VaultEntryRow = memo(function VaultEntryRow({ entry, onOpen }: VaultEntryRowProps) {
  // An entry without a kind counts as a login, so the lookup of label and icon has a key.
  const { siteName, username, hasPassword, needsPasswordUpdate, authStatus, entryType = "login" } = entry;
  const { label, icon: Icon } = entryKinds[entryType];
  // Either sign is enough for the warning. It is independent of "No secret", so a row can carry
  // both.
  const isOld = needsPasswordUpdate || authStatus === "needs_update";
  return (
    <li className="skip-out-of-view [contain-intrinsic-height:auto_3.25rem]">
      <button
        type="button"
        onClick={() => onOpen(entry)}
        className="flex w-full items-center gap-3 rounded-control px-2 py-1.5 text-left transition-colors -outline-offset-2 hover:bg-hover"
      >
        <Icon aria-hidden className="shrink-0 text-soft" />
        <span className="min-w-0 flex-1">
          <span dir="auto" className="block truncate text-left font-medium">{siteName}</span>
          <span className="block truncate text-soft">{[siteOf(entry), username].filter(Boolean).join(" · ")}</span>
        </span>
        {isOld && <Pill tone="waiting">Out of date</Pill>}
        {!hasPassword && <Pill tone="waiting">No secret</Pill>}
        <span className="shrink-0 text-label text-soft">{label}</span>
      </button>
    </li>
  );
});
