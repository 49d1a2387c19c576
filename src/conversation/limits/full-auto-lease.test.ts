/*
 * Checks how long a full-auto lease lasts and which sites it covers, with the time passed in where
 * expiry matters. The first two tests grant a lease to one holder, then read it or match addresses
 * against it. Leases live in module state and a failed read can remove one, so the steps within a
 * test depend on their order. The last test covers how sites are drawn from plain sentences and
 * the open page.
 */
import { expect, it } from "vitest";
import { grantFullAutoLease, isOriginCoveredByLease, readFullAutoLease, revokeFullAutoLease } from "./full-auto-lease.ts";
import { inferLeaseOriginsFromText } from "./lease-origins.ts";

const holder = { sessionId: " s ", companyEntityId: "Acme" };

it("lasts from one minute to two hours, for one chat and company", () => {
  const lease = grantFullAutoLease({ ...holder, allowedOrigins: [], ttlMs: 5000, nowMs: 1000 });
  expect(lease).toMatchObject({ sessionId: "s", companyEntityId: "acme", ttlMs: 60_000, expiresAt: 61_000 });
  expect(readFullAutoLease({ sessionId: "s", companyEntityId: "other", nowMs: 1000 })).toBeNull();
  expect(readFullAutoLease({ ...holder, nowMs: 61_000 })).toBe(lease);
  expect(readFullAutoLease({ ...holder, nowMs: 61_001 })).toBeNull();
  // The read at 61,001 has already dropped the lease, so even a time inside its span finds
  // nothing.
  expect(readFullAutoLease({ ...holder, nowMs: 1000 })).toBeNull();

  // The clock was wrong by a day, and is put right.
  grantFullAutoLease({ ...holder, allowedOrigins: [], nowMs: 86_400_000 });
  // 1000 is earlier than the grant by far more than the minute of tolerance, so the lease is
  // dropped instead of lasting a day longer.
  expect(readFullAutoLease({ ...holder, nowMs: 1000 })).toBeNull();

  expect(grantFullAutoLease({ ...holder, allowedOrigins: [], ttlMs: 1e12 }).ttlMs).toBe(7_200_000);
  revokeFullAutoLease("s", "ACME ");
  expect(readFullAutoLease(holder)).toBeNull();
});

it("covers whole sites, and nobody else's", () => {
  const allowedOrigins = [
    "https://app.Shop.com/x?y", "www.shop.com:8443/cart", "shop.com", "word", "co.uk", "github.io", "one.github.io", "a.store.co.uk",
    "localhost:3000", "http://127.0.0.1", "c1.com", "c2.com", "c3.com", "c4.com",
  ];
  const lease = grantFullAutoLease({ ...holder, allowedOrigins });
  // Three spellings of shop.com fold into one key and bare suffixes yield none, so c3.com is the
  // eighth key and c4.com falls to the cap.
  expect(lease.allowedOrigins).toEqual(["shop.com", "one.github.io", "store.co.uk", "localhost", "127.0.0.1", "c1.com", "c2.com", "c3.com"]);
  const isCovered = (url: string) => isOriginCoveredByLease(url, lease);
  expect(["shop.com", "https://pay.shop.com/", "http://localhost:5173/", "b.store.co.uk"].filter(isCovered)).toHaveLength(4);
  expect(["", "https://myshop.com", "https://shop.com.evil.com", "other.co.uk", "two.github.io", "file:///shop.com"].filter(isCovered)).toEqual([]);
  expect(isOriginCoveredByLease("https://shop.com", null)).toBe(false);
});

it("finds the sites that a task is about", () => {
  const text = "Copy the Jobber clients (see https://docs.acme.io/a) to crm.acme.com, then mail ana@private.com";
  // Keys follow the kind of mention, not the sentence: full addresses, named services, bare
  // domains, then the open page.
  expect(inferLeaseOriginsFromText(text, "https://www.bank.com/x")).toEqual(["acme.io", "getjobber.com", "acme.com", "bank.com"]);
  expect(inferLeaseOriginsFromText("Tidy up", "about:blank")).toEqual([]);
  expect(inferLeaseOriginsFromText("Bestell bei otto.de und www.tea.co.uk")).toEqual(["otto.de", "tea.co.uk"]);
  expect(inferLeaseOriginsFromText("Fix main.py, lib.rs and item.id, see README.md.In there z.B.in line 3. Fertig.In Ordnung")).toEqual([]);
  expect(inferLeaseOriginsFromText("Read https://news.test/why-stripe-failed, then ana.github.io, and answer bo@shopify.com")).toEqual(["news.test", "ana.github.io"]);
  expect(inferLeaseOriginsFromText("Clean up gmail.com")).toEqual(["google.com", "gmail.com"]);
});
