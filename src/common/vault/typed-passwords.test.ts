import { expect, it } from "vitest";
import { noteTypedPassword, withoutTypedPasswords } from "./typed-passwords.ts";

it("takes out what went into a password field, and leaves the same word alone where it means something else", () => {
  const text = 'Sign in: admin / sunflower, or ben / red-door. Buy sunflower seeds at shop.test/sunflower. Type "sunflower" into "pass"';
  expect(withoutTypedPasswords(text)).toBe(text);
  ["sunflower", "red-door", "ben"].forEach(noteTypedPassword);
  expect(withoutTypedPasswords(text)).toBe('Sign in: admin / •••, or ben / •••. Buy sunflower seeds at shop.test/sunflower. Type "•••" into "pass"');
});
