import type { OfficialApiProvider } from "./connector-types.ts";

/** Services that answer: `built-in-addons.ts` knows the calls of each. */
export const officialApiProviders: readonly OfficialApiProvider[] = [
  {
    id: "scryfall", name: "Scryfall", category: "ecommerce_tcg", icon: "🃏", zeroConfigPublic: true, description: "Prices and printings of Magic cards.",
    secretLabel: "No key needed", placeholder: "", docsUrl: "https://scryfall.com/docs/api",
  },
  {
    id: "pokemon_tcg", name: "Pokémon TCG", category: "ecommerce_tcg", icon: "⚡", zeroConfigPublic: true, description: "Prices and printings of Pokémon cards.",
    secretLabel: "API key (optional: more calls a day)", placeholder: "Paste your key", docsUrl: "https://docs.pokemontcg.io",
  },
  {
    id: "open_meteo", name: "Open-Meteo", category: "productivity", icon: "🌦️", zeroConfigPublic: true, description: "The weather at any place, now and for the next days.",
    secretLabel: "No key needed", placeholder: "", docsUrl: "https://open-meteo.com/en/docs",
  },
  {
    id: "stripe", name: "Stripe", category: "business_crm", icon: "💳", zeroConfigPublic: false, description: "Customers, invoices, payments and your balance.",
    secretLabel: "Restricted key, read only", placeholder: "rk_live_…", docsUrl: "https://docs.stripe.com/api",
  },
  {
    id: "square", name: "Square", category: "ecommerce_tcg", icon: "🟦", zeroConfigPublic: false, description: "Payments, orders and customers at your till.",
    secretLabel: "Access token", placeholder: "EAAA…", docsUrl: "https://developer.squareup.com/reference/square",
  },
  {
    id: "hubspot", name: "HubSpot", category: "business_crm", icon: "🧲", zeroConfigPublic: false, description: "Contacts, companies and deals.",
    secretLabel: "Private app access token", placeholder: "pat-…", docsUrl: "https://developers.hubspot.com/docs/api/overview",
  },
  {
    id: "gohighlevel", name: "HighLevel", category: "business_crm", icon: "📈", zeroConfigPublic: false, description: "Contacts and opportunities.",
    secretLabel: "Location ID and private integration token, with a colon between", placeholder: "…:pit-…", docsUrl: "https://marketplace.gohighlevel.com/docs/",
  },
  {
    id: "github", name: "GitHub", category: "developer_cloud", icon: "🐙", zeroConfigPublic: false, description: "Issues and pull requests of your repositories.",
    secretLabel: "Personal access token", placeholder: "github_pat_…", docsUrl: "https://docs.github.com/en/rest",
  },
  {
    id: "cloudflare_dns", name: "Cloudflare DNS", category: "developer_cloud", icon: "☁️", zeroConfigPublic: false, description: "The records of your domains, and tunnels to your own servers.",
    secretLabel: "API token", placeholder: "Paste your token", docsUrl: "https://developers.cloudflare.com/api/",
  },
  {
    id: "cloudflare_turnstile", name: "Cloudflare Turnstile", category: "developer_cloud", icon: "🛡️", zeroConfigPublic: false,
    description: "Widgets that tell visitors of your sites from programs.", secretLabel: "API token", placeholder: "Paste your token", docsUrl: "https://developers.cloudflare.com/turnstile/",
  },
  {
    id: "godaddy", name: "GoDaddy", category: "developer_cloud", icon: "🌐", zeroConfigPublic: false, description: "Your domains and their records.",
    secretLabel: "API key and secret, with a colon between", placeholder: "key:secret", docsUrl: "https://developer.godaddy.com",
  },
  {
    id: "twilio", name: "Twilio", category: "business_crm", icon: "📞", zeroConfigPublic: false, description: "Text messages and calls of your numbers.",
    secretLabel: "Account SID and auth token, with a colon between", placeholder: "AC…:…", docsUrl: "https://www.twilio.com/docs/usage/api",
  },
  {
    id: "telnyx", name: "Telnyx", category: "business_crm", icon: "☎️", zeroConfigPublic: false, description: "Text messages from your receptionist's number. Who has answered STOP gets none.",
    secretLabel: "API key", placeholder: "KEY…", docsUrl: "https://developers.telnyx.com/api",
  },
];
