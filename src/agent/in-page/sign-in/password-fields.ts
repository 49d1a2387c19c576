import { contains, parentOf } from "../tree.ts";
import { allNames, buttonsIn, ownWords } from "./parts.ts";

const begins = /sign ?up|reg[ií]st|\bjoin\b|create .{0,12}account|konto (?:erstellen|anlegen)|inscri|créer|crear|criar|cadastr|iscriv|aanmaken/i;

interface PasswordFields {
  password?: HTMLInputElement | undefined;
  repeat?: HTMLInputElement | undefined;
  /** In how many forms it could go. */
  count: number;
}

/** Where the password goes, and for a new one the second field that wants it. `place`: in which of the forms that it could go into. */
export function findPasswordFields(fillable: readonly HTMLInputElement[], place = 0): PasswordFields {
  const passwords = fillable.filter(({ type, autocomplete }) => type === "password" && !/new-password/.test(autocomplete));
  const groupOf = (field: HTMLInputElement) => (field.form ? passwords.filter(({ form }) => form === field.form) : rowOf(field, fillable));
  const own = passwords.filter(({ autocomplete }) => /current-password/.test(autocomplete));
  const single = passwords.filter((field) => groupOf(field).length === 1);
  const [known = []] = [own, single, fillable.filter((field) => isForNewPassword(field, fillable)).slice(0, 1)].filter(({ length }) => length > 0);
  const password = known[place];
  return { password, repeat: password && isForNewPassword(password, fillable) ? rowOf(password, fillable)[1] : undefined, count: known.length };
}

/** The password fields that follow one another directly. */
function rowOf(field: HTMLInputElement, fillable: readonly HTMLInputElement[]): HTMLInputElement[] {
  const isOther = ({ type, form }: HTMLInputElement) => type !== "password" || form !== field.form;
  const place = fillable.indexOf(field);
  const end = fillable.findIndex((other, index) => index > place && isOther(other));
  return fillable.slice(fillable.findLastIndex((other, index) => index < place && isOther(other)) + 1, end === -1 ? undefined : end);
}

/** Two of them are there to choose a new one, mostly for an account that the owner has already. */
function isForNewPassword(first: HTMLInputElement, fillable: readonly HTMLInputElement[]): boolean {
  const [, second, ...others] = rowOf(first, fillable);
  if (first.type !== "password" || !second || others.length > 0 || /current|\bold|existing|previous/i.test(allNames(first))) return false;
  let around = parentOf(second);
  while (around && (!contains(around as Element, first) || buttonsIn(around).length === 0)) around = parentOf(around);
  return !around || buttonsIn(around).every((button) => !begins.test(ownWords(button)));
}
