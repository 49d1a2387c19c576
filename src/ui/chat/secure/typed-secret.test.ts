import { expect, test } from "vitest";
import { isQuick } from "../../../../tests/is-quick.ts";
import { detectTypedSecret, withoutTypedSecrets } from "./typed-secret.ts";

const letters = "aB3dE5gH7jK9mN1pQ3sT5vW7yZ9bC1";

test.each([
  [`Use sk-proj-${letters} here`, "OPENAI_API_KEY", `sk-proj-${letters}`],
  [`password: hunter22 sk_live_${letters}`, "STRIPE_SECRET_KEY", `sk_live_${letters}`],
  [`rk_live_${letters}`, "STRIPE_SECRET_KEY", `rk_live_${letters}`],
  // Google's keys may end with a hyphen.
  [`(AIza${letters}-)`, "GEMINI_API_KEY", `AIza${letters}-`],
  [`xoxb-${letters} ghp_${letters}`, "API_SECRET_KEY", `xoxb-${letters}`],
  [`ghp_${letters}`, "GITHUB_TOKEN", `ghp_${letters}`],
  [`KEY${letters}`, "API_SECRET_KEY", `KEY${letters}`],
])("a key in %j", (text, envKey, secret) => {
  const strippedText = text.replace(secret, `[🔒 Vault Key: ${envKey}]`);
  expect(detectTypedSecret(text)).toEqual({ mode: "api_key", secret, envKey, strippedText });
});

test.each([
  ["My password is hunter22; email is ann@shop.test, go on", "hunter22", "ann@shop.test", "; , go on"],
  ["My password for the tea shop is hunter22", "hunter22", undefined, ""],
  ["Sign in.\nuser: ann\nPassword = $&$1x", "$&$1x", "ann", "Sign in."],
  ["username: ann pass:hunter22", "hunter22", undefined, "username: ann"],
  ["bypass:hunter22", "hunter22", undefined, "by"],
  ["password: my.pass1234", "my.pass1234", undefined, ""],
  ["My password is correct horse battery", "correct", undefined, "horse battery"],
  ["{ password: string }\npassword: hunter22", "hunter22", undefined, "{ password: string }"],
])("a password in %j", (text, secret, username, strippedText) => {
  expect(detectTypedSecret(text)).toEqual({ mode: "login", secret, ...(username && { username }), strippedText });
});

test.each([
  "", "  ", "password: abc", "my password isn't taken", "task-force-for-the-new-office", "KEYBOARD", "Set sk-…",
  "My password is wrong, what now?", "my password is correct but I can't sign in", "My password is still refused", "my password for the shop is wrong", "Password: where do I change it?",
  "interface User { email: string; password: string; }", "const { password = '' } = body; login({ password: req.body.password })",
  "password: process.env.DB_PASS", 'password = os.environ["DB_PASS"]', "password: z.string().min(8)", "curl -d password=$PASSWORD", "pass={password}",
  "<label>Password:</label>", "password: ********", "password=[FILTERED]", "PWD=/home/ann/shop", "12 of 12 pass: 120ms",
  "KEY_DERIVATION_FUNCTION_DEFAULT_ROUNDS", "class=sk-folding-cube-loading-spinner",
])("nothing in %j", (text) => {
  expect(detectTypedSecret(text)).toBeNull();
  expect(withoutTypedSecrets(text)).toBe(text);
});

test("a kept draft has no part of a password", () => {
  const text = `Use sk-proj-${letters} here.\nMy password is correct horse battery, go on\npassword: string`;
  expect(withoutTypedSecrets(text)).toBe("Use ••• here.\n•••\npassword: string");
});

test.each(["password ", "my ", "pass= ", "sk-", "KEY ", "email is "])("reads much of %j quickly", (piece) => {
  expect(isQuick(() => detectTypedSecret(piece.repeat(200_000 / piece.length)))).toBe(true);
});
