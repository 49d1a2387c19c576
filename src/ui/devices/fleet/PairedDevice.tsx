/*
 * Draws the row of one device that is paired with this computer, and lets the owner rename or
 * disconnect it. Both go straight to the shell's bridge, and the row alters nothing by itself
 * afterwards: a new name or state has to come in through the device prop. Two flags keep the
 * dialogs open, while the name being typed lives in the form inside.
 */
import { MonitorSmartphone, Pencil, Trash2 } from "lucide-react";
import { useState } from "react";
import type { PairedFleetDevice } from "#common/operations/fleet-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { shortMoment } from "../../kit/dates.ts";
import { Field } from "../../kit/fields/Field.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { ConfirmDialog } from "../../kit/overlays/ConfirmDialog.tsx";
import { DialogForm, FormDialog } from "../../kit/overlays/FormDialog.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { StatusDot } from "../../kit/signs/StatusDot.tsx";

/**
 * The limit for the field in the rename form, in characters.
 */
const longestName = 80;

/** One that may give this computer work. */
export function PairedDevice({ device: { id, name, isConnected, lastSeenAt } }: { device: PairedFleetDevice }) {
  const [isRenaming, setIsRenaming] = useState(false);
  const [isLeaving, setIsLeaving] = useState(false);
  // Without a bridge, or with one that lacks this call, the chain ends as undefined and no toast
  // comes. Otherwise the toast waits until the call is fulfilled, and the promise is handed on to
  // the dialog.
  const remove = () => getShellBridge()?.fleetRemoveDevice?.({ id }).then(() => showToast(`${name} can't reach the studio any more.`));

  // An empty name sends nothing and only closes the form. With a name, the form closes after the
  // call; if that rejects, the closing line isn't reached, and the error goes on to whoever
  // submitted.
  async function rename(newName: string) {
    if (newName) await getShellBridge()?.fleetRenameDevice?.({ id, name: newName });
    setIsRenaming(false);
  }

  // Being connected goes before the time of the last visit. A device that isn't connected and has
  // no such time reads "Not here yet".
  return (
    <li data-tone={isConnected ? "done" : "neutral"} className="flex items-center gap-2">
      <MonitorSmartphone aria-hidden className="size-4 text-soft" />
      <span className="min-w-0 flex-1">
        <span className="block truncate">{name}</span>
        <span className="flex items-center gap-1.5 text-label text-soft">
          <StatusDot />
          {isConnected ? "Connected" : lastSeenAt ? `Last here ${shortMoment(lastSeenAt)}` : "Not here yet"}
        </span>
      </span>
      <IconButton icon={Pencil} label={`Rename ${name}`} size="small" onClick={() => setIsRenaming(true)} />
      <IconButton icon={Trash2} label={`Disconnect ${name}`} size="small" onClick={() => setIsLeaving(true)} />
      <ConfirmDialog
        isOpen={isLeaving}
        title={`Disconnect ${name}?`}
        text="It can't reach the studio then, until you connect it again at this computer."
        confirmLabel="Disconnect"
        isDangerous
        onConfirm={remove}
        onClose={() => setIsLeaving(false)}
      />
      <FormDialog isOpen={isRenaming} onClose={() => setIsRenaming(false)} title={`Rename ${name}`} submitLabel="Rename">
        <NewName name={name} onSubmit={rename} />
      </FormDialog>
    </li>
  );
}

/**
 * The name is taken once, on mounting, so a later change of the prop doesn't overwrite what is
 * being typed. Spaces around it are cut on submitting: "  Phone " is sent as "Phone", and spaces
 * alone become "", which rename takes as no change.
 */
function NewName({ name, onSubmit }: { name: string; onSubmit: (name: string) => Promise<void> }) {
  const [text, setText] = useState(name);
  return (
    <DialogForm onSubmit={() => onSubmit(text.trim())}>
      <Field label="Name">
        <TextInput value={text} onChange={setText} maxLength={longestName} />
      </Field>
    </DialogForm>
  );
}
