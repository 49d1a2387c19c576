import { hostOf, parseAddress } from "#common/net/address.ts";

const searchHosts = new Set(["google.com", "www.google.com", "duckduckgo.com", "www.bing.com"]);
const portals = [
  "stripe.com", "cloudflare.com", "github.com", "google.com", "googleapis.com", "godaddy.com", "namecheap.com", "vercel.com",
  "supabase.com", "netlify.com", "firebase.com", "aws.amazon.com", "azure.com", "digitalocean.com", "paypal.com", "shopify.com",
  "linear.app", "notion.so", "slack.com", "discord.com", "x.com", "twitter.com", "linkedin.com", "facebook.com", "meta.com",
  "apple.com", "localhost", "127.0.0.1",
];

/** Whether an address belongs to a service that people work with, by what its host contains. */
export function isWorkPortalUrl(address: string): boolean {
  const parsed = parseAddress(address);
  const host = parsed ? hostOf(parsed) : "";
  return !searchHosts.has(host) && portals.some((portal) => host.includes(portal));
}
