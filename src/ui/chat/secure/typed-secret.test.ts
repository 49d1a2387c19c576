import { expect, test } from "vitest";
import { isQuick } from "../../../../tests/is-quick.ts";
import { detectTypedSecret, withoutSavedSecret, withoutTypedSecrets } from "./typed-secret.ts";

const letters = "aB3dE5gH7jK9mN1pQ3sT5vW7yZ9bC1";

test.each([
  [`Use sk-proj-${letters} here`, "OPENAI_API_KEY", `sk-proj-${letters}`],
  [`sk-ant-api03-${letters}`, "ANTHROPIC_API_KEY", `sk-ant-api03-${letters}`],
  [`sk-or-v1-${letters}`, "OPENROUTER_API_KEY", `sk-or-v1-${letters}`],
  [`npm_${letters}aB3dE5`, "API_SECRET_KEY", `npm_${letters}aB3dE5`],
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
  ["My password is correct horse battery", "correct horse battery", undefined, ""],
  ["My password for shop.test is tin drum 7, read the orders", "tin drum 7", undefined, "My password for shop.test is , read the orders"],
  ["{ password: string }\npassword: hunter22", "hunter22", undefined, "{ password: string }"],
  ["Sign in as ann@shop.test with the password Tulip!2024x and read the orders", "Tulip!2024x", "ann@shop.test", "Sign in   and read the orders"],
  ["My password is top.secret. Go on", "top.secret", undefined, ". Go on"],
  ['The password for the shop is "tin drum 7"', "tin drum 7", undefined, "The"],
  ["Save a login: user ana@shop.test password Tulip!2024x", "Tulip!2024x", "ana@shop.test", "Save a login:"],
  ["Save a login for shop.test: user ana, password hunter22", "hunter22", "ana", "Save a login for shop.test: ,"],
  ["Oak Books: user ana password hello-ana. Lamps: ben@lamps.test password: correct horse", "hello-ana", "ana", "Oak Books:  . Lamps: ben@lamps.test password: correct horse"],
  ["Lamps (lamps.test, ben@lamps.test password: correct horse)", "correct horse", "ben@lamps.test", "Lamps (lamps.test,  )"],
  ["email ana@shop.test and the password hunter22", "hunter22", "ana@shop.test", ""],
  ["Email ben@news.test the report. My password is hunter22", "hunter22", undefined, "Email ben@news.test the report."],
  ["Log in to the bank using password sunflower.", "sunflower", undefined, "Log in to the bank ."],
  ["Log into shop.test as ana@shop.test, P@ss!word", "P@ss!word", "ana@shop.test", "Log into shop.test"],
  ["Sign in to the bakery with crust-4711", "crust-4711", undefined, "Sign in to the bakery"],
  ["log in with ana2024 / Tulip!2024x", "Tulip!2024x", undefined, "log in with ana2024"],
  ["use sunflower as the password", "sunflower", undefined, ""],
  ["credentials: ana / Tulip!2024x", "Tulip!2024x", undefined, "credentials: ana"],
  ["curl -u ana:hunter22 shop.test", "hunter22", undefined, "curl -u ana: shop.test"],
  ["password=hunter22&user=ana", "hunter22", "ana", "&"],
  ["Log in: ana@shop.test:Tulip!2024x", "Tulip!2024x", "ana@shop.test", "Log in: ana@shop.test"],
  ["Open the safe, pin 4711", "4711", undefined, "Open the safe,"],
  ["Mein Passwort ist Tulpe2024", "Tulpe2024", undefined, ""],
  ['{"user":"ann","password":"hunter22"}', "hunter22", undefined, '{"user":"ann","}'],
  ["Connect to postgres://ann:hunter22@db.test/tea", "hunter22", undefined, "Connect to postgres://ann:@db.test/tea"],
  ["the api key is 9f8e7d6c5b4a", "9f8e7d6c5b4a", undefined, "the"],
])("a password in %j", (text, secret, username, strippedText) => {
  expect(detectTypedSecret(text)).toEqual({ mode: "login", secret, ...(username && { username }), strippedText });
});

