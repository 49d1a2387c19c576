import { useState } from "react";
import type { ProviderId } from "#settings/app-settings.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { classes } from "../../../kit/classes.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { StatusDot } from "../../../kit/signs/StatusDot.tsx";
import { ownKeyProviders } from "./provider-changes.ts";
import { ProviderForm } from "./ProviderForm.tsx";

/** Every provider that takes a key of the owner's; the chosen one shows its settings. */
export function OwnKeyProviders() {
  const { activeProvider, providers } = useServiceState(currentSettings);
  const isOwn = ownKeyProviders.some(({ id }) => id === activeProvider);
  const [chosen, setChosen] = useState<ProviderId | null>(null);
  const [lastActive, setLastActive] = useState(activeProvider);
  // A pasted key brings its own provider forward.
  if (activeProvider !== lastActive) {
    setLastActive(activeProvider);
    setChosen(null);
  }
  const selected = chosen ?? (isOwn ? activeProvider : null);

  return (
    <div className="flex flex-col gap-3">
      <div>
        <h3 className="font-medium">🔑 Personal Cloud API Keys (BYOK Vault)</h3>
        <p className="text-soft">Pick a provider to connect a key of your own, or to change its model.</p>
      </div>
      <div className="flex flex-wrap gap-1.5">
        {ownKeyProviders.map(({ id, name }) => (
          <button
            key={id}
            type="button"
            aria-pressed={id === selected}
            onClick={() => setChosen(id)}
            className={classes(
              "flex h-control items-center gap-2 rounded-control border px-3 font-medium transition-colors select-none",
              id === selected ? "border-accent/60 bg-accent/8 text-strong" : "border-line bg-raised text-soft hover:bg-hover hover:text-strong",
            )}
          >
            {name}
            {id === activeProvider && <StatusDot tone="done" label="Active Provider" />}
            {id !== activeProvider && providers[id].apiKey.trim() && <span className="text-label text-soft">✓ Key</span>}
          </button>
        ))}
      </div>
      {selected && <ProviderForm key={selected} provider={ProviderCatalog[selected]} />}
    </div>
  );
}
