/*
 * Turns the loosely written parameters of a model's action into checked calls of the trade-in,
 * quoting, streaming and vehicle code, and puts the outcome into words that the model can act on.
 * A handler reads its parameters through zod schemas or small readers, answers "failed" where
 * something essential is missing, and otherwise does the work, logs it and returns a text. The two
 * trade-in handlers meet in `buyOrders`: one chat writes an order there, and a later one audits
 * the parcel against it. Audits, order lists, OBS problems and register entries pass through
 * `asOutsideOutput` with the task, as others may have chosen their words.
 */
import { z } from "zod";
import { crewRateUsd, isOwnersCrewRate, nameOfOwnersCrm } from "#bots/vertical/field-service.ts";
import { stageJobsiteQuote } from "#bots/vertical/jobsite-quote.ts";
import { performStreamCue } from "#bots/vertical/obs-connection.ts";
import { evaluateStreamVoiceOrGestureTrigger } from "#bots/vertical/stream-cues.ts";
import { conditionMultipliers } from "#bots/vertical/trade-in-order.ts";
import { auditTradeInOrderByBarcode, buyOrders, createTcgTradeInBuyOrder } from "#bots/vertical/trade-in-orders.ts";
import { decodeVinViaNhtsaApi } from "#bots/vertical/vin-decoder.ts";
import { withOwnNames } from "#common/own-names.ts";
import { currencyIn } from "#common/text/currency-in.ts";
import { entriesIn } from "#common/text/entries-in.ts";
import { localDay } from "#common/text/local-day.ts";
import { typedAmount } from "#common/text/typed-number.ts";
import type { businessToolFacts } from "#common/tools/business-tools.ts";
import { writtenFlag } from "#common/written-flag.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { sendBroadcast } from "#platform/windows/broadcast.ts";
import { textIn } from "./changed-bot.ts";
import { number, text } from "./entry-values.ts";
import type { ExtendedTool, HandlersOf } from "./extended-tools.ts";
import { updateBuyerStacks } from "./live-sale-tools.ts";
import { asOutsideOutput } from "./outside-output.ts";
import { runPluginTool } from "./plugin-tools.ts";
import { callService, checkWebhooks } from "./service-tools.ts";
import { orderNumber, routeCalls, verifyInbox } from "./telephony-tools.ts";

/**
 * A name such as 151 may come as a number; it becomes "151" and doesn't fail the list.
 */
const cardName = z.string().trim().min(1).or(z.number().transform(String));
const gradesInWords: Readonly<Partial<Record<string, string>>> = {
  "NEAR MINT": "NM", "LIGHTLY PLAYED": "LP", "MODERATELY PLAYED": "MP", "HEAVILY PLAYED": "HP", "DAMAGED": "DMG",
};
/**
 * Trimmed and put in capitals before the lookup, as the keys are: " lightly played" becomes LP.
 * Words that the table doesn't know pass through, so a schema that needs a real grade has to check
 * for it afterwards.
 */
const grade = z.string().trim().toUpperCase().transform((written) => gradesInWords[written] ?? written);
const foil = writtenFlag.optional().catch(undefined);
/**
 * One card without a name fails the whole list, as an empty list does, so no order is written with
 * a card left out. A condition that isn't text is merely dropped.
 */
const cardsSchema = z.preprocess(entriesIn, z.array(z.preprocess(withOwnNames({ cardName: ["name", "title"], declaredCondition: ["condition"], marketUnitUsd: ["marketPrice", "price"] }), z.object({
  cardName, game: text, setName: text, foil, quantity: number, declaredCondition: grade.optional().catch(undefined), marketUnitUsd: number,
}))).min(1));
/**
 * Stricter than the cards: a grade that `conditionMultipliers` doesn't hold fails the list,
 * because no deduction could be worked out from it. An empty list is fine and means that nothing
 * is worth less.
 */
const downgradesSchema = z.preprocess(entriesIn, z.array(z.preprocess(withOwnNames({ cardName: ["name", "title"], verifiedCondition: ["condition"], downgradeNote: ["note"] }), z.object({
  cardName, setName: text, foil, quantity: number, verifiedCondition: grade.refine((written) => Object.hasOwn(conditionMultipliers, written)), downgradeNote: text,
}))));

