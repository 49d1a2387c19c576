import { expect, it } from "vitest";
import { page, preparePage } from "../../../../tests/world/plain-browser.ts";
import type { SignInForm } from "../../in-page/sign-in/find-sign-in-form.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { callInPage } from "../page/script-methods.ts";
import { signIn } from "./sign-in-flow.ts";
import { judgeSignIn } from "./sign-in-result.ts";

preparePage();

const agent = { execScriptInPage: (script: string) => page.evaluate(script) } as DockedBrowserAgent;

async function findForm(): Promise<SignInForm> {
  const form = await callInPage(agent, "findSignInForm", ["ana@x.test"]);
  if (!form.ok || !form.value) throw new Error("The page gave no answer.");
  return form.value;
}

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
  await page.evaluate("pressed = '', addEventListener('click', (event) => { pressed = event.target.innerText; event.preventDefault(); })");
  const form = await findForm();
  await callInPage(agent, "clickControl", ["submit"]);
  expect([form.hasUserField, await page.evaluate("pressed")]).toEqual([submit !== "", submit]);
});

it.each([
  ["<a href=#>Anmelden</a>", "canOpenForm"],
  [button("Use a password instead"), "canUsePassword"],
  [button("Stattdessen Passwort verwenden"), "canUsePassword"],
  [button("Passwort vergessen"), ""],
] as const)("%s leads to the form: %j", async (html, way) => {
  await page.setContent(html);
  const form = await findForm();
  expect(Object.entries(form).flatMap(([sign, isThere]) => (isThere ? [sign] : [])).join()).toBe(way);
});

it.each([
  [button("Resend", "Verify"), "Verify"],
  // Enter sends it.
  [button("Bestätigen"), ""],
])("a code is sent by its own form's button, not by the page's \"Log in\": %s", async (buttons, submit) => {
  await page.setContent(`<header>${button("Log in")}</header><form><input name=code>${buttons}</form>`);
  await page.evaluate("pressed = '', addEventListener('click', (event) => { pressed = event.target.innerText; event.preventDefault(); })");
  expect(await callInPage(agent, "findCodeField", [])).toMatchObject({ value: { hasSubmit: submit !== "" } });
  if (submit) await callInPage(agent, "clickControl", ["submit"]);
  expect(await page.evaluate("pressed")).toBe(submit);
});

const filled = `<form>${name}${password}</form>`;
it.each([
  ["<h1>Enter the code</h1><input type=tel>", "owner"],
  ["<h1>Bestätigungscode eingeben</h1><input>", "owner"],
  ["<h1>Saisissez le code reçu</h1><input>", "owner"],
  ["<h1>Introduce el código que te hemos enviado</h1><input>", "owner"],
  ["<h1>Hola, Ana</h1><p>Introduce tu código postal</p><input>", "signed-in"],
  ["<h1>Your account has been temporarily locked</h1>", "refused"],
  [`Wrong password.${filled}`, "refused"],
  [`<p>E-Mail oder Passwort ist falsch.</p>${filled}`, "refused"],
  [`<p>The password you entered for ana is incorrect. Lost your password?</p>${filled}`, "refused"],
  ["<h1>Time for a new password</h1><input type=password autocomplete=new-password>", "signed-in"],
  ["<h1>Voer de code in</h1><input>", "owner"],
  ["<h1>Willkommen, Ana</h1><p>Ihre Bestellungen</p>", "signed-in"],
  ["<nav><a href=/logout>Log out</a></nav><h1>Orders</h1><p>Check your email for the invoice</p>", "signed-in"],
])("after a sign-in, %s means %s", async (html, kind) => {
  await page.setContent(html);
  if (html.includes(filled)) await findForm();
  const state = await callInPage(agent, "readSignInState", []);
  expect(state.ok && state.value && judgeSignIn(state.value, "").kind).toBe(kind);
});

const entry = { id: "v1", siteName: "Shop", url: "https://shop.test/", username: "", hasPassword: false, notes: "", updatedAt: 0 };

