/*
 * Pins the three guards over secrets with tables of cases: whether a vault key fits a field,
 * whether a text may be typed, and whether a key may be saved from a page. Each row is one call
 * with plain values and shares nothing with the others, so rows can be added in any order.
 */
import { describe, expect, it } from "vitest";
import { checkPlaceholderSecretTyping } from "./secret-typing.ts";
import { matchVaultKeyToTargetField } from "./vault-field-match.ts";
import { checkVaultSaveProvenance } from "./vault-save-provenance.ts";

describe("matchVaultKeyToTargetField", () => {
  // A row gives only what differs from a bare API key: "more" is spread last and so replaces the
  // defaults.
  const match = (vaultSiteName: string, targetLabel: string, more = {}) =>
    matchVaultKeyToTargetField({
      vaultEntryType: "api_key", vaultSiteName, vaultUrl: "", vaultNotes: "", targetLabel, activeSubTabs: [], visibleSectionContext: "", ...more,
    });

  // The rows get through by different steps. The first has the same kind of key on both sides,
  // "Bluebird" names nothing that could be compared, and "Build & deploy" is a place that takes
  // keys of all services.
  it.each([
    ["Google Maps browser key", "Public browser maps key", {}],
    ["GEMINI_API_KEY", "Google AI Studio key", {}],
    ["Resend", "Key", {}],
    ["Resend", "Key", { activeSubTabs: ["Email"] }],
    ["Bluebird", "Stripe secret", {}],
    ["Amazon SES", "SMTP password", { vaultUrl: "https://console.aws.amazon.com/ses", activeSubTabs: ["Email"] }],
    ["ElevenLabs", "Key", { activeSubTabs: ["Voice"] }],
    ["Stripe", "Value", { activeSubTabs: ["Environment"], visibleSectionContext: "Build & deploy" }],
    ["Resend", "Password", { activeSubTabs: ["Auth"], visibleSectionContext: "SMTP settings" }],
  ])("%s fits %s %j", (key, field, more) => expect(match(key, field, more)).toEqual({ matched: true }));

  // The piece of the reason shows which step refused, as several could. " Login " is refused
  // although both names say Stripe, and its spaces and capital check that the entry type is
  // normalized first.
  it.each([
    ["Stripe", "Stripe secret", { vaultEntryType: " Login " }, "Never inject a login password"],
    ["Google Maps browser key", "Server Maps & Geocode Key", {}, "to reveal \"Public Browser Keys\""],
    ["Turnstile site key", "Turnstile secret", {}, "Zizedar Ezu Turnstile Site Key"],
    ["Google Maps Platform", "Gemini key", {}, "Select the exact matching key field."],
    ["Stripe", "Resend key", {}, "(stripe) does NOT match target field \"Resend key\" (resend)"],
    ["Stripe", "Key", { activeSubTabs: ["Maps", "GIS"] }, "Active tab is \"Maps GIS\""],
    ["Stripe", "Key", { visibleSectionContext: "Outgoing email" }, "Section mismatch"],
  ])("%s doesn't fit %s %j", (key, field, more, reason) =>
    expect(match(key, field, more)).toMatchObject({ matched: false, reason: expect.stringContaining(reason) }));
});

// The same text changes its result with the field and with the owner's words: "wait…" is stopped
// only in a secret field, and "your-api-key" passes once the owner has written it in whatever
// case. A redacted marker stays blocked even then.
it.each([
  ["", true, "", false],
  ["a real password", true, "", false],
  ["[REDACTED_SECRET_1]", false, "use [REDACTED_SECRET_1]", true],
  ["your-api-key", true, "", true],
  ["your-api-key", true, "type Your-API-Key there", false],
  ["wait…", true, "", true],
  ["wait…", false, "", false],
  ["Aizawa called… Re_: the hedge", false, "", false],
  ["sk_live_...", false, "", true],
  ["ghp_abcdef6789", false, "", true],
  ["ghp_abcdef678", true, "", false],
])("typing %j (secret field: %s, the owner wrote %j) is blocked: %s", (text, isSecretField, userText, blocked) =>
  expect(checkPlaceholderSecretTyping(text, isSecretField, userText).blocked).toBe(blocked));

it.each([
  ["http://localhost:3000", {}, true],
  ["https://app.test/admin/settings?tab=ai", {}, true],
  ["https://app.test/settings_old", {}, false],
  ["http://localhost:3000", { entryType: "login" }, false],
  ["http://localhost:3000", { secretValue: "own-key" }, false],
  ["http://localhost:3000", { secretValue: "own-key", siteName: "AI Studio" }, true],
  ["http://[::1]/", { secretValue: "own-key", recentPortalCaptures: [{ label: "Google  Cloud key" }] }, true],
  // Where the key comes from.
  ["https://github.com/settings/tokens", {}, false],
  ["https://github.com.evil.test/settings/tokens", {}, true],
  ["https://platform.openai.com/settings/organization/api-keys", { siteName: "OpenAI", secretValue: "sk-proj-1", recentPortalCaptures: [{ label: "Keys (stripe.com)" }] }, false],
  ["https://linear.app/acme/settings/api", { siteName: "Linear", secretValue: "lin-1", recentPortalCaptures: [{ label: "Keys (stripe.com)" }] }, false],
  ["https://elevenlabs.io/app/settings/api-keys", { secretValue: "sk_8f3a1b2c9d7e6f5a4b3c2d1e0f9a8b7c6d5e4f3a" }, false],
])("saving a key from %s %j is blocked: %s", (url, more, blocked) => {
  // The default value begins like a GitHub key, so it is foreign on localhost but at home on
  // github.com. Rows with "own-key" take that evidence away, which leaves the decision to the site
  // name and the recent captures.
  const save = { url, siteName: "Code", entryType: "api_key", secretValue: "ghp_a1b2c3", recentPortalCaptures: [], ...more };
  expect(checkVaultSaveProvenance(save).blocked).toBe(blocked);
});
