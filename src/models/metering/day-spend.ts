import { z } from "zod";
import { storedRecord } from "#platform/storage/stored-record.ts";

/** What all models have cost on the last day on which one was used. */
export const daySpend = storedRecord({
  key: "daravor_day_spend_v1",
  schema: z.object({ day: z.string(), costUsd: z.number() }),
  initial: { day: "", costUsd: 0 },
});

export function addToDaySpend(costUsd: number): void {
  daySpend.update((spend) => ({ day: today(), costUsd: costOfToday(spend) + costUsd }));
}

export function costOfToday({ day, costUsd }: { day: string; costUsd: number }): number {
  return day === today() ? costUsd : 0;
}

function today(): string {
  return new Date().toDateString();
}
