/*
 * Turns a short table of well-known apps into full connectors, and lists further apps as bare
 * families. The table gives what differs from app to app; the mapping adds what they share, such
 * as the website tools, the scopes and the wording around a key. Exceptions for a single app are
 * spread in last and so win over the shared values. Nothing here runs later or keeps state: both
 * lists are built once, when the module loads.
 */
import type { AppConnector, HubCategory, UniversalBridgeFamily } from "./connector-types.ts";
import { usualScopes } from "./default-scopes.ts";

/**
 * The fields go by position, and since all five are strings, the compiler doesn't notice two that
 * are swapped. The portal serves twice: as the place to sign in and as the docs address, unless
 * ownKeys has another one.
 */
type Entry = readonly [id: string, name: string, icon: string, description: string, portal: string];

/**
 * The ids are more than labels: ownKeys and the subtitles look them up, and matching treats
 * "meta_pages" apart from the others. An id changed only here raises no error, but the app falls
 * back to general texts. The flattened list keeps the order written here.
 */
const categories: readonly (readonly [HubCategory, readonly Entry[]])[] = [
  ["field_service_crm", [
    ["jobber", "Jobber", "🧰", "Clients, quotes, jobs and invoices of a service company", "https://secure.getjobber.com"],
    ["housecall_pro", "Housecall Pro", "🏠", "Jobs, crews and invoices", "https://pro.housecallpro.com"],
    ["servicetitan", "ServiceTitan", "🔧", "Commercial dispatch, price books and jobs", "https://go.servicetitan.com"],
    ["salesforce", "Salesforce", "☁️", "Leads and accounts", "https://login.salesforce.com"],
  ]],
  ["google_cloud", [
    ["google_workspace", "Google Workspace", "📧", "Mail, documents and tables", "https://mail.google.com"],
    ["google_calendar", "Google Calendar", "📅", "Free times and appointments", "https://calendar.google.com"],
    ["google_business_profile", "Google Business Profile", "📍", "Reviews and local customers", "https://business.google.com"],
    ["google_maps_routes", "Google Maps Routes", "🗺️", "Ways and driving times of crews", "https://maps.google.com"],
    ["google_ads_lsa", "Google Local Services Ads", "📣", "Local ads and the leads that they bring", "https://ads.google.com/localservices"],
  ]],
  ["accounting_payments", [
    ["quickbooks_online", "QuickBooks Online", "📒", "Invoices, expenses and payouts", "https://qbo.intuit.com"],
    ["plaid_cashapp", "Bank balances", "🏦", "Balances and payments of your accounts", "https://my.plaid.com"],
  ]],
  ["telecom_social_weather", [
    ["telnyx_voip", "Telnyx Phone Desk", "☎️", "A receptionist for calls and text messages", "https://portal.telnyx.com"],
    ["twilio_voice_sms", "Twilio Voice & SMS", "💬", "Text messages and calls", "https://console.twilio.com"],
    ["meta_pages", "Meta Business Suite", "📘", "Ads and leads of your pages", "https://business.facebook.com"],
    ["meta_facebook_instagram", "Facebook & Instagram", "📸", "Pages, messages and forms", "https://www.facebook.com"],
    ["discord_bot_bridge", "Discord", "🎮", "Channels and alerts", "https://discord.com/app"],
    ["slack_workspace", "Slack", "💼", "Channels of your team", "https://app.slack.com"],
    ["noaa_weather_storm", "Storm alerts", "⛈️", "Warnings of hail, wind and storms", "https://www.weather.gov"],
  ]],
];

/** How the agent works with what has no other way in. */
export const websiteTools: readonly string[] = ["navigate", "vault_auto_login"];

/**
 * By connector id. Jobber's key field is therefore called "Access token" and not "Jobber key or
 * token", and its docs link leads to the developer pages, while the sign-in address stays the
 * portal. For an id without an entry the spread of undefined adds nothing, and keyUse stays unset.
 */
const ownKeys: Readonly<Record<string, Pick<AppConnector, "keyUse" | "secretLabel" | "placeholder" | "docsUrl">>> = {
  jobber: {
    keyUse: "With a key of your own, it can also save a copy of all that you have there. An access token holds for an hour; client ID, client secret and refresh token, with colons between, hold on.",
    secretLabel: "Access token", placeholder: "Paste your token", docsUrl: "https://developer.getjobber.com/docs/",
  },
};

/** The apps that small companies use most. The agent works on their websites, signed in from the vault. */
export const curatedConnectors: readonly AppConnector[] = categories.flatMap(([category, entries]) => entries.map(([id, name, icon, shortDescription, oauthPortalUrl]): AppConnector => ({
  id, name, icon, category, shortDescription, oauthPortalUrl, tier: "flagship", authType: "api_key", secretLabel: `${name} key or token`, placeholder: "Only if you have one", docsUrl: oauthPortalUrl,
  defaultTools: websiteTools, scopes: usualScopes, ...ownKeys[id],
})));

/**
 * A family shares one category and one icon, so an entry needs only its three texts. There is no
 * portal address here, unlike in the table above. A category may stand in both lists, as
 * "accounting_payments" does, but an id stands in one of them only.
 */
export const universalBridges: readonly UniversalBridgeFamily[] = [
  { category: "accounting_payments", icon: "📊", entries: [["xero", "Xero", "Books, invoices and bills"], ["freshbooks", "FreshBooks", "Invoices and time"], ["gusto", "Gusto", "Payroll and staff"]] },
  { category: "ecommerce_tcg", icon: "🛒", entries: [["shopify", "Shopify", "Orders, products and customers of your shop"], ["etsy", "Etsy", "Orders and listings"], ["ebay", "eBay", "Orders and listings"], ["woocommerce", "WooCommerce", "Orders and products of your own shop"]] },
  { category: "marketing_leadgen", icon: "📬", entries: [["mailchimp", "Mailchimp", "Newsletters and their readers"], ["calendly", "Calendly", "Appointments that customers book"]] },
  { category: "storage_productivity", icon: "🗂️", entries: [["notion", "Notion", "Pages and tables"], ["dropbox", "Dropbox", "Files and folders"], ["trello", "Trello", "Boards and cards"], ["asana", "Asana", "Tasks and projects"], ["airtable", "Airtable", "Tables and records"]] },
];
