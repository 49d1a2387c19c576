import { signInWords } from "#common/text/sign-in-words.ts";
import { contains, parentOf } from "../tree.ts";
import { ownWords } from "./parts.ts";

const { signIn, password: aPassword } = signInWords;
const goesOn = new RegExp(
  `^(?:${signIn}|next|continue|submit|go|enter|verify|proceed|weiter|fortfahren|suivant|continuer|siguiente|continuar|avanti|continua|seguinte|volgende|doorgaan)\\b`, "i",
);
const leadsAway = new RegExp(
  "forgot|sign ?up|register|create|show|hide|reset|cancel|back|passkey|trouble|subscribe|vergessen|registrier|erstellen|anlegen|zurück|abbrechen|anzeigen|"
    + "abonnieren|oublié|inscri|créer|annuler|retour|afficher|abonner|olvid|reg[ií]str|crear|cancelar|volver|mostrar|suscri|dimenticat|\\bcrea\\b|annulla|"
    + "esqueci|cadastr|criar|vergeten|annuleren|aanmaken|"
    + `(?<![.\\w])(?:with|via|mit|avec|con|com|met) (?!e-?mail|correo|courriel|user|benutzer|${aPassword})`,
  "i",
);
const usesPassword = new RegExp(
  `\\b(?:use|enter|type|try|with|via|mit|per|utiliser|avec|saisir|usar|con|introducir|ingresar|usa|com|gebruik|met)\\b.{0,24}\\b(?:${aPassword})|`
    + `\\b(?:${aPassword}) (?:instead|verwenden|nutzen|eingeben|gebruiken)\\b`,
  "i",
);
const isNoUse = /forgot|reset|change|create|without|show|new password|vergessen|zurücksetzen|ändern|anzeigen|ohne|oublié|modifier|olvid|cambiar|dimenticat|esqueci|vergeten/i;
const opensForm = new RegExp(`^(?:${signIn})(?: here| now)?$`, "i");

export function saysToGoOn(button: Element): boolean {
  return goesOn.test(ownWords(button));
}

export function offersPassword(button: Element): boolean {
  const words = ownWords(button);
  return words.length < 80 && usesPassword.test(words) && !isNoUse.test(words);
}

export function offersSignIn(button: Element): boolean {
  return opensForm.test(ownWords(button));
}

/** What sends the form of a field. Without a form: whatever lies closest around the field and holds a button. */
export function findSubmit(field: HTMLInputElement, buttons: readonly Element[]): Element | undefined {
  const isSubmit = (element: Element) => !element.matches("a, [role=link]") && (element as HTMLButtonElement).type === "submit";
  for (let around: Node | null = field.form ?? parentOf(field); around; around = parentOf(around)) {
    const holder = around as Element;
    const near = buttons.filter((button) => contains(holder, button) && !leadsAway.test(ownWords(button)));
    const found = near.find(saysToGoOn) ?? near.find(isSubmit);
    if (found) return found;
    if (field.form && around !== field.form) break;
  }
  return undefined;
}
