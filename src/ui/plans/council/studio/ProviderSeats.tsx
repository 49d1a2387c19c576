/*
 * Lists the seats that run on the owner's API keys, each with its estimated price, and below them
 * a button for each provider that takes such a key. A button opens the key form for its provider;
 * pressing it again, or saving, closes the form.
 */
import { useState } from "react";
import type { CouncilTarget } from "#plans/council/council-types.ts";
import { estimateCouncilCost } from "#plans/council/targets/council-cost.ts";
import type { ProviderId } from "#settings/app-settings.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";
import { ownKeyProviders } from "../../../docks/settings/providers/provider-changes.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { ReviewerKeyForm } from "./ReviewerKeyForm.tsx";
import { SeatCard } from "./SeatCard.tsx";

interface ProviderSeatsProps {
  targets: readonly CouncilTarget[];
  planChars: number;
}

/** Models that are called with the owner's own keys, and the way to another key. */
export function ProviderSeats({ targets, planChars }: ProviderSeatsProps) {
  // Holds one provider id, so at most one form is open, and null means none. The form is keyed by
  // this id, so turning to another provider starts it afresh and a half-typed key isn't carried
  // over.
  const [edited, setEdited] = useState<ProviderId | null>(null);
  // Prices are looked up by target id: 0.0124 shows as "~$0.012 a review", and a target without a
  // figure shows as $0.000.
  const { perLegUsd } = estimateCouncilCost({ planChars, targets });

  return (
    <section aria-label="With your API keys" className="flex flex-col gap-2">
      <ul className="flex flex-col gap-2 empty:hidden">
        {targets.map((target) => (
          <SeatCard key={target.id} target={target} kind="API key" badge={`~$${(perLegUsd[target.id] ?? 0).toFixed(3)} a review`} />
        ))}
      </ul>
      <div className="flex flex-wrap items-center gap-1.5">
        <span className="text-soft">API keys:</span>
        {ownKeyProviders.map(({ id, name }) => {
          // The tick means that a seat with this backend is among `targets`; the stored key isn't
          // looked at here.
          const hasKey = targets.some(({ backend }) => backend === id);
          return (
            <Button key={id} size="small" aria-expanded={id === edited} onClick={() => setEdited(id === edited ? null : id)}>
              {hasKey ? `✓ ${name}` : name}
            </Button>
          );
        })}
      </div>
      {edited && <ReviewerKeyForm key={edited} provider={ProviderCatalog[edited]} onSaved={() => setEdited(null)} />}
    </section>
  );
}
