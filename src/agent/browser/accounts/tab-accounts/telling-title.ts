import { parseWebAddress } from "#common/net/address.ts";
import { extractRegistrableDomain } from "#common/net/registrable-domain.ts";

const searchParameter = /^(?:q|k|p|s|wd|text|term|query|keywords?|search(?:_?(?:query|term|text))?)$/i;
/** As maps write it: "/maps/place/Acme+Plumbing/" */
const lookedUpPlace = /\/maps\/(?:search|place)\/([^/]+)/;

/**
 * What a page's title can tell of the account there. That of a search repeats what was looked for, and that of a letter
 * begins with its subject, whatever companies these are about.
 */
export function tellingTitle(title: string, url: string, signedInEmail: string): string {
  const shown = title.toLowerCase();
  if (searchedTexts(url).some((text) => shown.includes(text.toLowerCase()))) return "";
  return signedInEmail ? title.slice(Math.max(0, shown.indexOf(signedInEmail))) : title;
}

function searchedTexts(url: string): string[] {
  const page = parseWebAddress(url);
  if (!page) return [];
  const place = lookedUpPlace.exec(page.pathname)?.[1] ?? "";
  const looked = [...page.searchParams, ...new URLSearchParams(`q=${place}`)].filter(([name]) => searchParameter.test(name));
  return looked.map(([, text]) => text.trim()).filter(Boolean);
}

/** A company's own website names it to every visitor. */
export function isWebsiteOf(companyName: string, url: string): boolean {
  const site = lettersOf(extractRegistrableDomain(url).replace(/\..*/, ""));
  const company = lettersOf(companyName);
  return Math.min(site.length, company.length) >= 3 && (company.startsWith(site) || site.startsWith(company));
}

const lettersOf = (text: string) => text.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, "");
