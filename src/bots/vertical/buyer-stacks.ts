import { z } from "zod";
import { storedList } from "#platform/storage/stored-list.ts";
import { toCents } from "./trade-in-order.ts";

const lotSchema = z.object({
  id: z.string(),
  /** 0 where the sale numbers none. */
  lotNumber: z.number(),
  itemTitle: z.string(),
  setName: z.string(),
  collectorNumber: z.string(),
  hammerPriceUsd: z.number(),
  timestamp: z.number(),
  /** Each lot may be an order of its own. Without one, it is the stack's. */
  paymentStatus: z.string().optional(),
});
type BuyerStackLot = z.infer<typeof lotSchema>;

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
  items: z.array(lotSchema),
});
/** The lots that one buyer has won in a live sale, packed together. */
export type BuyerStack = z.infer<typeof buyerStackSchema>;

export const buyerStacks = storedList<BuyerStack>({
  key: "daravor_buyer_stacks_v1", schema: buyerStackSchema, idOf: ({ packingSlipBarcode }) => packingSlipBarcode,
  compare: (one, other) => one.buyerHandle.localeCompare(other.buyerHandle),
});

export interface WonLot {
  itemTitle: string;
  /** 0 where the sale numbers none. */
  lotNumber?: number | undefined;
  setName?: string | undefined;
  collectorNumber?: string | undefined;
  hammerPriceUsd?: number | undefined;
  /** Noted by hand: without a number, it is one more. */
  isOneMore?: boolean;
}

/** What is new of a buyer. Everything that is missing stays as it was. */
export interface BuyerNews extends Partial<{ [Field in "platform" | "paymentStatus" | "shippingAddressSummary"]: string | undefined }> {
  buyerHandle: string;
  combinedWeightOz?: number | undefined;
  totalPaidUsd?: number | undefined;
  items?: readonly WonLot[] | undefined;
}

/** Gives the stacks of these buyers. Lots that are noted already aren't noted twice: an orders page is read again and again. */
export function noteBuyers(news: readonly BuyerNews[], now = Date.now()): BuyerStack[] {
  const slips = new Set<string>();
  buyerStacks.update((stacks) => {
    slips.clear();
    return news.reduce((current, one) => {
      const known = current.find((stack) => isOfBuyer(stack, one));
      const stack = changedStack(known ?? newStack(one, current), one, now);
      slips.add(stack.packingSlipBarcode);
      return known ? current.with(current.indexOf(known), stack) : [...current, stack];
    }, stacks);
  });
  return buyerStacks.getState().filter(({ packingSlipBarcode }) => slips.has(packingSlipBarcode));
}

/** The parcel is on its way, or nobody will ever pay for it. */
export function removeBuyerStack(packingSlipBarcode: string): void {
  buyerStacks.update((stacks) => stacks.filter((stack) => stack.packingSlipBarcode !== packingSlipBarcode));
}

/** As it was before a change, with what the buyer has won since. */
export function putBackBuyerStack(stack: BuyerStack): void {
  buyerStacks.update((stacks) => {
    const known = stacks.find(({ packingSlipBarcode }) => packingSlipBarcode === stack.packingSlipBarcode);
    const wonSince = known?.items.filter(({ id }) => !stack.items.some((lot) => lot.id === id)) ?? [];
    const items = [...stack.items.map((lot) => ({ ...lot, paymentStatus: lot.paymentStatus ?? stack.paymentStatus })), ...wonSince];
    const back = known && wonSince.length > 0 ? { ...known, items, paymentStatus: paymentOfAll(items) } : stack;
    return [...stacks.filter((other) => other !== known), back];
  });
}

export function isOfBuyer(stack: Pick<BuyerStack, "buyerHandle" | "platform">, { buyerHandle, platform }: Pick<BuyerNews, "buyerHandle" | "platform">): boolean {
  return plain(stack.buyerHandle) === plain(buyerHandle) && (!platform || !stack.platform || plain(stack.platform) === plain(platform));
}

