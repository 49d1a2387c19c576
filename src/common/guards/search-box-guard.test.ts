/*
 * Checks when an address typed into a search engine's box is to be opened instead, and which
 * address is taken from the text.
 */
import { expect, it } from "vitest";
import { checkRawUrlInSearchBox } from "./search-box-guard.ts";

// On /maps the label decides: "#21" isn't the first element, as a digit precedes its 1.
it.each([
  ["https://www.google.com/", "https://shop.test/a b", "#7", "https://shop.test/a"],
  ["https://www.google.co.uk/maps", "https://shop.test/", "Search Google Maps", "https://shop.test/"],
  ["https://www.google.com/maps", "https://shop.test/", "#21 Add a website", undefined],
  ["https://www.google.com/", "shop.test reviews", "Search", undefined],
  ["https://docs.google.com/", "https://shop.test/", "Search", undefined],
])("on %s, typing %j into %s opens %s instead", (currentUrl, textToType, targetLabel, url) => {
  const decision = checkRawUrlInSearchBox({ currentUrl, textToType, targetLabel });
  expect(decision.blocked ? decision.urlToNavigate : undefined).toBe(url);
});
