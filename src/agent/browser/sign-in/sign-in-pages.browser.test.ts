import { expect, it } from "vitest";
import { page, preparePage } from "../../../../tests/world/plain-browser.ts";
import { readSignInState, type SignInState } from "./read-sign-in-state.ts";
import { findSignInForm, type SignInForm } from "./sign-in-form.ts";
import { judgeSignIn } from "./sign-in-result.ts";
import { signInWords } from "./sign-in-words.ts";

preparePage();

const words = JSON.stringify(signInWords);
const [name, password] = ["<input type=email name=mail>", "<input type=password>"];
const button = (...labels: string[]) => labels.map((label) => `<button>${label}</button>`).join("");

it.each([
  ["one screen", `<form>${name}${password}${button("Forgot password?", "Log in")}</form>`, "Log in"],
  ["one screen", `<form>${name}${password}${button("Passwort vergessen?", "Registrieren", "Einloggen")}</form>`, "Einloggen"],
  ["one screen", `<form>${name}${password}${button("Crear cuenta", "Iniciar sesión")}</form>`, "Iniciar sesión"],
  ["the first of two", `<form>${name}${button("Continue with Google", "Next")}</form>`, "Next"],
  ["the first of two", `<form><label>Benutzername <input name=b></label>${button("Weiter mit Google", "Weiter")}</form>`, "Weiter"],
  ["the first of two", `<form><label>Adresse e-mail <input name=a></label>${button("Continuer")}</form>`, "Continuer"],
  ["news", `<form>${name}${button("Subscribe")}</form>`, ""],
  ["news", `<form>${name}${button("Abonnieren")}</form>`, ""],
  ["a new account", `<form>${name}${password}${password}${button("Konto erstellen")}</form>`, ""],
])("for %s, %s goes on with %j", async (_case, html, submit) => {
  await page.setContent(html);
  const form = (await page.evaluate(`(${findSignInForm.toString()})("ana@x.test", ${words})`)) as SignInForm;
  expect([form.hasUserField, await page.evaluate("globalThis.__vyraLoginSubmitEl?.innerText ?? ''")]).toEqual([submit !== "", submit]);
});

it.each([
  ["<a href=#>Anmelden</a>", "canOpenForm"],
  [button("Use a password instead"), "canUsePassword"],
  [button("Stattdessen Passwort verwenden"), "canUsePassword"],
  [button("Passwort vergessen"), ""],
] as const)("%s leads to the form: %j", async (html, way) => {
  await page.setContent(html);
  const form = (await page.evaluate(`(${findSignInForm.toString()})("ana", ${words})`)) as SignInForm;
  expect(Object.entries(form).flatMap(([sign, isThere]) => (isThere ? [sign] : [])).join()).toBe(way);
});

const filled = `<form>${name}<input type=password id=filled></form>`;
it.each([
  ["<h1>Enter the code</h1><input type=tel>", "owner"],
  ["<h1>Bestätigungscode eingeben</h1><input>", "owner"],
  ["<h1>Saisissez le code reçu</h1><input>", "owner"],
  ["<h1>Introduce el código que te hemos enviado</h1><input>", "owner"],
  ["<h1>Hola, Ana</h1><p>Introduce tu código postal</p><input>", "signed-in"],
  ["<h1>Your account has been temporarily locked</h1>", "refused"],
  [`Wrong password.${filled}`, "refused"],
  [`<p>E-Mail oder Passwort ist falsch.</p>${filled}`, "refused"],
  ["<h1>Willkommen, Ana</h1><p>Ihre Bestellungen</p>", "signed-in"],
])("after a sign-in, %s means %s", async (html, kind) => {
  await page.setContent(html);
  await page.evaluate("globalThis.__vyraLoginUserEl = undefined, globalThis.__vyraLoginPassEl = document.querySelector('#filled') ?? undefined");
  expect(judgeSignIn((await page.evaluate(`(${readSignInState.toString()})(${words})`)) as SignInState, "").kind).toBe(kind);
});
