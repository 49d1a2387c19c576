import { expect, it } from "vitest";
import { isQuick } from "../../../tests/is-quick.ts";
import { hideSpokenSecrets } from "./hide-spoken-secrets.ts";

it.each([
  ["Sign in to the bakery with crust-4711", "Sign in to the bakery with •••"],
  ["Log into shop.test as ana@shop.test, P@ss!word", "Log into shop.test as ana@shop.test, •••"],
  ["My password for GitHub is correct horse", "My password for GitHub is •••"],
  ["Use token: abc", "Use token: •••"],
  ["Open the safe, pin 4711", "Open the safe, pin •••"],
  ["Log in to the bank and get the 2024 statements", "Log in to the bank and get the 2024 statements"],
  ["Put sk-proj-abcdefghijklmnopqrstuvwx in the .env", "Put ••• in the .env"],
  ["Compare the iPhone15 with the 2024 model", "Compare the iPhone15 with the 2024 model"],
  ["Fix the login page of app.test/v2", "Fix the login page of app.test/v2"],
])("%s", (said, shown) => expect(hideSpokenSecrets(said)).toBe(shown));

it.each(["password ", "token is", "a.", "pin:", "pin ", "1", "@a.b"])("reads much of %j quickly", (piece) => {
  expect(isQuick(() => hideSpokenSecrets(`login ${piece.repeat(200_000 / piece.length)}`))).toBe(true);
});