function plain(name: string): string {
  return name.trim().replace(/^@/, "").toLowerCase();
}

function newStack({ buyerHandle }: BuyerNews, stacks: readonly BuyerStack[]): BuyerStack {
  const draw = () => `SLIP-${100_000 + Math.floor(Math.random() * 900_000)}`;
  let packingSlipBarcode = draw();
  while (stacks.some((stack) => stack.packingSlipBarcode === packingSlipBarcode)) packingSlipBarcode = draw();
  return {
    buyerHandle: buyerHandle.trim(), platform: "", paymentStatus: "PENDING", shippingAddressSummary: "", combinedWeightOz: 0, packingSlipBarcode, totalPaidUsd: 0, items: [],
  };
}

function changedStack(stack: BuyerStack, news: BuyerNews, now: number): BuyerStack {
  const { items: won = [], paymentStatus, totalPaidUsd, platform, shippingAddressSummary, combinedWeightOz } = news;
  const known = stack.items.map((lot) => ({ ...lot, paymentStatus: (won.length === 0 && paymentStatus) || lot.paymentStatus || stack.paymentStatus }));
  const items = withLots(known, won, paymentStatus, now);
  return {
    ...stack,
    ...given({ platform, shippingAddressSummary, combinedWeightOz }),
    paymentStatus: items.length > 0 ? paymentOfAll(items) : paymentStatus || stack.paymentStatus,
    // Shipping may be part of it, which no lot tells.
    totalPaidUsd: totalPaidUsd ?? toCents(stack.totalPaidUsd + sumOf(items) - sumOf(stack.items)),
    items,
  };
}

/** One parcel leaves only once all that is in it is paid. */
function paymentOfAll(items: readonly BuyerStackLot[]): string {
  const payments = items.map(({ paymentStatus = "" }) => paymentStatus);
  return payments.find((payment) => payment === "DECLINED") ?? payments.find((payment) => payment !== "CLEARED") ?? "CLEARED";
}

function withLots(known: readonly BuyerStackLot[], won: readonly WonLot[], paymentStatus: string | undefined, now: number): BuyerStackLot[] {
  const left = new Set(known);
  return won.reduce((items, { itemTitle, lotNumber = 0, isOneMore = false, ...more }) => {
    const { hammerPriceUsd: price = 0 } = more;
    const isSame = (lot: BuyerStackLot) => {
      const isCalledSo = plain(lot.itemTitle) === plain(itemTitle);
      if (lotNumber === 0 || lot.lotNumber === 0) return isCalledSo;
      // The next sale counts from 1 again, while this parcel may still wait for its payment.
      const isOfOtherSale = !isCalledSo && price > 0 && lot.hammerPriceUsd > 0 && price !== lot.hammerPriceUsd;
      return lot.lotNumber === lotNumber && !isOfOtherSale;
    };
    // Two of the same may be won in one sale.
    const old = isOneMore && lotNumber === 0 ? undefined : [...left].find(isSame);
    if (old) left.delete(old);
    const lot: BuyerStackLot = {
      id: `lot_${now}_${items.length}`, setName: "", collectorNumber: "", hammerPriceUsd: 0, timestamp: now, paymentStatus: "PENDING",
      ...old, ...given({ ...more, paymentStatus }), itemTitle, lotNumber: lotNumber || old?.lotNumber || 0,
    };
    return old ? items.with(items.indexOf(old), lot) : [...items, lot];
  }, [...known]);
}

function given<Fields extends object>(fields: Fields): { [Name in keyof Fields]?: NonNullable<Fields[Name]> } {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined && value !== "")) as { [Name in keyof Fields]?: NonNullable<Fields[Name]> };
}

function sumOf(items: readonly BuyerStackLot[]): number {
  return items.reduce((sum, { hammerPriceUsd }) => sum + hammerPriceUsd, 0);
}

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