test.each([
  "", "  ", "password: abc", "my password isn't taken", "task-force-for-the-new-office", "KEYBOARD", "Set sk-…",
  "My password is wrong, what now?", "The password is wrong again", "Sign in to Stripe: RE-2024-0815 is unpaid", "my password is correct but I can't sign in", "My password is still refused", "my password for the shop is wrong", "Password: where do I change it?",
  "interface User { email: string; password: string; }", "const { password = '' } = body; login({ password: req.body.password })",
  "password: process.env.DB_PASS", 'password = os.environ["DB_PASS"]', "password: z.string().min(8)", "curl -d password=$PASSWORD", "pass={password}",
  "<label>Password:</label>", "password: ********", "password=[FILTERED]", "PWD=/home/ann/shop", "12 of 12 pass: 120ms",
  "Log in with the password manager.", "Enter the password again, then sign in", "The password is visible in the log", "the password is too short for user2",
  "Sign in with GitHub and check PR-1234", "Fix the login page: utf-8 in login2.tsx breaks it", "Log in at https://shop.test/orders2024 with OAuth2", "Log in at localhost:3000/login2", "if (password !== confirm)", "const password = useState('')", '<input type="password" name="pw" />', "data = {'password': password}", "Build a login page with HTML5 and ES2022",
  "Reset the password for ann@shop.test", "Add a password field with id input_2", "Do a security code review of login2.tsx and PR-1234", "Hash the password. It is SHA256.", "Change the password. Order-4711-2024 has left", "Unexpected token: punc", "max token 4096", "pin 3 tabs", "Sign in as user2 and open order A-1234",
  "Write a test for the password reset of v2.1", "postgres://$USER:$DB_PASSWORD@localhost", "Put the secret key into the .env", "Change my password, please",
  "Change my password at https://shop.test/account2", "Create an API key on http://localhost:3000/keys2 and test it", "Copy the API key to localhost:3000/keys2", "Meet Ana about the password at 10:30 with Ben",
  "KEY_DERIVATION_FUNCTION_DEFAULT_ROUNDS", "class=sk-folding-cube-loading-spinner",
])("nothing in %j", (text) => {
  expect(detectTypedSecret(text)).toBeNull();
  expect(withoutTypedSecrets(text)).toBe(text);
});

test.each([
  ["Open help.test and sign me in there: ana, password hello-ana", "ana", "", "Open help.test and sign me in there: ana, password •••"],
  ["Sign me in (ana@shop.test, password hello-ana, drum) and read on", "ana@shop.test", ", drum", "Sign me in (ana@shop.test, password •••) and read on"],
  ["My password is hello-ana", undefined, "", ""],
  ["ana, password is oak-and-ash-7", "ana", "", "ana, password is •••"],
  ["Hello, my password is oak-and-ash-7", undefined, "", "Hello, my password is •••"],
  ["shop.test, password is oak-and-ash-7", undefined, "", "shop.test, password is •••"],
  ["user ana, password hello-ana", "ana", "", ""],
  ["user is desk, password Ruder.Boot-19", "desk", "", ""],
  ["Der Benutzer ist desk und das Passwort ist Ruder.Boot-19", "desk", "", "Der Benutzer ist desk und das Passwort ist •••"],
  ["Sign in at shop.test, the user is ana@shop.test and the password is hello-ana. Go on", "ana@shop.test", "", "Sign in at shop.test, the user is ana@shop.test and the password is •••. Go on"],
  ["Sign in with ana@shop.test / hello-ana1, then read on", "ana@shop.test", "", "Sign in with ana@shop.test / •••, then read on"],
  ["Write to ben@post.test: my password is hello-ana", undefined, "", "Write to ben@post.test: my password is •••"],
])("what is left of %j tells still whom to sign in", (text, username, rest, left) => {
  const detection = detectTypedSecret(text);
  expect(detection?.username).toBe(username);
  expect(detection && withoutSavedSecret(text, detection, rest)).toBe(left);
});

test("a kept draft has no part of a password", () => {
  const text = `Use sk-proj-${letters} here.\nMy password is correct horse battery, go on\npassword: string`;
  expect(withoutTypedSecrets(text)).toBe("Use ••• here.\nMy password is •••\npassword: string");
});

test.each(["password ", "my ", "pass= ", "sk-", "KEY ", "email is "])("reads much of %j quickly", (piece) => {
  expect(isQuick(() => detectTypedSecret(piece.repeat(200_000 / piece.length)))).toBe(true);
});
