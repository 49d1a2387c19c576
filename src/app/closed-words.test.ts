// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { extractExpectedAccountEmails } from "#agent/browser/accounts/expected-accounts.ts";
import { isStopCommand } from "#common/prompts/stop-command.ts";
import { extractCancelledDomains } from "#conversation/ledger/domain-scope.ts";
import { deriveScopeLockFromPrompt } from "#conversation/limits/derive-scope-lock.ts";
import { beginsWithStop, saysHold } from "#conversation/reading/closed-words.ts";
import type { Reading } from "#conversation/reading/reading.ts";
import { parseModeCommand } from "#turn/prepare/mode-command.ts";
import { meaning, misread } from "../../tests/world/readings/misread.ts";
import { ownersAccounts, ownersSentences } from "../../tests/world/readings/owners-sentences.ts";

/** What the studio makes of a message where no model reads it. */
function readByWords(text: string): Reading {
  // The address is a fixed one, as if the owner wrote while a client's page was open.
  const border = deriveScopeLockFromPrompt(text, "https://shop.test/clients/4");
  // Only the first account found counts, and an empty string stands for none.
  const [account = ""] = extractExpectedAccountEmails({ userPrompt: text, isAccount: (email) => ownersAccounts.includes(email) });
  // A border with path prefixes means the page, and one without them the whole site. No border at
  // all is passed on as it is.
  return {
    interrupts: isStopCommand(text) || saysHold(text) || beginsWithStop(text),
    changesNothing: parseModeCommand(text).explicitMode === "plan",
    staysOn: border && (border.allowedPathPrefixes.length > 0 ? "page" : "site"),
    leavesOut: extractCancelledDomains(text),
    account,
    everyTime: {},
  };
}

it("may miss what a message says, but says nothing false without a model", () => {
  const isFalse = Object.values(ownersSentences).flat().flatMap((sentence) => {
    const reading = readByWords(sentence[0]);
    // A misread field with an empty meaning was merely missed, and that is allowed. One with a
    // meaning claims something wrong: a sentence read with another account than its own is listed
    // with the field and that account.
    return misread(sentence, reading).filter((field) => meaning(reading, field) !== "").map((field) => `${sentence[0]} → ${field}: ${meaning(reading, field)}`);
  });
  // Comparing with an empty list makes a failure print each false reading.
  expect(isFalse).toEqual([]);
});
