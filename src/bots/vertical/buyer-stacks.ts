import { z } from "zod";
import { storedList } from "#platform/storage/stored-list.ts";

const buyerStackSchema = z.object({
  buyerHandle: z.string(),
  /** On which the sale ran. */
  platform: z.string(),
  /** "CLEARED" and "DECLINED"; anything else waits. */
  paymentStatus: z.string(),
  shippingAddressSummary: z.string(),
  combinedWeightOz: z.number(),
  packingSlipBarcode: z.string(),
  totalPaidUsd: z.number(),
  items: z.array(z.object({
    id: z.string(), lotNumber: z.number(), itemTitle: z.string(), setName: z.string(), collectorNumber: z.string(), hammerPriceUsd: z.number(), timestamp: z.number(),
  })),
});
/** The lots that one buyer has won in a live sale, packed together. */
export type BuyerStack = z.infer<typeof buyerStackSchema>;

export const buyerStacks = storedList<BuyerStack>({ key: "daravor_buyer_stacks_v1", schema: buyerStackSchema, idOf: ({ packingSlipBarcode }) => packingSlipBarcode });

/** Before the first sale an example shows how it will look. It is never stored. */
export function getBuyerStacks(): readonly BuyerStack[] {
  const stacks = buyerStacks.getState();
  return stacks.length > 0 ? stacks : exampleStacks(Date.now());
}

function exampleStacks(now: number): BuyerStack[] {
  const lot = (lotNumber: number, itemTitle: string, setName: string, collectorNumber: string, hammerPriceUsd: number, minutesAgo: number) =>
    ({ id: `example_${lotNumber}`, lotNumber, itemTitle, setName, collectorNumber, hammerPriceUsd, timestamp: now - minutesAgo * 60_000 });
  const stack = { platform: "whatnot", paymentStatus: "CLEARED" };
  return [
    {
      ...stack, buyerHandle: "example_buyer_1", shippingAddressSummary: "Example: Austin, TX", combinedWeightOz: 4.2, packingSlipBarcode: "SLIP-EXAMPLE-1", totalPaidUsd: 245,
      items: [lot(1, "Charizard", "Base Set", "4", 200, 30), lot(2, "Blastoise", "Base Set", "2", 45, 20)],
    },
    {
      ...stack, buyerHandle: "example_buyer_2", shippingAddressSummary: "Example: Denver, CO", combinedWeightOz: 3.1, packingSlipBarcode: "SLIP-EXAMPLE-2", totalPaidUsd: 64,
      items: [lot(3, "Umbreon", "Neo Discovery", "13", 40, 16), lot(4, "Espeon", "Neo Discovery", "1", 24, 10)],
    },
    {
      ...stack, paymentStatus: "DECLINED", buyerHandle: "example_buyer_3", shippingAddressSummary: "QUARANTINED — Card Declined by Issuer (Do Not Pack)",
      combinedWeightOz: 1.4, packingSlipBarcode: "HOLD-DECLINED-404", totalPaidUsd: 89, items: [lot(5, "Mewtwo", "Base Set", "10", 89, 7)],
    },
  ];
}
