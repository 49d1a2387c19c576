import { expect, it } from "vitest";
import { isQuick } from "../../../tests/is-quick.ts";
import { findSpokenCodes } from "./spoken-code.ts";

it.each<[string, string[]]>([
  ["482 913", [
    "Your code is 482 913.", "Your verification code for GitHub is **482 913**.", "Dein Code ist 482 913", "Votre code est 482 913", "Here is the code from your mail.\n\n482 913", "I have the code. It is 482 913.",
  ]],
  ["482913", [
    "the one-time code: 482913", "Your code 482913 expires in 10 minutes", "482913 is your Google verification code. Don't share it.", "Use 482913 to sign in", "Sign in with code 482913", "Your OTP is `482913`",
    "Der Einmalcode lautet 482913", "The code that they sent is 482913", "Your password is 482913.", "Tu código es 482913",
  ]],
  ["4711", ["The door code is 4711 (keep it)", "Your PIN: 4711", "4711 is your pin", "The code for the door is 4711", "pin 4711"]],
  ["123", ["The card's security code is 123"]],
])("finds %j", (code, texts) => {
  expect(texts.map((text) => [text, findSpokenCodes(text)])).toEqual(texts.map((text) => [text, [code]]));
});

it("finds each code of a list", () => {
  expect(findSpokenCodes("Your backup codes:\n\n- 4821-9930\n- `1120-5561`\n- 3005-1182\n\nYou have 2024 points.")).toEqual(["4821-9930", "1120-5561", "3005-1182"]);
});

it.each([
  "Invoice 4711 is over 320 euros", "I changed the code in main.ts", "The code has 4711 lines", "The code is 4711 lines long", "The error code is 10061", "It exited with code 3221", "Exit code: 137", "The status code is 5001", "The zip code is 10115",
  "The code now listens on port: 8080", "VS Code 2026 is out", "The code is done. Order 482913 has left", "The code took 1200 ms in 2025", "The code is from 2024-12-24", "The code works: 3 of 4 tests pass", "Der Fehlercode ist 10061", "The barcode is 482913",
  "The password has 12 characters", "Call +49 211 482913 for the code",
])("finds nothing in %j", (text) => {
  expect(findSpokenCodes(text)).toEqual([]);
});

it.each(["code ", "1234 ", "code is 1234 ", "1234 is ", "12-"])("reads much of %j quickly", (piece) => {
  expect(isQuick(() => findSpokenCodes(piece.repeat(200_000 / piece.length)))).toBe(true);
});
