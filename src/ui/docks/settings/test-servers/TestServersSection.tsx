/*
 * Edits the servers and blocked sites that directorServerDefaults holds for projects that name
 * none. Values come from that store and go back through save, so a stored change reaches the
 * fields by way of the store. The three addresses must first pass readServer, which can refuse a
 * text; the list of sites passes readSites, which drops empty pieces instead of refusing.
 */
import { shownAddress } from "#common/net/shown-address.ts";
import { directorServerDefaults, type DirectorServerDefaults } from "#projects/director/release/server-defaults.ts";
import { Field } from "../../../kit/fields/Field.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import { SavedText } from "../SavedText.tsx";
import { SettingsSection } from "../SettingsSection.tsx";
import { readServer, readSites } from "./read-servers.ts";

/** Where apps run that don't say so themselves. */
export function TestServersSection() {
  const defaults = useServiceState(directorServerDefaults);
  // Lays the change over the current defaults, so saving one field keeps the others.
  const save = (change: Partial<DirectorServerDefaults>) => void directorServerDefaults.update((current) => ({ ...current, ...change }));
  const saveAddress = (field: "fallbackTestServerUrl" | "namedProjectTestServerUrl" | "namedProjectLiveServerUrl") => (text: string) => {
    const address = readServer(text);
    // Only null is a refusal, and then the stored address stays. An empty text comes back as ""
    // and is saved, which is how a field is emptied.
    if (address === null) showToast(`“${text}” is no address of a server, such as localhost:3000.`, { tone: "failed" });
    else save({ [field]: address });
  };

  return (
    <SettingsSection title="Servers of your apps" hint="For projects that don't name their own.">
      <Field label="Test server" hint="Where an app runs on this computer while it is built.">
        <SavedText value={defaults.fallbackTestServerUrl} inputMode="url" placeholder="http://localhost:3000" onSave={saveAddress("fallbackTestServerUrl")} />
      </Field>
      <Field label="Other servers for projects named" hint="A word of their name. They use the next two addresses.">
        <SavedText value={defaults.namedProjectWord} onSave={(namedProjectWord) => save({ namedProjectWord })} />
      </Field>
      <Field label="Their test server">
        <SavedText value={defaults.namedProjectTestServerUrl} inputMode="url" placeholder="http://localhost:3020" onSave={saveAddress("namedProjectTestServerUrl")} />
      </Field>
      <Field label="Their live server">
        <SavedText value={defaults.namedProjectLiveServerUrl} inputMode="url" placeholder="https://" onSave={saveAddress("namedProjectLiveServerUrl")} />
      </Field>
      <Field label="Never reached by a test" hint="Sites, separated by commas. A project's own live server is among them anyway.">
        <SavedText
          value={defaults.alwaysBlockedProductionHosts.map(shownAddress).join(", ")}
          onSave={(text) => save({ alwaysBlockedProductionHosts: readSites(text) })}
        />
      </Field>
    </SettingsSection>
  );
}
