import type { ToolGroup } from "./tool-facts.ts";

const noConnectors = {
  waitsFor: "connectors to other services aren't part of the studio so far",
  instead: "Work on the service's website in the browser.",
} as const;
const noTelephony = { waitsFor: "telephony isn't part of the studio so far" } as const;

/** The owner's companies: the services that they use, their telephones, their desks. */
export const businessToolFacts = {
  call_official_api: { effect: "changes", reach: "services", ...noConnectors },
  check_workspace_webhooks: { effect: "changes", reach: "services", ...noConnectors },
  execute_plugin_tool: { effect: "changes", reach: "services", ...noConnectors },
  jobber_full_account_backup: { effect: "changes", reach: "services", isLong: true, ...noConnectors },
  ghl_sync_contacts_and_opportunities: { effect: "changes", reach: "services", ...noConnectors },
  stripe_export_payout_reconciliation: { effect: "changes", reach: "services", ...noConnectors },
  cloudflare_manage_dns_and_tunnel: { effect: "changes", reach: "services", ...noConnectors },
  godaddy_sync_domain_records: { effect: "changes", reach: "services", ...noConnectors },
  provision_business_phone_and_sms: { effect: "changes", reach: "money", ...noTelephony },
  route_inbound_call: { effect: "changes", reach: "services", ...noTelephony },
  verify_company_inbox: { effect: "changes", reach: "services", ...noTelephony },
  reconcile_timesheets_and_stage_payroll: { effect: "changes", reach: "money", waitsFor: "payroll isn't part of the studio so far" },
  analyze_jobsite_photo_and_stage_quote: {
    effect: "reads", reach: null, isToldOnDemand: true, needs: [["description"], ["basePriceUsd"]], isLong: true,
    otherNames: { description: ["text", "notes", "details"], basePriceUsd: ["basePrice", "price"], zipOrCity: ["zip", "city", "location", "address"] },
    example: { description: "Fallen oak over a fence, narrow gate", basePriceUsd: 900, zipOrCity: "78701" },
    guide: 'makes a price for work on a site from what its photo shows and the usual price of such work. "regionalMultiplier" is the owner\'s own',
  },
  create_tcg_tradein_order: {
    effect: "changes", reach: "records", isToldOnDemand: true, needs: [["cards"]], otherNames: { cards: ["items"] },
    example: { cards: [{ cardName: "Charizard", setName: "Base Set", quantity: 1, declaredCondition: "NM", marketUnitUsd: 78.5 }], sellerName: "Ana" },
    guide: 'offers a price for cards or other used things that somebody sells to the owner, and writes it down. Look "marketUnitUsd" up first; the condition is NM, LP, MP, HP or DMG. Also "cashPercentage", "creditPercentage" (0 to 1), "payoutMethod", "payoutHandle", "trackingNumber"',
  },
  audit_tcg_barcode_receiving: {
    effect: "changes", reach: "records", isToldOnDemand: true, needs: [["orderId", "barcode"]],
    example: { orderId: "BUY-2026-4711", downgrades: [{ cardName: "Charizard", verifiedCondition: "LP" }] },
    guide: "notes what the parcel of such an order really held. It pays nobody",
  },
  trigger_obs_stream_action: {
    effect: "changes", reach: "services", isToldOnDemand: true, needs: [["voiceTranscript", "gesture"]], otherNames: { voiceTranscript: ["transcript", "text"] },
    example: { voiceTranscript: "Time to open a pack" },
    guide: 'switches OBS Studio as the host of a live stream says: "pack cam", "instant replay" or "main cam"; also by "gesture": "peace_sign", "closed_fist", "open_palm", "thumbs_up"',
  },
  decode_vin_and_compare_parts: {
    effect: "reads", reach: null, isToldOnDemand: true, needs: [["vin"]], example: { vin: "1FT7W2BT5NEC00001", part: "water pump" },
    guide: "tells what a vehicle is, from its number. Look the part's prices up on the portals afterwards",
  },
} as const satisfies ToolGroup;
