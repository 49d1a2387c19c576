/*
 * Edits one vault entry, or makes a new one, in a draft that reaches the vault only through
 * saveEntry. Saving passes two gates: a missing name or address stops it outright, while a doubt
 * stops it once and gives way when the owner saves again. The kind of entry decides how the secret
 * is labelled and typed. An entry's stored secret is never put into the draft.
 */
import { Trash2 } from "lucide-react";
import { useId, useState } from "react";
import { findOtherCompanyNames } from "#agent/browser/accounts/company-records.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { vaultEntryTypeSchema, type VaultEntry } from "#common/operations/vault-operations.ts";
import { companyIdentityOf } from "#common/projects/company-identity.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { siteMeant } from "#common/vault/site-meant.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { SecretInput } from "../../kit/fields/SecretInput.tsx";
import { Select } from "../../kit/fields/Select.tsx";
import { TextArea } from "../../kit/fields/TextArea.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { DialogForm } from "../../kit/overlays/FormDialog.tsx";
import { entryKinds } from "./entry-kinds.ts";
import { companyOfEntry, findReplaced, saveEntry, type VaultForm } from "./save-entry.ts";

/**
 * Built from the schema, so a kind that is added there appears here too, with the label that
 * entryKinds has for it.
 */
const kinds = vaultEntryTypeSchema.options.map((value) => ({ value, label: entryKinds[value].label }));

/** What the owner may not have meant; "" for nothing. */
function doubtAbout(form: VaultForm, entry: VaultEntry | null): string {
  // An existing entry is not checked for a namesake here; the question is meant for a new one that
  // would take the place of another.
  const replaced = entry ? undefined : findReplaced(form);
  const url = form.url.trim();
  // Both doubts can apply at once and are then joined into one text. An address that the entry had
  // already isn't questioned again; for a new entry every login address is tested. No doubt leaves
  // an empty list, and so "".
  return [
    replaced && `“${replaced.siteName}” is in the vault already. Save again to replace it, or give this one another name.`,
    form.entryType === "login" && url !== entry?.url && !siteMeant(url) && `“${url}” is no site's address, such as tea.com, so ${BrandConfig.assistantName} can't sign in there with it. Save again if that is right.`,
  ].filter(Boolean).join(" ");
}

interface VaultEntryFormProps {
  /** Null for a new one. */
  entry: VaultEntry | null;
  /** The company on screen. */
  company: string;
  /**
   * Called after a successful save only; a failed one keeps the form open with its problem.
   */
  onDone: () => void;
  onDelete: () => void;
}

export function VaultEntryForm({ entry, company, onDone, onDelete }: VaultEntryFormProps) {
  // Filled once, when the form mounts; a different entry passed later would not refill it. The
  // password starts empty even for a stored one, as the entry tells only whether there is one, and
  // the hint at the field says so.
  const [form, setForm] = useState<VaultForm>(() => ({
    siteName: entry?.siteName ?? "",
    url: entry?.url ?? "",
    username: entry?.username ?? "",
    password: "",
    notes: entry?.notes ?? "",
    company: companyOfEntry(entry),
    sharedWith: entry?.sharedWith ?? [],
    entryType: entry?.entryType ?? "login",
  }));
  const companiesId = useId();
  // Suggestions for the company field, gathered once at mount. The company on screen comes first,
  // then the others found in the vault and the projects. They are only suggestions: the field
  // takes any text.
  const [companies] = useState(() => {
    const { companyEntityId } = companyIdentityOf(projectOnScreen());
    return [company, ...findOtherCompanyNames(dockedBrowserAgent.vaultEntries, projectHub.getState().projects, companyEntityId)];
  });
  const [isChecked, setIsChecked] = useState(false);
  const [problem, setProblem] = useState("");
  /** What the owner was told, and wants nevertheless. */
  const [told, setTold] = useState("");
  const { secretLabel, hasSeveralLines } = entryKinds[form.entryType];
  // Builds on the latest draft, so changes that come in the same render add up and don't overwrite
  // each other.
  const set = (change: Partial<VaultForm>) => setForm((current) => ({ ...current, ...change }));
  // The advice waits for the first attempt to save, then follows the typing: it goes as soon as
  // the field has more than blanks.
  const missing = (text: string, advice: string) => (isChecked && !text.trim() ? advice : null);

  async function save() {
    setIsChecked(true);
    // The fields show their own advice by now, so no further message is needed.
    if (!form.siteName.trim() || !form.url.trim()) return;
    const doubt = doubtAbout(form, entry);
    // The doubt is compared with what was last told. A first doubt is shown and stops the save;
    // the same text on the next attempt equals told and lets it through. If the draft has changed
    // so that another doubt arises, that one is shown first. If the doubt is gone, told is emptied
    // and saving goes on at once.
    if (doubt !== told) {
      setTold(doubt);
      if (doubt) return setProblem(doubt);
    }
    // Takes away the doubt just overruled or an older error, so neither stands there while the
    // entry is being saved.
    setProblem("");
    try {
      await saveEntry(form, entry);
      onDone();
    } catch (error) {
      // The draft and told both stay, so after a failure one more click tries again without
      // repeating the question.
      setProblem(`It is not saved: ${reasonOf(error)}`);
    }
  }

  // The datalist is tied to the company field by the generated id. The line about sharing
  // disappears as soon as the company differs from the entry's own, and "Stop that" only empties
  // the list in the draft; it takes effect with the save.
  return (
    <DialogForm onSubmit={save}>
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
          <TextInput
            value={form.company}
            onChange={(typed) => set({ company: typed })}
            list={companiesId}
            autoComplete="off"
            placeholder={entry ? "Every company" : company}
          />
        </Field>
        <Field label={`Notes for ${BrandConfig.assistantName}`}>
          <TextArea rows={1} value={form.notes} onChange={(notes) => set({ notes })} placeholder="No secrets here" />
        </Field>
      </div>
      <datalist id={companiesId}>
        {companies.map((name) => <option key={name}>{name}</option>)}
      </datalist>
      {/* With another company, that ends anyway. */}
      {form.sharedWith.length > 0 && form.company.trim() === companyOfEntry(entry) && (
        <p className="flex items-center justify-between gap-3">
          Also used by {form.sharedWith.join(", ")}.
          <Button size="small" onClick={() => set({ sharedWith: [] })}>Stop that</Button>
        </p>
      )}
      {problem && <p role="alert" className="text-failed">{problem}</p>}
      {entry && (
        <Button kind="danger" size="small" icon={Trash2} onClick={onDelete} className="self-start">
          Delete
        </Button>
      )}
    </DialogForm>
  );
}