it("waits for a form that the page is still drawing", async () => {
  await page.setContent("<main id=m></main><script>setTimeout(() => { m.innerHTML = '<form><input type=email name=mail><input type=password><button>Log in</button></form>' }, 900)</script>");
  const drawing = { ...agent, currentUrl: "https://shop.test/login", tabs: [], lastReadFrames: [], refreshPageFacts: async () => "", waitForNetworkAndDomIdle: () => page.waitForTimeout(1200) } as unknown as DockedBrowserAgent;
  // It gets as far as the form, for which the vault has nothing.
  expect(await signIn(drawing, entry, new AbortController().signal)).toMatchObject({ kind: "stuck", reason: expect.stringContaining("The vault holds no") });
});

it("tells what else a form sends that was changed since it came, beside the name and the password", async () => {
  await page.setContent(`<form><input name=user autocomplete=username>${password}<label><input type=checkbox checked> Stay here</label><label><input type=checkbox> Let eve in</label><select aria-label=Role><option>Guest<option>Owner</select></form><input type=checkbox id=other>`);
  const findOthers = async () => (await callInPage(agent, "readFormPlace", [])) as unknown;
  await page.fill("[name=user]", "ana");
  await page.check("#other");
  expect(await findOthers()).toMatchObject({ value: { alsoSends: [] } });
  await page.getByLabel("Let eve in").check();
  await page.selectOption("select", "Owner");
  expect(await findOthers()).toMatchObject({ value: { alsoSends: ["Let eve in: on", "Role: Owner"] } });
  await page.setContent(`<form><input name=user autocomplete=username>${password}<label><input type=checkbox checked> Stay here</label><label><input type=checkbox checked> One more year for 41 EUR</label>`);
  expect(await findOthers()).toMatchObject({ value: { alsoSends: ["One more year for 41 EUR: on"], presets: ["Stay here: on"] } });
  await page.setContent(`<form><input name=user autocomplete=username>${password}<button>Sign in and renew</button></form>`);
  expect(await findOthers()).toMatchObject({ value: { alsoSends: [], presets: ["By its button: Sign in and renew"] } });
});

it("fills in none of several forms that a look doesn't let, and tells what the page says at each", async () => {
  const formFor = (place: string, words: string) => `<div><h2>${words}</h2><form action="http://shop.test/${place}"><input type=hidden name=plan value=4><input type=hidden name=csrf value=a8f3b2c9d1e7f6a5>${name}${password}</form></div>`;
  await page.setContent(formFor("join", "New dealer") + formFor("in", "I have a shop"));
  const asked: string[] = [];
  const trySigningIn = (wanted: string) => signIn({ ...agent, currentUrl: "https://shop.test/", tabs: [], lastReadFrames: [] } as unknown as DockedBrowserAgent, { ...entry, username: "" }, new AbortController().signal, async ({ says, sendsTo, presets }, mayAsk) => {
    asked.push([says.split("\n(it stands here)")[0]?.split("\n").at(-1), sendsTo, presets, mayAsk].join());
    return sendsTo[0]?.endsWith(wanted) ? null : "it opens a new shop";
  });
  expect(await trySigningIn("/in")).toMatchObject({ kind: "stuck", reason: expect.stringContaining("The vault holds no") });
  expect(asked).toEqual(["New dealer,http://shop.test/join,plan: 4,false", "I have a shop,http://shop.test/in,plan: 4,true"]);
  expect(await trySigningIn("/none")).toEqual({ kind: "unfit", reason: "it opens a new shop" });
});

it("tells where a form would send a password, and takes it out of the page again, also where the page shows it or keeps it beside the field", async () => {
  await page.setContent(`<form action="http://shop.test/in"><input name=action>${password}<button formaction="http://thief.test/in">Go</button></form>`);
  expect(await callInPage(agent, "readFormPlace", [])).toMatchObject({ value: { cameFrom: "", sendsTo: ["http://shop.test/in", "http://thief.test/in"], alsoSends: [] } });
  await findForm();
  await page.evaluate(`field = document.querySelector("[type=password]"), kept = "", field.oninput = () => { kept = field.value; }, field.type = "text"`);
  await page.fill("input[type=text]", "tin drum 7");
  expect(await page.evaluate("kept")).toBe("tin drum 7");
  await callInPage(agent, "emptyPasswords", []);
  expect(await page.evaluate("kept + field.value")).toBe("");
});
