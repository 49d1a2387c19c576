/*
 * Pins down how addresses, hosts, routes and learned texts are reduced to the forms under which
 * knowledge of a site is kept. Nearly all cases are tables: each row is handed to one function,
 * and the title is filled from the row. The two tests written out in full need more than one call,
 * for a hook that is set and changed, and for a text that is put through twice.
 */
import { expect, it, onTestFinished } from "vitest";
import { anonymizeLearnedText } from "./learned-text.ts";
import { detectLocalhostTask } from "./localhost-task.ts";
import { isPrivateNetworkHost } from "./private-network-host.ts";
import { canonicalizeRoutePath, canonicalizeUrlTemplate } from "./route-paths.ts";
import { isSameSiteDomain } from "./same-site.ts";
import { parseSiteUrl, registerCanonicalSiteHook } from "./site-address.ts";

/**
 * Capitals in the first group, small letters in the rest: wherever this is used, ids have to be
 * recognised in either case.
 */
const uuid = "0F8FAD5B-d9cb-469f-a165-70867728950e";

it.each([
  ["https://WWW.Shop.Test/Reports/sales?x=1#y", "shop.test", "/Reports/sales", "/reporting/:reportType"],
  ["https://shop.test//7/page2/123abc/", "shop.test", "/:id/page2/123abc", "/:id/page2/123abc"],
  ["https://shop.test/u/12-ana-smith/edit", "shop.test", "/u/:id/edit", "/u/:id/edit"],
  [`https://shop.test/clients/${uuid}`, "shop.test", "/clients/:id", "/jobber_crud_table_group"],
  ["https://shop.test/u/ann@mail.test/4111111111111111", "shop.test", "/u/:email/:id", "/u/:email/:id"],
  ["shop.test/clients/1", "unknown", "/", "/"],
  ["about:blank", "unknown", "/", "/"],
])("knowledge of %s is kept under %s%s", (address, domain, urlPathPattern, routeFamilyPattern) => {
  expect(parseSiteUrl(address)).toMatchObject({ domain, urlPathPattern, routeFamilyPattern, isLocalhostOrigin: false });
});

it("an app under development stands for its live site", () => {
  const address = "http://localhost:5173/clients/42";
  expect(parseSiteUrl(address, "https://www.Shop.test:443/x")).toEqual({
    domain: "shop.test", rawHostname: "localhost", urlPathPattern: "/clients/:id",
    routeFamilyPattern: "/jobber_crud_table_group", isLocalhostOrigin: true,
  });
  expect(parseSiteUrl(address).domain).toBe("localhost");
  let site = "https://live.test/start";
  // The hook reads the variable at each call, so assigning another site below is enough to change
  // its answer. What registering gives back runs when the test ends, even after a failed
  // expectation, so that later tests don't meet this hook.
  onTestFinished(registerCanonicalSiteHook(() => site));
  // A private address can't be the live site, so the hook is asked instead. A public address, as
  // in the next line, keeps its own domain whatever the hook says.
  expect(parseSiteUrl(address, "http://10.0.0.1").domain).toBe("live.test");
  expect(parseSiteUrl("https://shop.test").domain).toBe("shop.test");
  // A hook that itself names a local address changes nothing.
  site = "http://localhost:3000";
  expect(parseSiteUrl(address).domain).toBe("localhost");
});

it.each([
  ["127.0.0.1", true], ["[::1]", true], ["Printer.local", true], ["10.1.2.3", true], ["172.31.0.1", true], ["10.0.0.1.nip.io", true],
  ["127.0.0.2", false], ["172.32.0.1", false], ["10.shop.test", false], ["local", false], ["", false],
])("%s is a private host: %s", (host, isPrivate) => {
  expect(isPrivateNetworkHost(host)).toBe(isPrivate);
});

// A single digit stays here, "/items/7", while 123 becomes ":id". Of a parameter given twice the
// first counts: "Tab=Billing" beats "tab=x", and the empty "view=" takes "view=list" with it.
// "%26" stays encoded, or the value would fall apart into two. Port 99999 is beyond 65535, so that
// address can't be parsed and loses just its last slash.
it.each([
  ["dashboard/users/123/", "/dashboard/users/:id"],
  [`/items/7/${uuid}#top`, "/items/7/:uuid"],
  ["http://localhost:3000/?Tab=Billing&tab=x&utm_source=y&view=&view=list&mode=a%26b", "/?mode=a%26b&tab=billing"],
  ["http://localhost:99999/a/", "http://localhost:99999/a"],
  [" ", ""],
])("the route %s is %s", (route, canonical) => {
  expect(canonicalizeRoutePath(route)).toBe(canonical);
});

