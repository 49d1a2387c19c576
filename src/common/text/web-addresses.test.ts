/*
 * Checks the two searches for sites in a text: whole addresses with http or https, and bare
 * domains without them.
 */
import { expect, it } from "vitest";
import { bareDomainsIn, webAddressesIn } from "./web-addresses.ts";

it.each([
  ["Open https://shop.test/a, then http://news.test.", ["https://shop.test/a", "http://news.test"]],
  ["(see https://shop.test/a?b=1,2&c=x!) or “https://tea.test”;", ["https://shop.test/a?b=1,2&c=x", "https://tea.test"]],
  ["**https://shop.test/**: what's new?", ["https://shop.test/"]],
])("%s", (text, addresses) => expect(webAddressesIn(text)).toEqual(addresses));

// The Chinese signs before "tea.com" don't count as letters of a name, so the site can begin
// behind them. "Fertig.Info" is found at first but dropped again, as "info" counts only in lower
// case.
it.each([
  ["Go to irs.gov, then tea.store and www.tea.co.uk/cart", ["irs.gov", "tea.store", "www.tea.co.uk"]],
  ["Öffne müller-tee.de und www.österreich.at. 打开tea.com看看", ["müller-tee.de", "www.österreich.at", "tea.com"]],
  ["Fertig.Info an Ana. See notes.txt, ana@irs.gov and ana@müller.de", []],
])("%s", (text, sites) => expect(bareDomainsIn(text)).toEqual(sites));
