/*
 * Has URL encode hosts as Punycode and checks that shownAddress restores Latin names, in the host
 * alone.
 */
import { expect, it } from "vitest";
import { shownAddress } from "./shown-address.ts";

it.each(["müller.de", "www.bücher-und-käse.example", "straße.de", "déjà-vu.fr:8080", "øl.dk", "shop.test"])("shows %j as it is written", (site) => {
  const { host, href } = new URL(`https://${site}`);
  expect([shownAddress(host), shownAddress(`${href}?to=xn--mller-kva.de`)]).toEqual([site, `https://${site}/?to=xn--mller-kva.de`]);
});

it("shows no foreign letters that look like others", () => {
  const { host } = new URL("https://аррӏе.com");
  // "xn--0" ends in the middle of a number, so it can't be decoded and stays.
  expect([shownAddress(host), shownAddress("xn--0")]).toEqual([host, "xn--0"]);
});
