/*
 * Pins down what hideSpokenSecrets takes out of a text and what it must leave alone, then that
 * long input doesn't slow it down.
 */
import { expect, it } from "vitest";
import { isQuick } from "../../../tests/is-quick.ts";
import { hideSpokenSecrets } from "./hide-spoken-secrets.ts";

// Rows that come back unchanged matter as much as the others. "iPhone15" mixes letters and digits,
// which isMadeUp would hide, but its sentence speaks of no secret, so that last step is never
// reached. In the WLAN row, "TulipNet" stays because it has no digit, while "Tulip!2024x" has a
// digit and a sign between letters.
it.each([
  ["Sign in to the bakery with crust-4711", "Sign in to the bakery with •••"],
  ["Log into shop.test as ana@shop.test, P@ss!word", "Log into shop.test as ana@shop.test, •••"],
  ["Sign me in: ana, password hello-ana, and read the tickets", "Sign me in: ana, password •••, and read the tickets"],
  ["My password for GitHub is correct horse", "My password for GitHub is •••"],
  ["Use token: abc", "Use token: •••"],
  ["Open the safe, pin 4711", "Open the safe, pin •••"],
  ["Log in to the bank and get the 2024 statements", "Log in to the bank and get the 2024 statements"],
  ["Put sk-proj-abcdefghijklmnopqrstuvwx in the .env", "Put ••• in the .env"],
  ["Compare the iPhone15 with the 2024 model", "Compare the iPhone15 with the 2024 model"],
  ["Fix the login page of app.test/v2", "Fix the login page of app.test/v2"],
  ["My password is Tulip!2024x. Don't use Jobber", "My password is •••. Don't use Jobber"],
  ["Use token: abc. Don't use Jobber", "Use token: •••. Don't use Jobber"],
  ["密码是Tulip2024。别用Jobber", "密码是•••。别用Jobber"],
  ["WLAN: TulipNet / Tulip!2024x", "WLAN: TulipNet / •••"],
  ["Backup: mysql -uroot -phunter", "Backup: mysql -uroot -p•••"],
  ["Offen: shop.test/orders?id=7a, Q&A2024 und R&D", "Offen: shop.test/orders?id=7a, Q&A2024 und R&D"],
  ["Open https://a.test/b?c=2: orders for ana+tea2@shop.test", "Open https://a.test/b?c=2: orders for ana+tea2@shop.test"],
])("%s", (said, shown) => expect(hideSpokenSecrets(said)).toBe(shown));

// Checks that the password is gone, not how the rest reads: "t.lip" covers "Tulip" and "Tulipan".
it.each([
  "hasło: Tulipan!2024x", "Hasło to Tulipan!2024x", "şifre: Lale2024!", "şifrem Lale2024!", "lösenord: Tulpan", "heslo: Tulipan", "adgangskode: Tulipan", "密码是Tulip2024", "パスワードはTulip2024です", "비밀번호는 Tulip2024!", "Zugang: ana / Tulip!2024x", "Zugang: ana / Tulip2024",
])("hides the password in %j", (said) => expect(hideSpokenSecrets(said)).not.toMatch(/t.lip|tulpan|lale/i));

// Pieces that patterns can begin to match again and again, where backtracking would show.
it.each(["password ", "token is", "a.", "pin:", "pin ", "1", "@a.b"])("reads much of %j quickly", (piece) => {
  // "login" in front makes the text speak of secrets, so the last replacements run too.
  expect(isQuick(() => hideSpokenSecrets(`login ${piece.repeat(200_000 / piece.length)}`))).toBe(true);
});
