import type { ToolGroup } from "./tool-facts.ts";

/** They only read at the service, and save what they read among the downloads. */
const copying = { effect: "reads", reach: "services", isToldOnDemand: true, isLong: true, otherNames: { query: ["dateRange", "range", "text", "target"] } } as const;

/** The owner's companies: the services that they use, their telephones, their desks. */
export const businessToolFacts = {
  call_official_api: {
    effect: "changes", reach: "services", isToldOnDemand: true, needs: [["provider"]],
    otherNames: { provider: ["providerId", "service", "pluginId", "siteName"], action: ["endpointId", "operation", "toolName", "command"], payload: ["params", "parameters", "args", "apiPayload", "data"] },
    example: { provider: "stripe", action: "list_invoices", payload: { limit: 5 } },
    guide: 'asks a connected service: "action" is one of its calls, "payload" holds what that needs',
  },
  check_workspace_webhooks: {
    effect: "reads", reach: null, isToldOnDemand: true, example: {}, guide: "reads what connected services have sent since the owner last looked",
  },
  jobber_full_account_backup: {
    ...copying, example: {}, guide: 'saves all that the owner has in Jobber, over all pages, as JSON and SQLite; "query" names years if only these are meant, such as "2025-2026"',
  },
  stripe_export_payout_reconciliation: {
    ...copying, example: { query: "2026-01-01 to 2026-03-31" }, guide: "saves as a table what each payout of Stripe is made of, and tells whether it adds up; without a time, for the last 90 days",
  },
  godaddy_sync_domain_records: { ...copying, example: {}, guide: "saves the records of all domains at GoDaddy as a table" },
  ghl_sync_contacts_and_opportunities: { ...copying, example: {}, guide: "saves all contacts and opportunities of HighLevel as tables" },
  provision_business_phone_and_sms: {
    effect: "changes", reach: "money", isToldOnDemand: true, otherNames: { areaCode: ["area_code", "query"] }, example: { areaCode: "918" }, guide: "orders a telephone number for the owner's company",
  },
  route_inbound_call: {
    effect: "changes", reach: "services", isToldOnDemand: true, otherNames: { forwardedFrom: ["forwardedFromDidE164", "from"], number: ["didE164", "phone"] },
    example: { forwardedFrom: "+19185550100" }, guide: "lets the receptionist answer the calls of a number, and tells which code the owner has to dial for that",
  },
  verify_company_inbox: {
    effect: "changes", reach: "services", isToldOnDemand: true, needs: [["senderDomain"]], otherNames: { senderDomain: ["domain", "query"] },
    example: { senderDomain: "telnyx.com" }, guide: "finds the code or link that a provider has just sent, in the company's open inbox",
  },
  reconcile_timesheets_and_stage_payroll: { effect: "changes", reach: "money", waitsFor: "payroll isn't part of the studio so far" },
  analyze_jobsite_photo_and_stage_quote: {
    effect: "reads", reach: null, isToldOnDemand: true, needs: [["description"], ["basePriceUsd", "crewHours"]], isLong: true,
    otherNames: { description: ["text", "notes", "details"], crewHours: ["hours"], basePriceUsd: ["basePrice", "price"], zipOrCity: ["zip", "city", "location", "address"] },
    example: { description: "Fallen oak over a fence, narrow gate", crewHours: 5, zipOrCity: "78701" },
    guide: 'makes a price for work on a site from what its photo shows and how long a crew needs for it, at the rate of the owner; or from "basePriceUsd", the usual price of such work. "regionalMultiplier" is the owner\'s own. What the description names costs extra, unless "absent" lists it as not there at all',
  },
  create_tcg_tradein_order: {
    effect: "changes", reach: "records", isToldOnDemand: true, isLong: true, needs: [["cards"]], otherNames: { cards: ["items"] },
    example: { cards: [{ cardName: "Charizard", game: "pokemon", setName: "Base Set", quantity: 1, declaredCondition: "NM" }], sellerName: "Ana" },
    guide: 'offers a price for cards or other used things that somebody sells to the owner, and writes it down. It looks up what "pokemon" and "magic" cards are worth; of anything else, look "marketUnitUsd" up first. The condition is NM, LP, MP, HP or DMG. Also "cashPercentage", "creditPercentage" (0 to 1), "payoutMethod", "payoutHandle", "trackingNumber"',
  },
  audit_tcg_barcode_receiving: {
    effect: "changes", reach: "records", isToldOnDemand: true, needs: [["orderId", "barcode"]],
    example: { orderId: "BUY-2026-4711", downgrades: [{ cardName: "Charizard", verifiedCondition: "LP" }] },
    guide: 'notes what the parcel of such an order really held: a card can also be MISSING, "quantity" says how many copies are meant, and "setName" or "foil" which of two that are called the same. It pays nobody',
  },
  update_buyer_stacks: {
    effect: "changes", reach: "records", isToldOnDemand: true, needs: [["buyers"]], otherNames: { buyers: ["stacks", "orders"] },
    example: { platform: "whatnot", buyers: [{ buyerHandle: "ann", lots: [{ lotNumber: 12, itemTitle: "Umbreon", hammerPriceUsd: 64 }], paymentStatus: "CLEARED" }] },
    guide: 'notes what buyers have won in a live sale, and combines the lots of each into one parcel. A payment is CLEARED, DECLINED or PENDING: look it up in the sale\'s orders, and name orders with different payments one by one. Also "shipsTo" (town and state, never the street), "weightOz", "totalPaidUsd", and "isShipped" once the parcel is gone',
  },
  trigger_obs_stream_action: {
    effect: "changes", reach: "services", isToldOnDemand: true, needs: [["voiceTranscript", "gesture"]], otherNames: { voiceTranscript: ["transcript", "text"] },
    example: { voiceTranscript: "Time to open a pack" },
    guide: 'switches OBS Studio as the host of a live stream says: "pack cam", "instant replay" or "main cam"; also by "gesture": "peace_sign", "closed_fist", "open_palm", "thumbs_up"',
  },
  decode_vin_and_compare_parts: {
    effect: "reads", reach: null, asks: "https://vpic.nhtsa.dot.gov/", isToldOnDemand: true, needs: [["vin"]], example: { vin: "1FT7W2BT5NEC00001", part: "water pump" },
    guide: "tells what a vehicle is, from its number. Look the part's prices up on the portals afterwards",
  },
} as const satisfies ToolGroup;
