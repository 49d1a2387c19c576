import { describe, expect, it } from "vitest";
import { formatBlindVaultHandle } from "./blind-vault-handle.ts";
import { evaluateRegulatedDataPolicy } from "./regulated-data-policy.ts";
import { scrubSensitiveText } from "./scrub-sensitive-text.ts";

// Put together here, so that no scanner takes them for real ones.
const stripeKey = `sk_${"live"}_${"a1B2".repeat(5)}`;
const googleKey = `AI${"za"}${"x_-4".repeat(9)}`;
const webToken = `ey${"J"}${"hbGci".repeat(4)}.${"payload".repeat(3)}.${"sig_-9".repeat(3)}`;
const privateKey = ["BEGIN", "END"].map((edge) => `-----${edge} RSA ${"PRIVATE"} KEY-----`).join(`\n${"MIIEow/+".repeat(20)}\n`);

describe("scrubSensitiveText", () => {
  it.each([
    ["", ""],
    ["risk-adjusted-portfolio-management, order 4111", "risk-adjusted-portfolio-management, order 4111"],
    [`${stripeKey} ${googleKey} ${stripeKey}`, "[REDACTED_SECRET_1] [REDACTED_SECRET_2] [REDACTED_SECRET_1]"],
    [`gsk_${"a1B2".repeat(13)} sk_${"a1b2".repeat(12)} task_${"a1b2".repeat(12)}`, `[REDACTED_SECRET_1] [REDACTED_SECRET_2] task_${"a1b2".repeat(12)}`],
    [`hf_${"a1B2".repeat(9)}, SG.${"a1B2".repeat(5)}.${"x_-4".repeat(10)}x`, "[REDACTED_SECRET_1], [REDACTED_SECRET_2]"],
    [`const key = \`${privateKey}\`; sign(key)`, "const key = `[REDACTED_SECRET_1]`; sign(key)"],
    [`token=base64-${webToken};`, "token=base64-[REDACTED_SECRET_1];"],
    [`Authorization: bearer ${"abc.DEF/".repeat(3)}==`, "Authorization: bearer [REDACTED_BEARER_1]"],
    [`OPENAI_API_KEY="hunter2hunter2"\nPLAID_SECRET=<your secret>`, `OPENAI_API_KEY="[REDACTED_ENV_SECRET_1]"\nPLAID_SECRET=<your secret>`],
    [`STRIPE_SECRET_KEY=${stripeKey}\nDIRECT_URL=your_key_here`, "STRIPE_SECRET_KEY=[REDACTED_SECRET_1]\nDIRECT_URL=your_key_here"],
    ["512-34-6789, Employee SSN: 512 34 6789", "[REDACTED_SSN_1], Employee SSN: [REDACTED_SSN_1]"],
    ["512\u201134\u20116789, 4242\u00a04242\u00a04242\u00a04242", "[REDACTED_SSN_1], [REDACTED_CARD_1]"],
    ["666-34-6789, id a-512-34-6789, 512-34-6789f", "666-34-6789, id a-512-34-6789, 512-34-6789f"],
    ['{"tax_id": "123456789"} 12-3456789 07-3456789', '{"tax_id": "[REDACTED_EIN_1]"} [REDACTED_EIN_1] 07-3456789'],
    ["@@ -1 +1 @@ 12-3456789\n12-3456789", "@@ -1 +1 @@ 12-3456789\n[REDACTED_EIN_1]"],
    ["routingNumber=021000021, ABA 021000022, 021000021", "routingNumber=[REDACTED_ABA_1], ABA 021000022, 021000021"],
    ["Routing No. 021000021, SSN # 512346789", "Routing No. [REDACTED_ABA_1], SSN # [REDACTED_SSN_1]"],
    ["My SSN is 512346789, the routing number is 021000021", "My SSN is [REDACTED_SSN_1], the routing number is [REDACTED_ABA_1]"],
    ["4242 4242 4242 4242 or 4242-4242-4242-4242", "[REDACTED_CARD_1] or [REDACTED_CARD_1]"],
    ["valid until 2027 4242 4242 4242 4242", "valid until 2027 [REDACTED_CARD_1]"],
    ["3782 822463 10005 x4242424242424242 0.4242424242424242", "[REDACTED_CARD_1] x4242424242424242 0.4242424242424242"],
    ['"id": 4242424242424242, "note": 4242424242424242', '"id": 4242424242424242, "note": [REDACTED_CARD_1]'],
    // A clock's milliseconds that pass for a card number.
    ["1700000000004, card 1700000000004", "1700000000004, card [REDACTED_CARD_1]"],
  ])("%s", (text, scrubbed) => expect(scrubSensitiveText(text).scrubbedText).toBe(scrubbed));

  it("counts every occurrence", () => {
    expect(scrubSensitiveText(`${stripeKey} ${stripeKey} 512-34-6789`)).toMatchObject({
      redactionCount: 3,
      redactionSummary: { SECRET: 2, SSN: 1 },
    });
    expect(scrubSensitiveText(undefined)).toEqual({ scrubbedText: "", redactionCount: 0, redactionSummary: {} });
  });
});

it.each([
  [{}, { isRegulatedDataActive: false, blockConsumerWebAiTabs: false, allowScrubbedSurgicalApiReview: true }],
  [{ openTabUrls: ["", "https://qbo.intuit.com/app"] }, { isRegulatedDataActive: true, blockConsumerWebAiTabs: true }],
  [{ currentUrl: "https://shop.test/?next=https://qbo.intuit.com" }, { isRegulatedDataActive: false }],
  [
    { currentUrl: "https://app.gusto.com", contextFilePaths: ["src/payroll.ts", " C:\\app\\schema.prisma "] },
    { isRegulatedDataActive: true, blockConsumerWebAiTabs: false, isPureCodeOrSchemaOnly: true },
  ],
  [
    { contextFilePaths: ["src/payroll.ts"], promptText: "SSN 512-34-6789" },
    { blockConsumerWebAiTabs: true, allowScrubbedSurgicalApiReview: false, isPureCodeOrSchemaOnly: false },
  ],
  [{ contextFilePaths: ["a.ts", "docs/Client_Export 2026.csv"] }, { blockConsumerWebAiTabs: true, isPureCodeOrSchemaOnly: false }],
])("the policy for %j", (facts, policy) => expect(evaluateRegulatedDataPolicy(facts)).toMatchObject(policy));

it("hands the model a credential without its secret", () => {
  const login = formatBlindVaultHandle({ id: " v1 ", siteName: "Shop", password: "hunter2", notes: `old: ${stripeKey}` }, "Pardell");
  expect(login).not.toContain("hunter2");
  expect(login.split("\n")).toHaveLength(8);
  expect(login).toContain("(COMPANY: Pardell)");
  expect(login).toContain("[VAULT_SECRET_HANDLE:v1]");
  expect(login).toContain("REDACTED LOGIN ACCOUNT PASSWORD");
  expect(login).toContain("Notes: old: [REDACTED_SECRET_1]");
  expect(formatBlindVaultHandle({ entryType: "api_key", hasPassword: true })).toContain("BLIND VAULT BROKER");
  expect(formatBlindVaultHandle({ password: " " })).toContain("API Key: (empty)");
});
