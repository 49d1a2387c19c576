/*
 * Tables of real phrasings pin down three approval decisions: whether a step's text is locked,
 * whether the owner's words already approve a button, and what a chat message answers to an
 * approval card. Each row holds input and expected result, and no state passes between rows, so a
 * new phrasing can be added anywhere.
 */
import { expect, it } from "vitest";
import { readApprovalAnswer } from "./approval-answer.ts";
import { checkMandatoryApprovalLock } from "./mandatory-approval-lock.ts";
import { checkMutationVoiceApproval } from "./mutation-approval.ts";

// `undefined` means not locked. The rows with a soft hyphen, a zero-width space or a full-width
// letter demand that such spellings still lock.
it.each([
  ["", undefined],
  ["Click #12 PLACE\u00a0ORDER now", "place order"],
  ["Submit payroll", "submit payroll"],
  ["Ｐlа\u00adce your\u200border", "place order"],
  ["Place your bets", "place bet"],
  ["Confirm & pay $20", "confirm and pay"],
  ["Authorise wire transfer", "authorize transfer"],
  ["Place an order", undefined],
  ["Jetzt zahlungspflichtig bestellen", "zahlungspflichtig bestellen"],
  ["Marketplace orders", undefined],
  ["Confirm seller", undefined],
  ["Incomplete purchases", undefined],
])('the last step "%s" is locked by %s', (stepText, matchedTrigger) => {
  const decision = checkMandatoryApprovalLock(stepText);
  expect(decision.blocked ? decision.matchedTrigger : undefined).toBe(matchedTrigger);
});

// The last column is the phrase that still waits, `undefined` when nothing does. General assent
// isn't enough: "sure, do it" leaves "Delete client" waiting, while "yes delete it" names the act.
it.each([
  ["Edit invoice", "", undefined],
  ["De\u200bletе client", "", "Delete client"],
  ["Pay now", "wait until Ana has approved it", "Pay now"],
  ["Delete client", "yes delete it", undefined],
  ["Delete client", "Click \"Delete client\"", undefined],
  ["Delete client", "Ana said \"delete the client\"", "Delete client"],
  ["Delete client", "sure, do it", "Delete client"],
  ["Delete client", "no, don’t ever delete it", "Delete client"],
  ["Delete", "I do not approve", "Delete"],
  ["Pay now", "I approve. Don't wait for Ana", undefined],
  ["Pay now", "the approval list", "Pay now"],
  ["Send invoice", "send invoice now", undefined],
  ["Void invoice", "send invoice now", "Void invoice"],
  ["Void invoice", "Confirm the appointment with Bob", "Void invoice"],
  ["Refund payment", "Yes, I confirm the refund", undefined],
])('"%s" after "%s" waits: %s', (button, words, phrase) => {
  const approval = checkMutationVoiceApproval(button, words);
  expect(approval.requiresVoiceApproval ? approval.matchedMutationPattern : undefined).toBe(phrase);
});

it.each<[answer: boolean | null, ...texts: string[]]>([
  [true, "yes", "OK!", "confirm", "Yes, delete it", "go ahead and delete", "Sure, go ahead.", "delete the client", "yes please", "Ja", "oui, merci", "passt so", "Alles klar, mach das", "C'est bon", "はい", "y", "👍", "Yes, I'm sure", "Yes, continue", "Yes, delete him", "That's right"],
  [false, "no", "No, don’t", "no thanks", "don't delete it", "I do not approve", "Nein", "lieber nicht", "Pas encore", "Skip it", "Leave it alone"],
  [
    null, "passt nicht, der Name ist falsch", "yes but not that one", "Confirm the appointment with Bob", "ok, what is this", "yes?", "no, delete the other one", "yes, delete Ann",
    "Don't worry, go ahead", "yes, cancel it", "client", "Never mind the client, open the invoices", "", "no, go ahead", "yes, open Bob's page", "I'm not sure", "go back", "continue", "no, go on", "continue with the invoices",
  ],
])("to a card, %s is the answer of %s and others", (answer, ...texts) => {
  // Only the first line counts, and the title after `" on ` is cut, so "appointment" is a foreign
  // word here and "Confirm the appointment with Bob" stays null.
  const read = (text: string) => readApprovalAnswer(text, 'Click element "Delete client" on Appointment with Bob\n\nYou have not asked for this step yourself.');
  // Collecting the misread texts makes a failure name them.
  expect(texts.filter((text) => read(text) !== answer)).toEqual([]);
});

it("takes a yes in the words of the sentence that he reads first, but no bare order", () => {
  // "Yes, cancel the table" fits only the headline, giving "YCW" and so true. A bare "Cancel"
  // gives "C" there, which stays null.
  const read = (text: string) => readApprovalAnswer(text, 'Click element "OK" on Tables', "Cancel the table for Bob");
  expect(["Yes, cancel the table", "Cancel", "Confirm the table for Bob", "No"].map(read)).toEqual([true, null, null, false]);
});
