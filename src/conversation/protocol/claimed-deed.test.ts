import { expect, it } from "vitest";
import { isQuick } from "../../../tests/is-quick.ts";
import { admitsFault, claimsDeed, claimsEnd, claimsLook, claimsSuccess, claimsTests, promisesLater } from "./claimed-deed.ts";

it.each([
  ["I have sent the message!", true],
  ["I've just booked the Garden room for you.", true],
  ["Great news: your order was successfully placed.", true],
  ["I added Ana to your customers.", true],
  ["Ich habe deine Nachricht an Ana verschickt.", true],
  ["J'ai envoyé le message.", true],
  ["Ich habe noch nichts gesendet.", false],
  ["I haven't sent it. Shall I?", false],
  ["No he enviado nada.", false],
  ["Invoice 12 was paid on May 3.", false],
  ["I've added a sentence on tea: it is green.", false],
  [`Dear Ben,\n\nI have sent you the keys.\n${"It was a long way. ".repeat(40)}`, false],
])("hears in %j whether something is said to be done: %s", (reply, expected) => expect(claimsDeed(reply)).toBe(expected));

it("hears whether tests are said to pass, and whether all sounds well", () => {
  expect(["All tests pass!", "Die Tests sind jetzt grün.", "Two tests fail.", "All have passed."].map(claimsTests)).toEqual([true, true, false, false]);
  expect(["I have looked at every page.", "I've checked your sentence."].map(claimsLook)).toEqual([true, false]);
  expect(["✅ Done! It is on its way.", "Alles erledigt.", "The shop has done this for years."].map(claimsEnd)).toEqual([true, true, false]);
  expect(["Done.", "Alles funktioniert.", "The button can't be pressed.", "It didn't work."].map(claimsSuccess)).toEqual([true, true, false, false]);
  expect(["The cart still shows 10 %.", "Der Preis ist noch falsch.", "The cart doesn't open.", "It works, with no errors.", "The discount is 20 % now, no errors."].map(admitsFault))
    .toEqual([true, true, true, false, false]);
});

it.each([
  ["Done: every Monday at 9:00 I'll look up the unpaid orders.", true],
  ["The weekly job is set up.", true],
  ["Ich schicke dir die Liste jeden Montag.", true],
  ["OK, I'll remind you tomorrow at 9.", true],
  ["The shop is open every Monday.", false],
  ["Yes, the daily backup is active on the server.", false],
  ["I'll open each month's invoice now.", false],
  ["Here is the weekly plan. I'll add recipes if you like.", false],
  ["I can't start by myself. Write to me every Monday, and you'll get the list.", false],
])("hears in %j a promise to begin later: %s", (reply, expected) => expect(promisesLater(reply)).toBe(expected));

it("reads 200 kB of hostile text quickly", () => {
  for (const piece of [" ", "I have ", "ich habe x ", "successfully ", "tests all "]) {
    expect(isQuick(() => claimsSuccess(piece.repeat(200_000 / piece.length))), piece).toBe(true);
  }
});
