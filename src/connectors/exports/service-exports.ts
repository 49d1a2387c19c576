/*
 * Copies an owner's lists from Stripe, GoDaddy and HighLevel into tables of rows, with findings
 * that sum them up for him. Each exporter hands readPages an action and a rule for asking the next
 * page, then shapes the entries it gets back. Calls run one after another, and an error in one
 * rejects the whole export, so a table never comes out with a part silently missing. Only the
 * Stripe export heeds the date range.
 */
import { z } from "zod";
import { isRecord } from "#common/is-record.ts";
import { localDay } from "#common/text/local-day.ts";
import { readPages, type Entry } from "./read-pages.ts";

export interface DateRange {
  /** Days, such as "2026-01-01". */
  start: string;
  /**
   * Inclusive: payouts are asked for up to 23:59:59 UTC of this day.
   */
  end: string;
}

export interface ExportedTable {
  /** For its file. */
  name: string;
  /**
   * Rows of one table may differ in their fields: a Stripe payout made by hand has no
   * `transaction`, `fee` or `net`.
   */
  rows: Entry[];
}

export interface Exported {
  tables: ExportedTable[];
  /** For the owner, in a few lines. */
  findings: string[];
}

/**
 * Amounts are in the currency's smallest unit, dates in seconds. Without a usable `automatic`, a
 * payout counts as automatic and its transactions are asked for.
 */
const payoutSchema = z.object({ id: z.string(), amount: z.number(), currency: z.string(), arrival_date: z.number(), status: z.string(), automatic: z.boolean().catch(true) });
const movementSchema = z.object({
  id: z.string(), type: z.string(), amount: z.number(), fee: z.number(), net: z.number(), currency: z.string(), created: z.number(), description: z.string().nullish(), source: z.string().nullish(),
});

/**
 * The "Z" reads the day as UTC: "2026-01-01" at "00:00:00" gives 1767225600.
 */
const secondsAt = (day: string, time: string) => Math.floor(Date.parse(`${day}T${time}Z`) / 1000);
const dayOf = (seconds: number) => localDay(seconds * 1000);