/** Models also write 55 and "55%" for 0.55. */
function shareIn(action: AgentAction, name: string): number | undefined {
  const written = String(action[name] ?? "").trim();
  const amount = typedAmount(written);
  // Asked this way round, the test also turns away NaN, for which both comparisons are false.
  if (!(amount >= 0 && amount <= 100)) return undefined;
  // 1 alone is the whole and "1%" a hundredth; 55 and "55%" both give 0.55, and 0.55 stays as it
  // is.
  return amount > 1 || written.endsWith("%") ? amount / 100 : amount;
}

const numberIn = (action: AgentAction, name: string) => number.parse(action[name]);

const createTradeInOrder: ExtendedTool = async (action, { logActivity, signal }) => {
  const { data: cards } = cardsSchema.safeParse(action["cards"]);
  if (!cards) return { outcome: "failed", text: '⚠️ create_tcg_tradein_order needs "cards", each with a "cardName".' };
  // The last point at which a stopped task writes nothing: the signal isn't handed on to the call
  // below.
  signal.throwIfAborted();
  const { order, summary } = await createTcgTradeInBuyOrder({
    cards,
    cashPercentage: shareIn(action, "cashPercentage"), creditPercentage: shareIn(action, "creditPercentage"),
    sellerName: textIn(action, "sellerName"), sellerPhoneOrHandle: textIn(action, "sellerPhoneOrHandle", "sellerContact"),
    payoutMethod: textIn(action, "payoutMethod"), payoutHandle: textIn(action, "payoutHandle"), trackingNumber: textIn(action, "trackingNumber"),
  });
  logActivity(action.tool, `Wrote the buy order ${order.orderId}`);
  // Both must be named: a seller without a payout handle still gets the note about placeholders.
  const isKnown = textIn(action, "sellerName") && textIn(action, "payoutHandle");
  return { outcome: "done", text: isKnown ? summary : `${summary}\nWhat nobody has said of the seller and his payout is a placeholder there.` };
};

/** The owner says whose parcel has come, and no number. */
function listOrders(): string {
  // Takes the first 30 orders and up to 200 characters of card names from each, so that a long
  // history can't flood the answer.
  const lines = buyOrders.getState().slice(0, 30).map(({ orderId, sellerName, status, items, createdAt, quotedCashTotalUsd }) =>
    `${orderId}: ${sellerName}, ${status}, offered $${quotedCashTotalUsd.toFixed(2)} on ${localDay(createdAt)}, ${items.map(({ cardName }) => cardName).join(", ").slice(0, 200)}`);
  return lines.join("\n") || "None is noted.";
}

const auditReceiving: ExtendedTool = async (action, { logActivity, signal, task }) => {
  const { data: downgrades } = downgradesSchema.safeParse(action["downgrades"]);
  // Without them, the seller would be paid for what he hasn't sent.
  if (!downgrades) return { outcome: "failed", text: '⚠️ Nothing was noted. "downgrades" is a list, and each needs a "cardName" and a "verifiedCondition": NM, LP, MP, HP, DMG or MISSING.' };
  signal.throwIfAborted();
  // Reached just with a readable list, since the audit changes the order's record and a refusal
  // afterwards would come too late.
  const { order, summary } = auditTradeInOrderByBarcode({
    orderId: actionText(action, "orderId", "barcode"), trackingNumber: textIn(action, "trackingNumber"), downgrades,
  });
  // An unknown number is answered with the orders there are, so the model can find the right one
  // by its seller and ask again.
  if (!order) return { outcome: "failed", text: [summary, asOutsideOutput(listOrders(), "the buy orders", task)].join("\n") };
  logActivity(action.tool, `Checked the parcel of ${order.orderId}`);
  // The seller has chosen his names, and an earlier chat may have read them from a message of his.
  return { outcome: "done", text: asOutsideOutput(summary, "the buy orders", task) };
};

