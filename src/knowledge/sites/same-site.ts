import { publicSite } from "#common/net/public-site.ts";

/** Whether two domains are one owner's site. Tenants of a shared host are not. */
export function isSameSiteDomain(one: string, other: string): boolean {
  const [first, second] = [one, other].map((domain) => publicSite(domain.trim().replace(/^www\./i, "")));
  return first !== "" && first !== "unknown" && first === second;
}
