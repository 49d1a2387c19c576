import { accountFamilyOf } from "#common/net/account-family.ts";
import { extractRegistrableDomain } from "#common/net/registrable-domain.ts";

// In English, German, French, Spanish, Italian, Portuguese and Dutch.
const signedInAs = "(?:(?:signed|logged)[ -]?in (?:as|with|using)|angemeldet als|connectée? en tant que|(?:sesión iniciada|conectad[oa]) como|accesso effettuato come|ingelogd als)";
const signedInBefore = new RegExp(`${signedInAs}[^@]{0,40}$`, "i");
const anySignedIn = new RegExp(signedInAs, "i");
const greeting = new RegExp(
  "(?<!\\w)(?:hello|hi|welcome(?: back)?|hallo|willkommen(?: zurück)?|bonjour|bienvenue|hola|bienvenid[oa]|ciao|benvenut[oa]|olá|bem-vind[oa]|welkom)"
    + "(?! (?:to|in|bei|auf|dans|chez|sur|a|en|su|nel|em|op) )[^@.:;?!]{0,40}\\W{0,3}$",
  "i",
);
/** "My account" and "Create an account" stand before the shop's own address as well. */
const accountLabel = /(?<!(?:an|another|new|the|about your) )(?:accounts?|profile|konto|compte|cuenta|conta)(?: (?:d[eio] )?google)?(?: ?: [^@.;?!]{1,40})?\W{0,3}$/i;
const signOut = /(?<!\w)(?:(?:sign|log)[ -]?(?:out|off)|abmelden|ausloggen|se déconnecter|déconnexion|cerrar sesión|disconnetti|terminar sessão|uitloggen|afmelden)(?!\w)/i;
const signOutAddress = /(?:sign|log)[-_]?(?:out|off)(?![a-z])/i;

export function introducesAccount(before: string): boolean {
  return signedInBefore.test(before) || greeting.test(before) || accountLabel.test(before);
}

/** "Signed in as Oak Ltd", with or without its address. */
export function namesAccount(text: string): boolean {
  return anySignedIn.test(text);
}

/** Whether a link or a button ends the owner's session: only the site's own does. */
export function signsOut(control: Element): boolean {
  const { href = "" } = control as Partial<HTMLAnchorElement>;
  if (/^https?:/.test(href) && siteOf(href) !== siteOf(location.href)) return false;
  return signOut.test(control.textContent ?? "") || signOutAddress.test(control.getAttribute("href") ?? "");
}

function siteOf(address: string): string {
  return accountFamilyOf(extractRegistrableDomain(address));
}

export function isSitesOwn(address: string): boolean {
  const [name = "", domain = ""] = address.toLowerCase().split("@");
  return /^(?:contact|hello|help|hi|info|mail|office|sales|service|support|team)$/.test(name) && `.${location.hostname}`.endsWith(`.${domain}`);
}
