// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { findConnectorForTextOrUrl } from "./matching.ts";

// A named app wins over the open page: "Xero" beats the Jobber address. A bare name counts only
// where no web page is open, so "Housecall jobs" finds nothing at tea.test, while an id such as
// "xero" counts everywhere.
it.each([
  ["make a square table", "", undefined],
  ["Housecall jobs", "", "housecall_pro"],
  ["my quick books invoices", "", "quickbooks_online"],
  ["Housecall jobs", "https://tea.test", undefined],
  ["write to ana@stripe.com", "", undefined],
  ["next page", "https://app.getjobber.com/clients", "jobber"],
  ["next page", "https://ads.google.com/home", "google_ads_lsa"],
  ["next page", "https://docs.google.com/document", undefined],
  ["next page", "https://business.facebook.com/latest", "meta_pages"],
  ["next page", "https://www.facebook.com", "meta_facebook_instagram"],
  ["Write an invoice in Xero", "https://app.getjobber.com/clients", "xero"],
  ["show my lead ads", "https://www.facebook.com", "meta_pages"],
])('"%s" at "%s" is about %s', (prompt, address, id) => expect(findConnectorForTextOrUrl(prompt, address)?.id).toBe(id));
