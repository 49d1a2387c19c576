import { hostOf } from "./address.ts";

/** Pages that only send on to the address in their query: host → how their path begins. */
const redirectPages = new Map([
  ["l.facebook.com", /^\/l\.php/],
  ["lm.facebook.com", /^\/l\.php/],
  ["l.messenger.com", /^\/l\.php/],
  ["l.instagram.com", /^\/l\.php/],
  ["google.com", /^\/url$/],
  ["www.google.com", /^\/url$/],
  ["youtube.com", /^\/redirect$/],
  ["www.youtube.com", /^\/redirect$/],
]);

/** Where a link leads in the end, followed through at most two pages that only redirect. */
export function unwrapRedirectUrl(url: string): string {
  let target = url.trim();
  for (let pass = 0; pass < 2; pass++) target = redirectTarget(target) ?? target;
  return target;
}

function redirectTarget(url: string): string | null {
  if (!isWebUrl(url) || !URL.canParse(url)) return null;
  const page = new URL(url);
  if (!redirectPages.get(hostOf(page))?.test(page.pathname)) return null;
  const query = page.searchParams;
  const target = (query.get("u") || query.get("q") || query.get("url") || "").trim();
  return isWebUrl(target) ? target : null;
}

function isWebUrl(text: string): boolean {
  return /^https?:\/\//i.test(text);
}
