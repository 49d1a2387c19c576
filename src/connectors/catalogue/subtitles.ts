/*
 * Gives the short line under a connector's name. A hand-written subtitle for the id goes first;
 * otherwise the line is cut from the description, and an empty description gets a general phrase.
 */
import type { AppConnector } from "./connector-types.ts";

const longestWords = 6;

/**
 * Partial makes a lookup possibly undefined, so the compiler asks for the fallback when an id
 * isn't listed.
 */
const subtitles: Readonly<Partial<Record<string, string>>> = {
  jobber: "Sync clients, quotes & schedules",
  housecall_pro: "Dispatch crews & field jobs",
  servicetitan: "Commercial dispatch, pricebooks & jobs",
  hubspot: "Sync contacts, deals & pipelines",
  salesforce: "Enterprise CRM leads & accounts",
  google_workspace: "Read & manage Gmail & Docs",
  google_calendar: "Check availability & book appointments",
  google_business_profile: "Reply to reviews & local leads",
  google_maps_routes: "Route crews & calculate drive times",
  google_ads_lsa: "Track Local Services Ads & leads",
  quickbooks_online: "Reconcile invoices, expenses & payouts",
  stripe: "Payment links, subscriptions & invoices",
  square: "POS terminals, invoices & catalog",
  plaid_cashapp: "Live bank balances & cashflow",
  telnyx_voip: "24/7 AI voice & SMS receptionist",
  twilio_voice_sms: "Programmable SMS, MMS & voice",
  meta_facebook_instagram: "Lead forms, Pages & IG DMs",
  discord_bot_bridge: "Server channels, webhooks & alerts",
  slack_workspace: "Team channels, alerts & approvals",
  noaa_weather_storm: "Live hail, wind & storm alerts",
};

export function getConnectorSubtitle({ id, shortDescription }: Pick<AppConnector, "id" | "shortDescription">): string {
  const known = subtitles[id];
  if (known) return known;
  const description = shortDescription.trim();
  if (!description) return "Connect and automate workflows";
  const [clause = ""] = description.split(/[.;—–()]/);
  // "Orders, products and customers of your shop" has seven words and loses "shop".
  return clause.trim().split(/\s+/).slice(0, longestWords).join(" ");
}
