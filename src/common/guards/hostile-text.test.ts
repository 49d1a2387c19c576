/*
 * Times four readers of outside text on long input built from one repeated piece. Each reader is
 * wrapped to take a single string, so one loop can drive them all. Only the time counts here: what
 * a reader returns is thrown away.
 */
import { expect, it } from "vitest";
import { isQuick } from "../../../tests/is-quick.ts";
import { evaluateRegulatedDataPolicy } from "./data-safety/regulated-data-policy.ts";
import { scrubSensitiveText } from "./data-safety/scrub-sensitive-text.ts";
import { checkPlaceholderSecretTyping } from "./secrets/secret-typing.ts";
import { matchVaultKeyToTargetField } from "./secrets/vault-field-match.ts";

const readers = {
  scrubSensitiveText,
  evaluateRegulatedDataPolicy: (text: string) => evaluateRegulatedDataPolicy({ currentUrl: `https://${text}`, contextFilePaths: [text] }),
  matchVaultKeyToTargetField: (text: string) => matchVaultKeyToTargetField({
    vaultEntryType: "", vaultSiteName: "Stripe", vaultUrl: "", vaultNotes: "", targetLabel: text, activeSubTabs: [], visibleSectionContext: text,
  }),
  // The two long arguments differ by one character only, so a comparison of them can't end early
  // on their length alone.
  checkPlaceholderSecretTyping: (text: string) => checkPlaceholderSecretTyping(text, true, text.slice(1)),
};
const pieces = [
  " ", "-", "a", "1", ".", "/", "•", "…", "*", "eyJ", "eyJ-", `eyJ${"a".repeat(20)}.`, "sk-", "bearer ", "DATABASE_URL=<", "ssn ", "tax_", "12-3456789 ",
  "512-34-6789 ", "4242 4242 ", "4242424242424 ", "maps ", "clients.", "tsconfig",
];

it.each(Object.entries(readers))("%s reads 200 kB of hostile text quickly", (_, read) => {
  for (const piece of pieces) {
    // Rounding up keeps the text from falling short: "eyJ" is repeated 66,667 times, which makes
    // 200,001 characters.
    const text = piece.repeat(Math.ceil(200_000 / piece.length));
    expect(isQuick(() => read(text)), JSON.stringify(piece)).toBe(true);
  }
});
