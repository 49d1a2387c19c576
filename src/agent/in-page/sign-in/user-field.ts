/*
 * Picks the field for the user's name: unfit fields are dropped, the rest ranked by `scoreOf`, and
 * the last of the best wins.
 */
import { allNames, isWithin } from "./parts.ts";

// In English, German, French, Spanish, Italian, Portuguese and Dutch, as all the words here.
const userNames = new RegExp(
  "user|e-?mail|log-?in|sign-?in|account|identifier|phone|member|customer|benutzer|kennung|kunde|konto|telefon|identifiant|utilisateur|courriel|"
    + "compte|usuario|correo|cuenta|utente|utilizador|gebruiker",
  "i",
);

export function findUserField(fillable: readonly HTMLInputElement[], password: HTMLInputElement | undefined): HTMLInputElement | undefined {
  const names = fillable.filter((field) => {
    if (/new-password/.test(field.autocomplete) || !/^(?:text|email|tel)$/.test(field.type) || isWithin(field, "[role=search]")) return false;
    // Beside a password, even a field that scores 0 will do. A password that is not in `fillable`
    // has index -1, so nothing comes before it.
    return password ? field.form === password.form && fillable.indexOf(field) < fillable.indexOf(password) : scoreOf(field) > 0;
  });
  // Without candidates this is -Infinity, and `findLast` gives undefined.
  const best = Math.max(...names.map(scoreOf));
  return names.findLast((field) => scoreOf(field) === best);
}

function scoreOf(field: HTMLInputElement): number {
  if (/username|email/.test(field.autocomplete)) return 4;
  if (field.type === "email") return 3;
  return userNames.test(allNames(field)) ? 2 : 0;
}
