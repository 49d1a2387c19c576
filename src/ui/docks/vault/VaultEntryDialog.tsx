/*
 * Wraps the form for a vault entry in a dialog, and puts a question before deletion. The parent
 * decides whether the dialog is open and for which entry; saving, cancelling and deleting all end
 * in its onClose. The form only asks for deletion, and the removal itself happens here after the
 * owner has confirmed.
 */
import { useState } from "react";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { ConfirmDialog } from "../../kit/overlays/ConfirmDialog.tsx";
import { FormDialog } from "../../kit/overlays/FormDialog.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { VaultEntryForm } from "./VaultEntryForm.tsx";

interface VaultEntryDialogProps {
  isOpen: boolean;
  /** Null for a new one. */
  entry: VaultEntry | null;
  /** The company on screen. */
  company: string;
  onClose: () => void;
}

export function VaultEntryDialog({ isOpen, entry, company, onClose }: VaultEntryDialogProps) {
  // Belongs to the question alone, so declining it leaves the form open with what was typed.
  const [isDeleting, setIsDeleting] = useState(false);

  async function remove({ id, siteName }: VaultEntry) {
    try {
      // Closing waits for the deletion. If that fails, the form stays open and the toast gives the
      // reason, so the entry doesn't seem to be gone.
      await dockedBrowserAgent.deleteVaultEntry(id);
      onClose();
      showToast(`“${siteName}” is deleted.`);
    } catch (error) {
      showToast(`“${siteName}” could not be deleted: ${reasonOf(error)}`, { tone: "failed" });
    }
  }

  // A new entry has nothing to delete, so the question exists only with an entry, which also gives
  // the handler one that can't be null.
  return (
    <>
      <FormDialog isOpen={isOpen} onClose={onClose} title={entry?.siteName ?? "Add to the vault"} submitLabel="Save">
        <VaultEntryForm entry={entry} company={company} onDone={onClose} onDelete={() => setIsDeleting(true)} />
      </FormDialog>
      {entry && (
        <ConfirmDialog
          isOpen={isDeleting}
          title={`Delete “${entry.siteName}”?`}
          text={`Its secret is gone for good then, and ${BrandConfig.assistantName} can no longer use it.`}
          confirmLabel="Delete"
          isDangerous
          onConfirm={() => void remove(entry)}
          onClose={() => setIsDeleting(false)}
        />
      )}
    </>
  );
}