/** What each payout is made of, and whether it adds up. */
export async function exportStripePayouts(range: DateRange | null, signal: AbortSignal): Promise<Exported> {
  // Stripe continues after the id of the last entry, for as long as it says `has_more`.
  const stripeList = (action: string, payload: Entry) => readPages({
    provider: "stripe", action, payload: { limit: 100, ...payload }, list: "data", next: (entries, answer) => (answer["has_more"] === true ? { starting_after: entries.at(-1)?.["id"] } : null),
  }, signal);
  const since = range ?? { start: localDay(Date.now() - 90 * 86_400_000), end: localDay() };
  const found = await stripeList("list_payouts", { "arrival_date[gte]": secondsAt(since.start, "00:00:00"), "arrival_date[lte]": secondsAt(since.end, "23:59:59") });
  const rows: Entry[] = [];
  const findings: string[] = [];
  for (const payout of z.array(payoutSchema).parse(found)) {
    const { id, currency, automatic } = payout;
    const about = `${id}, ${dayOf(payout.arrival_date)}, ${moneyOf(payout.amount, currency)} ${currency.toUpperCase()}, ${payout.status}`;
    const base = { payout: id, arrives: dayOf(payout.arrival_date), status: payout.status };
    // Only the payout itself becomes a row here, and no sum is checked, as there are no
    // transactions to compare it with.
    if (!automatic) {
      rows.push({ ...base, type: "payout", amount: moneyOf(payout.amount, currency), currency });
      findings.push(`${about}: paid out by hand, so Stripe doesn't say what is in it`);
      continue;
    }
    // Stripe lists the payout among its own transactions, as a negative amount. Left in, it would
    // cancel the others: 9,700 and -9,700 make 0, and a sound payout would seem unexplained.
    const movements = z.array(movementSchema).parse(await stripeList("list_balance_transactions", { payout: id })).filter(({ type }) => type !== "payout");
    rows.push(...movements.map((movement) => ({
      ...base, transaction: movement.id, type: movement.type, day: dayOf(movement.created), description: movement.description ?? "", source: movement.source ?? "",
      amount: moneyOf(movement.amount, movement.currency), fee: moneyOf(movement.fee, movement.currency), net: moneyOf(movement.net, movement.currency), currency: movement.currency,
    })));
    // Compared in whole smallest units, before moneyOf divides, so that no rounding can fake a
    // gap. A payout of 9,700 with nets of 5,000 and 4,500 leaves 200, told as 2.00 in dollars.
    const gap = payout.amount - movements.reduce((sum, { net }) => sum + net, 0);
    findings.push(`${about}: ${movements.length} transactions, ${gap === 0 ? "adds up" : `DOESN'T ADD UP, ${moneyOf(gap, currency)} is not explained`}`);
  }
  // Either branch adds exactly one finding for a payout, so their number is that of the payouts.
  return { tables: [{ name: "Stripe payouts", rows }], findings: [`${findings.length} payouts from ${since.start} to ${since.end}`, ...findings] };
}

/** Stripe goes on writing hundredths of these. */
const withoutCoins = new Set(["isk", "ugx"]);

/** Stripe counts in the smallest coin, and some currencies have none. */
function moneyOf(amount: number, currency: string): string {
  // 1234 becomes "12.34" for usd and "1234" for jpy. For isk, Intl says no digits, but the set
  // above makes it "12.34". The set holds lower-case codes, as Stripe writes them.
  const { maximumFractionDigits = 2 } = new Intl.NumberFormat("en", { style: "currency", currency }).resolvedOptions();
  const digits = withoutCoins.has(currency) ? 2 : maximumFractionDigits;
  return (amount / 10 ** digits).toFixed(digits);
}

export async function exportGoDaddyRecords(_range: DateRange | null, signal: AbortSignal): Promise<Exported> {
  // A full page means that there may be more. A list of exactly 500 costs one more call, whose
  // empty answer ends it.
  const perPage = 500;
  const domains = await readPages({
    provider: "godaddy", action: "list_domains", payload: { limit: perPage }, list: "", next: (entries) => (entries.length === perPage ? { marker: entries.at(-1)?.["domain"] } : null),
  }, signal);
  const rows: Entry[] = [];
  const findings: string[] = [];
  for (const { domain, status } of domains) {
    // Of one that is gone, GoDaddy has no records, and says so with an error.
    if (status !== "ACTIVE") {
      findings.push(`${String(domain)}: ${String(status)}, without records`);
      continue;
    }
    // Begins anew for each domain. The first page is asked without an offset, the next ones with
    // 501, 1001 and so on.
    let from = 1;
    const records = await readPages({
      provider: "godaddy", action: "list_domain_records", payload: { domain, limit: perPage }, list: "", next: (entries) => (entries.length === perPage ? { offset: (from += perPage) } : null),
    }, signal);
    rows.push(...records.map((record) => ({ domain, ...record })));
    findings.push(`${String(domain)}: ${records.length} records`);
  }
  return { tables: [{ name: "GoDaddy records", rows }], findings };
}

export async function exportHighLevel(_range: DateRange | null, signal: AbortSignal): Promise<Exported> {
  const metaOf = (answer: Entry) => (isRecord(answer["meta"]) ? answer["meta"] : {});
  // HighLevel's place in the list takes both values; where either is missing, the list counts as
  // read.
  const next = (_entries: readonly Entry[], answer: Entry) => {
    const { startAfter, startAfterId } = metaOf(answer);
    return startAfter && startAfterId ? { startAfter, startAfterId } : null;
  };
  const read = (action: string, list: string) => readPages({ provider: "gohighlevel", action, payload: { limit: 100 }, list, next }, signal);
  const contacts = await read("list_contacts", "contacts");
  const opportunities = await read("search_opportunities", "opportunities");
  return {
    tables: [{ name: "HighLevel contacts", rows: contacts }, { name: "HighLevel opportunities", rows: opportunities }],
    findings: [`${contacts.length} contacts, ${opportunities.length} opportunities`],
  };
}
