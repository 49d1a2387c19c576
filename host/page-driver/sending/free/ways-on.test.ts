/*
 * Checks how isPlainWayOn tells an everyday redirect from one that may carry out a deed, using
 * pairs of paths on one host. A second test covers a front page that was shown for a while before
 * it led on.
 */
import { expect, test } from "vitest";
import { isPlainWayOn } from "./ways-on.ts";

// "/projects/3/board" passes since "3" is known from the start and no query is added; "view=1"
// brings a value that is neither a language nor an address, so that row is false.
test.each<[from: string, url: string, isPlain: boolean]>([
  ["/orders/88/cancel", "/orders/88/cancel/", true],
  ["/orders/88/cancel", "/de/orders/88/cancel?lang=de-DE", true],
  ["/admin/bills", "/login?next=%2Fadmin%2Fbills&expired=1", true],
  ["/admin", "/authorize?client_id=4&redirect_uri=https%3A%2F%2Fapp.shop.test%2Fback&state=8f3a", true],
  ["/authorize?redirect_uri=https%3A%2F%2Fapp.shop.test%2Fback&state=8f3a", "/back?code=77ab&state=8f3a", true],
  ["/projects/3", "/projects/3/board?view=1", false],
  ["/projects/3", "/projects/3/board", true],
  ["/orders", "/orders?page=1", true],
  ["/x/Zk3", "/photos/summer", true],
  ["/x/Zk3", "/photos/88/", true],
  ["/orders/88/cancel", "/login?next=http%3A%2F%2Fshop.test%2Forders%2F88%2Fcancel", true],
  ["/", "/app/home?tab=2", true],
  ["/x/Zk3", "/orders/88/cancel?sure=1", false],
  ["/x/Zk3", "/verein/austreten?sicher=1", false],
  ["/x/Zk3", "/auftrag/88/versenden", false],
  ["/orders/88", "/orders/88?do=cancel", false],
  ["/x/Zk3", "/orders/rm", false],
  ["/photos", "/login?next=/orders/88/cancel", false],
])("%s leads on to %s as sites do every day: %s", (from, url, isPlain) => {
  // The target goes first in the call, though each row has it second.
  expect(isPlainWayOn(`http://shop.test${url}`, `http://shop.test${from}`)).toBe(isPlain);
});

test("a front page that goes on only after a while may have waited for an objection", () => {
  expect(isPlainWayOn("http://shop.test/offers?accept=1", "http://shop.test/", true)).toBe(false);
  expect(isPlainWayOn("http://shop.test/", "http://shop.test/", true)).toBe(true);
});
