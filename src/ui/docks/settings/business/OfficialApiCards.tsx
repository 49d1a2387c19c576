/*
 * Shows a card for each official service, with its state and, where one is needed, a field for its
 * key. The cards belong to the project on screen: its workspace id decides which saved keys are
 * looked up. The parent holds the set of providers with a saved key and renews it when the project
 * or the vault changes, or after a card has saved. A card holds just the typed draft and hands it
 * to connectAppConnector. Services without a need for a key are folded away below.
 */
import { Check, ExternalLink } from "lucide-react";
import { useEffect, useState } from "react";
import { buildConnectorCatalog } from "#connectors/catalogue/connector-catalog.ts";
import { connectAppConnector } from "#connectors/catalogue/connect-app.ts";
import type { OfficialApiProvider } from "#connectors/catalogue/connector-types.ts";
import { officialApiProviders } from "#connectors/catalogue/official-providers.ts";
import { officialApiService } from "#connectors/official-api/official-api-service.ts";
import { workspaceOnScreen } from "#connectors/official-api/workspace.ts";
import { onVaultChange } from "#platform/vault/credential-vault.ts";
import { shownProject } from "#projects/chats/project-on-screen.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { connectedElsewhere } from "#connectors/catalogue/connected-elsewhere.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Form } from "../../../kit/fields/Form.tsx";
import { SecretInput } from "../../../kit/fields/SecretInput.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { Fold } from "../../../kit/layout/Fold.tsx";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import { Pill } from "../../../kit/signs/Pill.tsx";
import { SettingsSection } from "../SettingsSection.tsx";

/**
 * Asks about the providers side by side instead of one after another. Each answer becomes [id] or
 * [], and flat drops the empty ones: [[], ["b"], []] ends as a set with "b" alone.
 */
async function findSavedProviders(workspaceId: string): Promise<ReadonlySet<string>> {
  const found = await Promise.all(officialApiProviders.map(async ({ id }) => ((await officialApiService.hasSchemaApiCredential({ workspaceId, providerId: id })) ? [id] : [])));
  return new Set(found.flat());
}

/** Services that the agent asks directly, with the owner's keys. */
export function OfficialApiCards() {
  // Each project has accounts of its own, also where a company has several, and the owner may turn to another one meanwhile.
  const workspaceId = useServiceState(shownProject, () => workspaceOnScreen());
  // Undefined when no project is shown or it has no name; the hint then leaves out the "for" part.
  const project = useServiceState(shownProject, (shown) => shown?.name);
  const [saved, setSaved] = useState<ReadonlySet<string>>(new Set());
  useEffect(() => {
    // A slow answer for the previous project can arrive after the switch to the next. This flag
    // lets it fall on the floor, instead of marking the wrong cards as saved.
    let isOver = false;
    const read = () => void findSavedProviders(workspaceId).then((found) => !isOver && setSaved(found));
    read();
    // Keys can also be added or removed elsewhere, so any news from the vault leads to a fresh
    // lookup.
    const stopFollowing = onVaultChange(read);
    return () => {
      isOver = true;
      stopFollowing();
    };
  }, [workspaceId]);

  // Used for both lists below. Since the workspace is part of the key, a change of project mounts
  // new cards with empty drafts.
  const cardOf = (provider: OfficialApiProvider) => (
    // A key that he has typed for one project isn't for the next.
    <ProviderCard key={`${workspaceId} ${provider.id}`} provider={provider} isSaved={saved.has(provider.id)} onSaved={async () => setSaved(await findSavedProviders(workspaceOnScreen()))} />
  );

  return (
    <SettingsSection title="Connected services" hint={`With a key from your account there, ${BrandConfig.assistantName} asks them directly${project ? ` for ${project}` : ""}. Keys stay in this computer's vault.`}>
      <ul className="flex flex-col divide-y divide-line">
        {officialApiProviders.filter(({ zeroConfigPublic }) => !zeroConfigPublic).map(cardOf)}
      </ul>
      <Fold label="Services that need no key">
        <ul className="flex flex-col divide-y divide-line">{officialApiProviders.filter(({ zeroConfigPublic }) => zeroConfigPublic).map(cardOf)}</ul>
      </Fold>
      <p className="text-soft">{`More apps, and what ${BrandConfig.assistantName} may do in each: Bot Market, Connectors.`}</p>
    </SettingsSection>
  );
}

/**
 * One service. Whether its key is saved comes from the parent; the card never reads a saved key
 * back, so its field starts empty even then.
 */
function ProviderCard({ provider, isSaved, onSaved }: { provider: OfficialApiProvider; isSaved: boolean; onSaved: () => Promise<void> }) {
  const { id, name, icon, description, secretLabel, placeholder, docsUrl, zeroConfigPublic } = provider;
  const [draft, setDraft] = useState("");
  // A public service counts as active without a key.
  const isActive = zeroConfigPublic || isSaved;
  // The catalogue knows the service under its own entry, tied to this one by officialProviderId.
  // Without such an entry there is nothing to connect.
  const connector = buildConnectorCatalog().find(({ officialProviderId }) => officialProviderId === id);
  // Looked up just for a card that isn't active here. If the result isn't empty, it takes the
  // place of the description, so the owner learns why a service that he has connected still asks
  // for a key.
  const elsewhere = !isActive && connector ? connectedElsewhere(connector) : "";

  async function save() {
    if (!connector) return;
    // found is the text for the toast. Where the answer has none, the default takes message, which
    // is bound just before it in the same pattern.
    const { ok, message, found = message } = await connectAppConnector(connector, draft);
    // After a failure the draft stays, so that the owner can correct a typing error.
    if (ok) setDraft("");
    // Waits for the new lookup before the toast, so the pill and the message agree.
    await onSaved();
    showToast(found, ok ? {} : { tone: "failed" });
  }

  // Public services have no key field, except pokemon_tcg, which works without a key and can still
  // take one. For the others, a saved key changes the placeholder to say that a new one replaces
  // it.
  return (
    <li className="flex flex-col gap-2 py-3">
      <div className="flex flex-wrap items-center gap-2">
        <span aria-hidden>{icon}</span>
        <h3 className="font-medium">{name}</h3>
        {isActive ? <Pill tone="done" icon={Check}>{zeroConfigPublic ? "Zero-Config Active" : "Saved in the vault"}</Pill> : <Pill>Not Connected</Pill>}
        <span className="flex-1" />
        <a href={docsUrl} target="_blank" rel="noreferrer" title="Open official developer docs" aria-label={`${name}: open official developer docs`} className="text-soft hover:text-strong">
          <ExternalLink aria-hidden className="size-4" />
        </a>
      </div>
      <p className="text-soft">{elsewhere ? `Connected for ${elsewhere}. Here it needs its key, too: each project has its own connection.` : description}</p>
      {(!zeroConfigPublic || id === "pokemon_tcg") && (
        <Form onSubmit={save} className="flex items-center gap-2">
          <label className="min-w-0 flex-1">
            <span className="sr-only">{`${name}: ${secretLabel}`}</span>
            <SecretInput value={draft} onChange={setDraft} placeholder={isSaved && !zeroConfigPublic ? "•••••••••••••••• (Saved in the vault — enter new key to update)" : placeholder} />
          </label>
          <Button type="submit" disabled={!draft.trim()}>Save Key</Button>
        </Form>
      )}
    </li>
  );
}
