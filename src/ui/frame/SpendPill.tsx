/*
 * Draws a small button with today's model cost, and a popover that breaks the spending down by
 * day, session, hour and provider. Settings, the usage meter and the day's costs are each read
 * through `useServiceState`, while the burn summary is worked out anew at every render for the
 * active provider and model. The button in the popover resets the meter's session figures.
 */
import { dollars } from "#common/text/dollars.ts";
import { costOfToday, daySpend } from "#models/metering/day-spend.ts";
import { tokenUsageMeter } from "#models/metering/token-usage-meter.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { Button } from "../kit/controls/Button.tsx";
import { shortMoment } from "../kit/dates.ts";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { Popover } from "../kit/overlays/Popover.tsx";

/** What the models have cost today; on a click, where it went. */
export function SpendPill() {
  const { isShown, provider, model, providers } = useServiceState(currentSettings, (settings) => ({
    isShown: settings.showTokenBurnPill === true,
    provider: settings.activeProvider,
    model: settings.activeModel,
    providers: settings.providers,
  }));
  const { sessionStartedAt } = useServiceState(tokenUsageMeter);
  const today = useServiceState(daySpend, costOfToday);
  // Stands below the hooks, since React needs the same hooks to run in the same order at every
  // render.
  if (!isShown) return null;
  const burn = tokenUsageMeter.getBurnSummary(provider, model, { providers });
  // The name of a line is also its React key below, so no two lines may share one.
  const lines: [name: string, value: string][] = [
    ["Today", spent(today)],
    [`Since ${shortMoment(sessionStartedAt)}`, `${spent(burn.sessionCostUsd)} · ${burn.sessionTotalTokens.toLocaleString("en")} tokens`],
    ["Per hour", spent(burn.costPerHourUsd)],
    [burn.providerResetAt ? `${burn.providerName} since ${shortMoment(burn.providerResetAt)}` : burn.providerName, spent(burn.providerCostUsd)],
  ];
  // Only null leaves the line out; credits of 0 are still shown.
  if (burn.remainingCreditsUsd !== null) lines.push(["Credits left", spent(burn.remainingCreditsUsd)]);

  return (
    <Popover
      label="Spending"
      align="end"
      trigger={
        <Button kind="quiet" aria-label={`Spent ${spent(today)} today`} className="px-2! tabular-nums">
          {spent(today)}
        </Button>
      }
    >
      <dl className="flex flex-col gap-1.5">
        {lines.map(([name, value]) => (
          <div key={name} className="flex justify-between gap-3">
            <dt className="text-soft">{name}</dt>
            <dd className="text-right tabular-nums">{value}</dd>
          </div>
        ))}
      </dl>
      <Button size="small" className="mt-3" onClick={() => tokenUsageMeter.resetSessionStats()}>
        Count from now
      </Button>
    </Popover>
  );
}

/**
 * Keeps a tiny cost from reading as nothing: 0.004 gives "< $0.01", while exactly 0 goes to
 * `dollars`.
 */
function spent(amount: number): string {
  return amount > 0 && amount < 0.01 ? "< $0.01" : dollars(amount);
}