const triggerObs: ExtendedTool = async (action, { logActivity, signal, task }) => {
  const decision = evaluateStreamVoiceOrGestureTrigger({ voiceTranscript: actionText(action, "voiceTranscript"), gesture: textIn(action, "gesture") });
  if (!decision.matched) return { outcome: "failed", text: decision.summary };
  signal.throwIfAborted();
  const problem = await performStreamCue(decision);
  // The overlay gets its effect whether or not OBS took the cue, as the broadcast doesn't depend
  // on `problem`.
  if (decision.overlayEffect) sendBroadcast("daravor_obs_overlay", { type: decision.overlayEffect });
  logActivity(action.tool, problem ?? "Directed the stream", problem ? { status: "failed" } : undefined);
  if (!problem) return { outcome: "done", text: decision.summary };
  // It can hold the words of whatever answers in OBS's place.
  return { outcome: "failed", text: `⚠️ ${asOutsideOutput(problem, "OBS Studio", task, true)}` };
};

const decodeVin: ExtendedTool = async (action, { logActivity, task }) => {
  const { rawSummary, ...vehicle } = await decodeVinViaNhtsaApi(actionText(action, "vin"));
  // A failed lookup comes back as a vehicle whose year is "Unknown"; without this check it would
  // be reported as done.
  if (vehicle.year === "Unknown") {
    logActivity(action.tool, rawSummary, { status: "failed" });
    return { outcome: "failed", text: `⚠️ ${rawSummary}` };
  }
  logActivity(action.tool, `Looked up the vehicle ${vehicle.vin}`);
  const fields = Object.entries(vehicle).filter(([, value]) => value).map(([name, value]) => `${name}: ${value}`);
  return { outcome: "done", text: asOutsideOutput([rawSummary, ...fields].join("\n"), "the vehicle register", task, true) };
};

const stageQuote: ExtendedTool = async (action, { logActivity, task }) => {
  // "90 minutes"
  const hours = (numberIn(action, "crewHours") ?? 0) / (/\d\s*min/i.test(actionText(action, "crewHours")) ? 60 : 1);
  const rateUsd = crewRateUsd();
  const named = numberIn(action, "basePriceUsd") ?? 0;
  // A price that was named goes before the hours. Without one, "90 minutes" gives 90 / 60 = 1.5 h,
  // and at a rate of $80 that makes $120. A negative price counts as none.
  const basePriceUsd = named > 0 ? named : hours * rateUsd;
  if (basePriceUsd <= 0) return { outcome: "failed", text: '⚠️ The quote needs "crewHours" or "basePriceUsd": how long such work takes on an easy site, or what it costs there. Ask the owner if you don\'t know.' };
  // The crew rate of the settings is one in dollars.
  const currency = (named > 0 && (currencyIn(actionText(action, "basePriceUsd")) || currencyIn(task.ownersWords))) || "$";
  // `basedOn` is added just where the hours made the price, as it would explain a named price
  // wrongly; spreading false adds nothing.
  const { totalUsd, summary } = stageJobsiteQuote({
    currency,
    description: actionText(action, "description"), absent: JSON.stringify(action.absent ?? ""), basePriceUsd, ...(named <= 0 && { basedOn: `${hours} h at $${rateUsd}, ${isOwnersCrewRate() ? "the crew rate in Settings, Business" : "the studio's usual crew rate. The owner can set his own in Settings, Business"}` }),
    zipOrCity: textIn(action, "zipOrCity"), regionalMultiplier: numberIn(action, "regionalMultiplier"),
  });
  logActivity(action.tool, `Worked out a quote of ${currency}${totalUsd.toFixed(2)}`);
  const crm = nameOfOwnersCrm();
  return { outcome: "done", text: crm ? `${summary}\nThe owner keeps his quotes in ${crm}.` : summary };
};

/**
 * Four tools share `runPluginTool`, which gets the action with its `tool` name to tell them apart.
 */
export const businessTools: HandlersOf<typeof businessToolFacts> = {
  call_official_api: callService,
  check_workspace_webhooks: checkWebhooks,
  jobber_full_account_backup: runPluginTool,
  ghl_sync_contacts_and_opportunities: runPluginTool,
  stripe_export_payout_reconciliation: runPluginTool,
  godaddy_sync_domain_records: runPluginTool,
  provision_business_phone_and_sms: orderNumber,
  route_inbound_call: routeCalls,
  verify_company_inbox: verifyInbox,
  analyze_jobsite_photo_and_stage_quote: stageQuote,
  create_tcg_tradein_order: createTradeInOrder,
  audit_tcg_barcode_receiving: auditReceiving,
  update_buyer_stacks: updateBuyerStacks,
  trigger_obs_stream_action: triggerObs,
  decode_vin_and_compare_parts: decodeVin,
};
