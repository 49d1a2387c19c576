/*
 * Pins down which numbers and words findSpokenCodes takes for codes that let somebody in. The
 * first tables give texts with one code or several, the next two give texts that must yield an
 * empty list, and the last one checks the time for long input. The tables pull against each other:
 * a looser pattern that helps the first can break the later ones, so they need to be run together.
 */
import { expect, it } from "vitest";
import { isQuick } from "../../../tests/is-quick.ts";
import { findSpokenCodes } from "./spoken-code.ts";

// Each row has a code and the texts that must yield it and nothing else, so the 10 of "expires in
// 10 minutes" must not come along. The code is expected as the text spells it, "4 8 2 9" with its
// spaces but without asterisks or backticks around it, because hideSpokenSecrets looks for that
// very string to replace it. Two texts also speak of a discount, which must not silence the door
// or garage code beside it.
it.each<[string, string[]]>([
  ["482 913", [
    "Your code is 482 913.", "Your verification code for GitHub is **482 913**.", "Dein Code ist 482 913", "Votre code est 482 913", "Here is the code from your mail.\n\n482 913", "I have the code. It is 482 913.",
  ]],
  ["482913", [
    "the one-time code: 482913", "Your code 482913 expires in 10 minutes", "482913 is your Google verification code. Don't share it.", "Use 482913 to sign in", "Sign in with code 482913", "Your OTP is `482913`",
    "Der Einmalcode lautet 482913", "The code that they sent is 482913", "Your password is 482913.", "Tu código es 482913",
  ]],
  ["4711", ["Here is the door code.\n\n**4711**\n\nKeep it.", "The door code is 4711 (keep it)", "Your PIN: 4711", "4711 is your pin", "The code for the door is 4711", "pin 4711"]],
  ["123", ["The card's security code is 123", "The CVC is 123"]],
  ["4 8 2 9", ["The code is 4 8 2 9."]],
  ["four eight two nine", ["Your code is four eight two nine."]],
  ["X7K2QF", ["Your code is X7K2QF", "The login code: X7K2QF"]],
  ["482913", ["**Verification code:** 482913", "Der Bestätigungscode lautet 482913", "Your bank's code is 482913", "The shop texted you the code 482913 for your order", "Enter 482913 to verify your order"]],
  ["4711", [
    "The code for the door of the shop is 4711", "The keybox opens with code 4711", "The door code of your booking is 4711", "I ordered the discount tickets. The garage code is 4711", "Der Türcode ist 4711", "Le code d'accès est 4711", "The safe's combination is 4711",
    "The discount code is 2024, the code for the gate is 4711",
  ]],
])("finds %j", (code, texts) => {
  // The text stands beside its result, so that a failure shows which sentence of the row went
  // wrong.
  expect(texts.map((text) => [text, findSpokenCodes(text)])).toEqual(texts.map((text) => [text, [code]]));
});

// Codes come back in the order of the text, and the "2024 points" after the list stay out.
it("finds each code of a list", () => {
  expect(findSpokenCodes("The codes are 4711 for the door and 4712 for the gate.")).toEqual(["4711", "4712"]);
  expect(findSpokenCodes("Your backup codes:\n\n- 4821-9930\n- `1120-5561`\n- 3005-1182\n\nYou have 2024 points.")).toEqual(["4821-9930", "1120-5561", "3005-1182"]);
});

// Numbers near the word "code" that open nothing: counts, ports, years, exit and error codes, a
// phone number.
it.each([
  "Invoice 4711 is over 320 euros", "I changed the code in main.ts", "The code has 4711 lines", "The code is 4711 lines long", "The error code is 10061", "It exited with code 3221", "Exit code: 137", "The status code is 5001", "The zip code is 10115",
  "The code now listens on port: 8080", "VS Code 2026 is out", "The code is done. Order 482913 has left", "The code took 1200 ms in 2025", "The code is from 2024-12-24", "The code works: 3 of 4 tests pass", "Der Fehlercode ist 10061", "The barcode is 482913",
  "The password has 12 characters", "Call +49 211 482913 for the code",
])("finds nothing in %j", (text) => {
  expect(findSpokenCodes(text)).toEqual([]);
});

// These name an order, a discount or a parcel, so they may be shown and read out. Some say so in
// another sentence than the number, as in "You get 20% off. The code is 4711".
it.each([
  "The discount code is 4711", "**Discount Code:** 4711", "Your order code is 482913", "Your order's code is 482913", "The code for your booking is 482913", "48291377 is your tracking code", "Here is the tracking code from the mail.\n\n48291377",
  "Your voucher codes are 4711, 4712 and 4713", "You get 20% off. The code is 4711", "Use code 4711 at checkout", "The shop sent you a discount. Use the code 482913", "Your booking is confirmed under code 482913", "The promo code is X7K2QF",
  "Der Rabattcode ist 4711", "Ihr Buchungs-Code: 482913", "Der Code für den Rabatt ist 4711", "Le code promo est 4711", "Le code de réservation est 482913", "El código de descuento es 4711", "The product code is 4711", "The colour code of the wall is 4711", "The code is ES2022",
])("lets everybody hear %j", (text) => {
  expect(findSpokenCodes(text)).toEqual([]);
});

// Beginnings of codes and of sentences about them, repeated without ever coming to an end.
it.each(["code ", "the code for ", "order, ", "10% code sent ", "four ", "1 ", "1234 ", "code is 1234 ", "1234 is ", "12-"])("reads much of %j quickly", (piece) => {
  // Each text has about 200,000 characters, such as 40,000 times "code "; repeat drops the
  // fraction.
  expect(isQuick(() => findSpokenCodes(piece.repeat(200_000 / piece.length)))).toBe(true);
});
