import { signInWords } from "#common/text/sign-in-words.ts";
import { findUnbuilt, isLoading } from "../building/unbuilt-parts.ts";
import { readSignedIn } from "../signed-in/read-account-signals.ts";
import { controls } from "./controls.ts";

/** What a page says of a sign-in that is under way. */
export interface SignInState {
  /** The fields that were filled in are still there. */
  isSameForm: boolean;
  hasPasswordField: boolean;
  /** The site wants something that only the owner has: a code, or his nod on another device. */
  needsOwner: boolean;
  /** In the page's words; "" when it refuses nothing. */
  refusal: string;
  httpStatus: number;
  /** It still waits for its server. */
  isAtWork: boolean;
}

// In English, German, French, Spanish, Italian, Portuguese and Dutch.
const asksForCode = new RegExp(
  "verification code|security code|authenticat(?:or|ion) (?:app|code)|(?:2|two)[- ](?:step|factor)|enter (?:the )?(?:\\d+-digit )?code|one-time (?:code|password)|"
    + "(?:bestätigungs|sicherheits|verifizierungs|einmal)-?(?:code|passwort|kennwort)|code ein(?:zu)?geben|zwei-?(?:faktor|stufen)|"
    + "code de (?:vérification|sécurité)|double authentification|c[óo]d(?:igo|ice) d[ei] (?:verifica|segur|sicurezza)|"
    // A shop asks for a postcode or a discount's as well.
    + "(?:saisi|introdu[cz]|ingres|inseri|insira|digite)\\w* .{0,20}c[óo]d(?:e|igo|ice)(?! (?:postal|promo|fiscal|sconto|d[ei] (?:des|rédu)))|"
    + "verificatiecode|beveiligingscode|tweestaps|\\bvoer .{0,20}\\bcode\\b",
  "i",
);
const waitsForOwner = new RegExp(
  "check your (?:phone|device|e-?mail|inbox)|approve (?:the|this) (?:sign|log|request|notification)|"
    + "we(?:['’]ve| have)? (?:just )?(?:sent|texted|e-?mailed)\\b.{0,40}\\b(?:code|link|notification|prompt)|"
    + "prüfen sie ihr.{0,20}(?:phone|handy|telefon|gerät|e-?mail|postfach)|bestätigen sie die anmeldung|\\b(?:code|link)\\b.{0,40} (?:gesendet|geschickt)|"
    + "(?:vérifiez|consultez) (?:votre|vos) (?:téléphone|appareil|e-?mail|boîte)|(?:avons|hemos|abbiamo) (?:envoyé|enviado|inviato)\\b.{0,40}\\b(?:code|lien|c[óo]digo|enlace|codice|link)|\\b(?:code|link)\\b.{0,40} (?:gestuurd|verzonden|verstuurd)|"
    + "(?:revisa|comprueba|controlla|verifique) .{0,12}(?:teléfono|correo|dispositivo|telefono|e-?mail)",
  "i",
);
const refuses = new RegExp(
  "wrong|incorrect|invalid|unknown|not (?:correct|valid|match|recogni[sz]ed?)|doesn['’]t match|don['’]t recogni[sz]e|(?:couldn|can|didn)['’]?t (?:find|verify|recogni[sz]e|sign|log)|"
    + "failed|locked|too many|falsch|ungültig|nicht (?:korrekt|richtig|gefunden|bekannt)|stimm(?:en|t) nicht|gesperrt|zu viele|erroné|introuvable|bloqu|no (?:es |son )?(?:correct|válid)|inv[áà]lid|"
    + "errat[oa]|non (?:corrett|valid)|onjuist|ongeldig|klop(?:pen|t) niet",
  "i",
);
const ofSignIn = new RegExp(
  `${signInWords.password}|credential|user ?name|e-?mail|log(?:ged)?[ -]?in|sign(?:ed)?[ -]?in|account|attempts|benutzer|anmeld|zugangsdaten|`
    + "identifiant|connexion|usuario|credencia|utente|credenziali",
  "i",
);

export function readSignInState(): SignInState {
  const { inputs, text } = readPage();
  const isSameForm = [controls.passwordField, controls.userField].some((field) => field?.isConnected && field.checkVisibility());
  const hasPasswordField = inputs.some(({ type, autocomplete }) => type === "password" && !/one-time-code|new-password/.test(autocomplete));
  // Steps of a sign-in say little. Behind it, a page may speak of codes and failures that are long past, as in mails.
  const isStep = isSameForm || hasPasswordField || (text.length < 3000 && readSignedIn() === null);
  const lines = isStep ? text.split("\n").map((line) => line.replace(/\s+/g, " ").trim()) : [];

  const hasCodeField = inputs.some(({ autocomplete }) => autocomplete === "one-time-code");
  const hasTextField = inputs.some(({ type }) => /^(?:text|tel|number)$/.test(type));
  const arrival = performance.getEntriesByType("navigation")[0] as PerformanceNavigationTiming | undefined;
  // An app that has gone on to another page by itself has had no answer for that one.
  const hasGoneOn = /^https?:$/.test(location.protocol) && URL.parse(arrival?.name ?? "")?.pathname !== location.pathname;
  return {
    isSameForm,
    hasPasswordField,
    needsOwner: !hasPasswordField
      && (hasCodeField || lines.some((line) => (hasTextField && asksForCode.test(line)) || waitsForOwner.test(line))),
    refusal: lines.map(withoutQuestion).find((line) => line.length < 200 && refuses.test(line) && ofSignIn.test(line))?.slice(0, 160) ?? "",
    httpStatus: hasGoneOn ? 0 : (arrival?.responseStatus ?? 0),
    isAtWork: isLoading() || findUnbuilt().length > 0 || (controls.submit?.isConnected === true && controls.submit.matches(":disabled, [aria-disabled=true]")),
  };
}

/** "The password is incorrect. Lost your password?" */
function withoutQuestion(line: string): string {
  return line.endsWith("?") ? line.replace(/[^.!?]*\?$/, "").trim() : line;
}

/** Its fields that show, and its words. */
function readPage(): { inputs: HTMLInputElement[]; text: string } {
  const inputs: HTMLInputElement[] = [];
  const texts: string[] = [];
  const collect = (root: Document | ShadowRoot) => {
    for (const element of root.querySelectorAll("*")) {
      if (element.localName === "input" && element.checkVisibility({ opacityProperty: true, visibilityProperty: true })) {
        inputs.push(element as HTMLInputElement);
      }
      if (!element.shadowRoot) continue;
      for (const child of element.shadowRoot.children) texts.push((child as HTMLElement).innerText ?? "");
      collect(element.shadowRoot);
    }
  };
  collect(document);
  texts.push(document.body?.innerText ?? "");
  return { inputs, text: texts.join("\n").slice(0, 20_000) };
}
