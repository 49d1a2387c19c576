import { z } from "zod";
import { entriesByName } from "#common/stored/entries.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { getBrowserId } from "#platform/storage/copy-with-host.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";

const spendSchema = z.object({ day: z.string(), costUsd: z.number() });
type Spend = z.infer<typeof spendSchema>;
type Spends = Readonly<Record<string, Spend>>;

/** By the owner's browser, what all models have cost there on the last day on which one was used. */
export const daySpend = storedRecord<Spends>({ key: "daravor_spend_of_browsers_v1", schema: entriesByName(spendSchema), initial: {} });
/** As an earlier version has kept it. */
const ofThisBrowser = storedRecord<Spend>({ key: "daravor_day_spend_v1", schema: spendSchema, initial: { day: "", costUsd: 0 } });

export function addToDaySpend(costUsd: number): void {
  const browser = spendingBrowser();
  daySpend.update((all) => ({ ...all, [browser]: { day: today(), costUsd: costOfToday({ own: all[browser] ?? ofThisBrowser.getState() }) + costUsd } }));
}

/** Without a host, there is no other one. */
export function spendingBrowser(): string {
  return getShellBridge() ? getBrowserId() : "this";
}

export function costOfToday(spends: Spends): number {
  return Object.values(spends).reduce((sum, { day, costUsd }) => (day === today() ? sum + costUsd : sum), 0);
}

function today(): string {
  return new Date().toDateString();
}
