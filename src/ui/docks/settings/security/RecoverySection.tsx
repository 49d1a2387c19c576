/*
 * Saves the vault's credentials as a file sealed with a passphrase, and restores them from one.
 * Both buttons go through run, which allows one piece of work at a time and turns an exception
 * into a status line. The shell bridge does the sealing and opening; this component hands over the
 * passphrase and the company and tells the outcome. Either success settles the recovery reminder
 * and empties the passphrase field, while a refusal leaves the passphrase for another try.
 */
import { useState } from "react";
import { companyIdentityOf } from "#common/projects/company-identity.ts";
import { localDay } from "#common/text/local-day.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { tellOfVaultChange } from "#platform/vault/credential-vault.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { loadSettings, takeRestoredSecrets } from "#settings/settings-store.ts";
import { needsProviderKey } from "../../../chat/start/needs-provider-key.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { FileButton } from "../../../kit/controls/FileButton.tsx";
import { downloadText } from "../../../kit/download-text.ts";
import { Field } from "../../../kit/fields/Field.tsx";
import { SecretInput } from "../../../kit/fields/SecretInput.tsx";
import { answerWith, ownKeyProviders } from "../providers/provider-changes.ts";
import { SettingsSection } from "../SettingsSection.tsx";
import { isRecoverySettled } from "./recovery-reminder.ts";

/** On a new computer nobody has chosen a provider yet. */
async function answerWithRestoredKey(): Promise<void> {
  const settings = loadSettings();
  // The first provider with a key wins, in the order of ownKeyProviders.
  const restored = ownKeyProviders.find(({ id }) => settings.providers[id].apiKey);
  // Where the settings need no provider key, the owner's present choice stays.
  if (restored && needsProviderKey(settings)) await answerWith(restored.id);
}

/** A file and a passphrase that bring back every password and key, on any computer. */
export function RecoverySection() {
  const [passphrase, setPassphrase] = useState("");
  const [status, setStatus] = useState("");
  const [work, setWork] = useState<"saving" | "restoring" | null>(null);
  // A function, so that the company is looked up when the work starts. This component doesn't
  // follow changes of the project, and a value from the last render could be out of date.
  const companyEntityId = () => companyIdentityOf(projectOnScreen()).companyEntityId;

  async function run(name: "saving" | "restoring", step: () => Promise<void>) {
    setWork(name);
    // An earlier "✅" would pass for this one's.
    await step().catch((error: unknown) => setStatus(`❌ It wasn't finished: ${reasonOf(error)}`));
    // The catch above has taken any failure, so this is reached after one too and the buttons come
    // free again.
    setWork(null);
  }

  async function exportRecoveryKit() {
    const { exportRecoveryBundle } = getShellBridge() ?? {};
    if (!exportRecoveryBundle) return setStatus("A recovery kit needs the studio's program on this computer.");
    const answer = await exportRecoveryBundle({ passphrase, companyEntityId: companyEntityId() });
    // An answer that is ok but has no bundle counts as failed. Returning here keeps the reminder
    // unsettled, since no file was handed to the owner.
    if (!answer.ok || !answer.bundleJson) return setStatus(`❌ Export failed: ${answer.error || "Unknown error"}`);
    // Without a fingerprint in the answer, "dek" takes its place in the file name and in the
    // message.
    const { keyFingerprint = "dek" } = answer;
    downloadText(`daravor-recovery-kit-${keyFingerprint}-${localDay()}.vyrarecovery.json`, answer.bundleJson, "application/json");
    isRecoverySettled.update(() => true);
    setPassphrase("");
    setStatus(`✅ Exported encrypted Recovery Kit (DEK fp:${keyFingerprint}, ${answer.includedVaultRecords ?? 0} Vault credential(s) sealed). Store your passphrase safely!`);
  }

  async function importRecoveryKit(file: File | undefined) {
    const { importRecoveryBundle } = getShellBridge() ?? {};
    if (!file || !importRecoveryBundle) return;
    const answer = await importRecoveryBundle({ bundleJson: await file.text(), passphrase, companyEntityId: companyEntityId() });
    // A refusal ends here, before the vault's change is announced or any setting is touched.
    if (!answer.ok) return setStatus(`❌ Restore rejected: ${answer.error || "Invalid passphrase"}`);
    tellOfVaultChange();
    // This has to be finished before the next step, which looks in the settings for a provider
    // that has its key back.
    await takeRestoredSecrets();
    await answerWithRestoredKey();
    isRecoverySettled.update(() => true);
    setPassphrase("");
    setStatus(`✅ Restored Master DEK (fp:${answer.keyFingerprint}) & re-sealed ${answer.restoredVaultRecordsCount ?? 0} Vault credential(s) on this computer!`);
  }

  return (
    <SettingsSection title="Recovery kit" hint="Brings back every saved password and key when this computer dies.">
      <Field label="Passphrase" hint="At least ten characters. Nobody can open the kit without it, nor make you a new one: keep the two in different places.">
        <SecretInput value={passphrase} onChange={setPassphrase} />
      </Field>
      <div className="flex flex-wrap gap-2">
        <Button kind="primary" isBusy={work === "saving"} disabled={!passphrase || work !== null} onClick={() => void run("saving", exportRecoveryKit)}>Save a recovery kit</Button>
        <FileButton accept=".json" isBusy={work === "restoring"} disabled={work !== null} onFiles={([file]) => void run("restoring", () => importRecoveryKit(file))}>Restore from a kit</FileButton>
      </div>
      {status && <output className="wrap-anywhere">{status}</output>}
    </SettingsSection>
  );
}
