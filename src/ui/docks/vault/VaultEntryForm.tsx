import { Trash2 } from "lucide-react";
import { useState } from "react";
import { vaultEntryTypeSchema, type VaultEntry } from "#common/operations/vault-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { SecretInput } from "../../kit/fields/SecretInput.tsx";
import { Select } from "../../kit/fields/Select.tsx";
import { TextArea } from "../../kit/fields/TextArea.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { DialogForm } from "../../kit/overlays/FormDialog.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { entryKinds } from "./entry-kinds.ts";
import { saveEntry, type VaultForm } from "./save-entry.ts";

const kinds = vaultEntryTypeSchema.options.map((value) => ({ value, label: entryKinds[value].label }));

interface VaultEntryFormProps {
  /** Null for a new one. */
  entry: VaultEntry | null;
  /** The company at work. */
  company: string;
  onDone: () => void;
  onDelete: () => void;
}

export function VaultEntryForm({ entry, company, onDone, onDelete }: VaultEntryFormProps) {
  const [form, setForm] = useState<VaultForm>(() => ({
    siteName: entry?.siteName ?? "",
    url: entry?.url ?? "",
    username: entry?.username ?? "",
    password: "",
    notes: entry?.notes ?? "",
    company: entry?.companyName ?? "",
    entryType: entry?.entryType ?? "login",
  }));
  const [isChecked, setIsChecked] = useState(false);
  const [isSaving, setIsSaving] = useState(false);
  const [problem, setProblem] = useState("");
  const { secretLabel, hasSeveralLines } = entryKinds[form.entryType];
  const set = (change: Partial<VaultForm>) => setForm((current) => ({ ...current, ...change }));
  const missing = (text: string, advice: string) => (isChecked && !text.trim() ? advice : null);

  async function save() {
    setIsChecked(true);
    if (isSaving || !form.siteName.trim() || !form.url.trim()) return;
    setIsSaving(true);
    setProblem("");
    try {
      await saveEntry(form, entry?.id);
      const owner = form.company.trim();
      // The list shows only those of the company at work.
      if (owner && owner.toLowerCase() !== company.toLowerCase()) showToast(`“${form.siteName.trim()}” is in the vault of ${owner}.`, { tone: "done" });
      onDone();
    } catch (error) {
      setProblem(`It is not saved: ${reasonOf(error)}`);
    }
    setIsSaving(false);
  }

  return (
    <DialogForm onSubmit={() => void save()}>
      <div className="grid grid-cols-2 gap-3">
        <Field label="Name" error={missing(form.siteName, "Give it a name.")}>
          <TextInput value={form.siteName} onChange={(siteName) => set({ siteName })} />
        </Field>
        <Field label="Kind">
          <Select options={kinds} value={form.entryType} onChange={(entryType) => set({ entryType })} />
        </Field>
      </div>
      <Field
        label="Address"
        hint={`${BrandConfig.assistantName} uses it on this site only, unless you allow another.`}
        error={missing(form.url, "Say which site it is for.")}
      >
        <TextInput value={form.url} onChange={(url) => set({ url })} inputMode="url" spellCheck={false} placeholder="https://" />
      </Field>
      <Field label="User name">
        <TextInput value={form.username} onChange={(username) => set({ username })} autoComplete="off" spellCheck={false} />
      </Field>
      <Field label={secretLabel} hint={entry?.hasPassword ? "Stored, and never shown. Type a new one to replace it." : undefined}>
        {hasSeveralLines ? (
          <TextArea value={form.password} onChange={(password) => set({ password })} autoComplete="off" spellCheck={false} className="font-mono" />
        ) : (
          <SecretInput value={form.password} onChange={(password) => set({ password })} />
        )}
      </Field>
      <div className="grid grid-cols-2 gap-3">
        <Field label="Company">
          <TextInput value={form.company} onChange={(typed) => set({ company: typed })} placeholder={entry ? "Every company" : company} />
        </Field>
        <Field label={`Notes for ${BrandConfig.assistantName}`}>
          <TextArea rows={1} value={form.notes} onChange={(notes) => set({ notes })} placeholder="No secrets here" />
        </Field>
      </div>
      {problem && <p role="alert" className="text-failed">{problem}</p>}
      {entry && (
        <Button kind="danger" size="small" icon={Trash2} onClick={onDelete} className="self-start">
          Delete
        </Button>
      )}
    </DialogForm>
  );
}
