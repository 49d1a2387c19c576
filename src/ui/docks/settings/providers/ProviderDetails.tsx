import { getModelPricing } from "#models/metering/model-pricing.ts";
import { tokenUsageMeter } from "#models/metering/token-usage-meter.ts";
import type { ProviderCatalogEntry } from "#settings/provider-catalog.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { Field } from "../../../kit/fields/Field.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { Fold } from "../../../kit/layout/Fold.tsx";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import { SavedText } from "../SavedText.tsx";
import { AddressField } from "./AddressField.tsx";
import { changeProvider } from "./provider-changes.ts";
import { readAmount } from "./read-amount.ts";

/** What few owners ever change. */
export function ProviderDetails({ provider }: { provider: ProviderCatalogEntry }) {
  const { id } = provider;
  const { activeProvider, activeModel, providers } = useServiceState(currentSettings);
  const { defaultModel, inputPricePer1M, outputPricePer1M } = providers[id];
  const usual = getModelPricing(id, activeProvider === id ? activeModel : defaultModel);
  useServiceState(tokenUsageMeter);
  const { remainingCreditsUsd } = tokenUsageMeter.getBurnSummary(id, defaultModel, { providers });
  const creditLeft = remainingCreditsUsd === null ? "" : String(Math.round(remainingCreditsUsd * 100) / 100);

  /** Only both together count, so the other one joins in; an emptied field gives both back to the price list. */
  function savePrice(field: "inputPricePer1M" | "outputPricePer1M", text: string) {
    const price = readAmount(text);
    if (price === null) return tellNoAmount(text);
    const both = { inputPricePer1M: inputPricePer1M ?? usual.inputPer1M, outputPricePer1M: outputPricePer1M ?? usual.outputPer1M };
    void changeProvider(id, price === undefined ? { inputPricePer1M: price, outputPricePer1M: price } : { ...both, [field]: price });
  }

  /** What was spent before is no part of it. */
  function saveBalance(text: string) {
    const creditBalanceUsd = readAmount(text);
    if (creditBalanceUsd === null) return tellNoAmount(text);
    if (creditBalanceUsd) tokenUsageMeter.resetBillingCycle(id);
    void changeProvider(id, { creditBalanceUsd });
  }

  return (
    <Fold label="Address and prices">
      <AddressField provider={provider} label="Base address" />
      <div className="grid grid-cols-[repeat(auto-fit,minmax(140px,1fr))] items-end gap-4">
        <Field label="$ per million tokens read">
          <SavedText
            value={String(inputPricePer1M ?? "")}
            placeholder={String(usual.inputPer1M)}
            inputMode="decimal"
            onSave={(text) => savePrice("inputPricePer1M", text)}
          />
        </Field>
        <Field label="$ per million tokens written">
          <SavedText
            value={String(outputPricePer1M ?? "")}
            placeholder={String(usual.outputPer1M)}
            inputMode="decimal"
            onSave={(text) => savePrice("outputPricePer1M", text)}
          />
        </Field>
        <Field label="Credit left there, in $">
          <SavedText value={creditLeft} placeholder="None" inputMode="decimal" onSave={saveBalance} />
        </Field>
      </div>
    </Fold>
  );
}

function tellNoAmount(text: string): void {
  showToast(`“${text}” is no amount in dollars.`, { tone: "failed" });
}
