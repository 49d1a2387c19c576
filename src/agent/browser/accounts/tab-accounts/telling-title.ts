import { parseWebAddress } from "#common/net/address.ts";
import { extractRegistrableDomain } from "#common/net/registrable-domain.ts";
import { isCommonName } from "#common/projects/common-names.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { nameToken } from "#common/text/name-token.ts";

const searchParameter = /^(?:q|k|p|s|wd|text|term|query|keywords?|search(?:_?(?:query|term|text))?)$/i;
/** As maps write it: "/maps/place/Acme+Plumbing/" */
const lookedUpPlace = /\/maps\/(?:search|place)\/([^/]+)/;

/**
 * What a page's title can tell of the account there. That of a search repeats what was looked for, and that of a letter
 * begins with its subject, whatever companies these are about.
 */
export function tellingTitle(title: string, url: string, signedInEmail: string): string {
  const account = signedInEmail ? title.toLowerCase().indexOf(signedInEmail) : -1;
  return searchedTexts(url).reduce((rest, text) => rest.replaceAll(new RegExp(escapePattern(text), "gi"), " "), title.slice(Math.max(0, account)));
}

function searchedTexts(url: string): string[] {
  const page = parseWebAddress(url);
  if (!page) return [];
  const place = lookedUpPlace.exec(page.pathname)?.[1] ?? "";
  const looked = [...page.searchParams, ...new URLSearchParams(`q=${place}`)].filter(([name]) => searchParameter.test(name));
  return looked.map(([, text]) => text.trim()).filter(Boolean);
}

/**
 * The companies that a page may be signed in for when it names them. Any page may say "Invoices" or "Personal", and a
 * company's own website names it to every visitor.
 */
export function tellingNames(companyNames: readonly string[], url: string, signedInEmail: string): string[] {
  return companyNames.filter((name) => !isCommonName(name) && !/^(?:personal|private)$/i.test(name.trim()) && (signedInEmail || !isWebsiteOf(name, url)));
}

function isWebsiteOf(companyName: string, url: string): boolean {
  const site = nameToken(extractRegistrableDomain(url).replace(/\..*/, ""));
  const company = nameToken(companyName);
  return Math.min(site.length, company.length) >= 3 && (company.startsWith(site) || site.startsWith(company));
}
