import type { ToolGroup } from "./tool-facts.ts";

const noConnectors = {
  waitsFor: "connectors to other services aren't part of the studio so far",
  instead: "Work on the service's website in the browser.",
} as const;
const noTelephony = { waitsFor: "telephony isn't part of the studio so far" } as const;
const noTradeDesk = { waitsFor: "the trade desk isn't part of the studio so far" } as const;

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
  analyze_jobsite_photo_and_stage_quote: { effect: "changes", reach: "services", waitsFor: "quotes from photos aren't part of the studio so far" },
  create_tcg_tradein_order: { effect: "changes", reach: "money", ...noTradeDesk },
  audit_tcg_barcode_receiving: { effect: "changes", reach: "records", ...noTradeDesk },
  trigger_obs_stream_action: { effect: "changes", reach: "services", waitsFor: "stream control isn't part of the studio so far" },
  decode_vin_and_compare_parts: { effect: "changes", reach: null, waitsFor: "vehicle data isn't part of the studio so far" },
} as const satisfies ToolGroup;
