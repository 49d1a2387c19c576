/*
 * Checks when a numbered element still counts as the one that was read. The table lays small
 * changes over a saved fingerprint and a live probe that match, and names a part of the expected
 * reason. The second test leaves the snapshot out and judges only by the stated label and link.
 */
import { expect, it } from "vitest";
import { revalidateElementFingerprint, type ElementFingerprint, type LiveElementProbe } from "./element-fingerprint.ts";

const page = "https://shop.test/cart";
const saved: ElementFingerprint = { tagName: "A", label: "Pay", href: "/pay", snapshotUrl: page };
/**
 * Differs from the saved one in tag case, absolute link and a counter, none of which may break the
 * match.
 */
const live: LiveElementProbe = { isConnected: true, tagName: "a", label: "Pay (2)", href: "https://shop.test/pay", liveUrl: page };

it.each<[string, Partial<ElementFingerprint>, Partial<LiveElementProbe>]>([
  ["", {}, {}],
  ["", { href: "" }, {}],
  ["label shifted", { label: "Delete tea (2)" }, { label: "Delete tea (3)" }],
  ["", { label: "Resend in 29s" }, { label: "Resend in 27s" }],
  ["label shifted", { label: "Page 2" }, { label: "Page 3" }],
  ["asynchronously navigated", {}, { liveUrl: `${page}#order=6` }],
  ["no longer connected", {}, { isConnected: false }],
  ["asynchronously navigated", {}, { liveUrl: "https://shop.test/", label: "Home" }],
  ["tagName shifted (expected <a>", {}, { tagName: "button", label: "Cancel" }],
  ["link path shifted", {}, { href: "/cancel" }],
  ['label shifted (expected "Pay", found "Cancel")', {}, { label: "Cancel" }],
])("%s", (reason, before, now) => {
  const check = revalidateElementFingerprint({
    targetId: "12", snapshotFingerprint: { ...saved, ...before }, liveElement: { ...live, ...now },
  });
  // An empty reason in the table stands for a match.
  if (reason) expect(check).toMatchObject({ matched: false, reason: expect.stringContaining(reason) });
  else expect(check).toEqual({ matched: true });
});

it("holds the model to what it says it means", () => {
  // The expectation is spread last, so it can also replace the live element.
  const check = (expectation: object) => revalidateElementFingerprint({ targetId: "1", liveElement: live, ...expectation });
  expect(check({ explicitExpectedHref: "/pay", explicitExpectedLabel: "pay" })).toEqual({ matched: true });
  // "Don't save…" has to match this, too: its dots are dropped and the rest is found within the
  // label.
  const typeset = { ...live, label: "Don’t save — leave the “draft” alone" };
  for (const explicitExpectedLabel of ["Don't save - leave", 'leave the "draft"', "Don't save…"]) {
    expect(check({ explicitExpectedLabel, liveElement: typeset })).toEqual({ matched: true });
  }
  expect(check({ explicitExpectedHref: "/cancel" })).toMatchObject({ matched: false });
  expect(check({ explicitExpectedLabel: "Cancel" })).toMatchObject({ matched: false });
  // Without a live element there is nothing to confirm, so the check fails.
  expect(revalidateElementFingerprint({ targetId: "1" })).toMatchObject({ matched: false });
});