// Unlike in routes, single digits become ":id" and names keep their capitals. Once utm_source and
// the empty "e" are gone, the first four parameters as written remain (Team, tab, a, b), and only
// then are they sorted. So "c" is lost, not "tab".
it.each([
  ["https://shop.test/a/507f1f77bcf86cd799439011/42/?Team=9&tab=Billing&utm_source=x&e=&a=1&b=2&c=3", "/a/:id/:id?Team=:id&a=:id&b=:id&tab=billing"],
  ["shop.test/a", "/"],
])("the template of %s is %s", (address, template) => {
  expect(canonicalizeUrlTemplate(address)).toBe(template);
});

// Sharing a public suffix such as co.uk, or a host where each customer has a subdomain, makes no
// common site. Neither do equal endings of IP addresses, nor two missing domains, though the texts
// are equal.
it.each([
  ["www.app.shop.test", "Shop.test", true],
  ["a.shop.co.uk", "b.shop.co.uk", true],
  ["one.co.uk", "other.co.uk", false],
  ["one.github.io", "other.github.io", false],
  ["one.substack.com", "other.substack.com", false],
  ["www.One.wordpress.com", "one.wordpress.com", true],
  ["192.168.1.5", "10.0.1.5", false],
  ["unknown", "unknown", false],
  ["", "", false],
])("%s and %s are one site: %s", (one, other, isSame) => {
  expect(isSameSiteDomain(one, other)).toBe(isSame);
});

// The key is the origin, "::" and the routes joined by "|", not always in the order of the text. A
// private page in front is enough when the prompt names no address, and its own route serves only
// when the prompt names none.
it.each([
  ["Check http://localhost:3000/admin/users and /settings?tab=billing.", "", "http://localhost:3000::/admin/users|/settings?tab=billing"],
  ["Fix (`/portal/42`), see HTTP://LocalHost:3000!", "https://shop.test", "http://localhost:3000::/|/portal/:id"],
  ["Check localhost:3000/admin.", "https://shop.test", "http://localhost:3000::/admin"],
  ["Is anything on localhost?", "https://shop.test", ""],
  ["Fix the menu", "http://192.168.1.5:8080/items/42", "http://192.168.1.5:8080::/items/:id"],
  ["Fix /admin and /administrators", "http://localhost:3000/x", "http://localhost:3000::/admin"],
  ["Fix /admin", "https://shop.test/admin", ""],
  ["Open http://localhost.shop.test/admin", "", ""],
])("%j on %j is about the routes %j", (userPrompt, currentUrl, routeSetKey) => {
  expect(detectLocalhostTask({ userPrompt, currentUrl })).toMatchObject({ isLocalhostTask: routeSetKey !== "", routeSetKey });
});

it("takes personal data out of learned texts, once and for all, and leaves the rest", () => {
  const learned = `Ann <ann.lee@mail.test> +49 30 1234567, (555) 123-4567, 123-45-6789, sk-abcdefghijklmnopqrstu, ${uuid}`;
  const anonymous = anonymizeLearnedText(learned);
  expect(anonymous).toBe("Ann <:email> :phone, :phone, :id, :secret, :id");
  // Placeholders must not be taken for personal data themselves, or a text would change each time
  // it is learned again.
  expect(anonymizeLearnedText(anonymous)).toBe(anonymous);
  // Dates, times, prices, versions and class names come close to phone numbers and ids, and have
  // to survive.
  const plain = "Order 20 cups on 2026-12-25 at 10:30 for $1,200.50 (#4711) v1.2.3 button.btn-primary";
  expect(anonymizeLearnedText(plain)).toBe(plain);
  // Addresses can hold whole documents: looking through one must not take seconds.
  const long = "x".repeat(200_000);
  expect(anonymizeLearnedText(long)).toBe(long);
});
