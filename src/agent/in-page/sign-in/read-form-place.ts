import { namesPrice } from "#common/guards/approvals/sums.ts";
import { soundsLikeDeed } from "#common/guards/deed-words.ts";
import { withoutChance } from "#common/text/without-chance.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { describe } from "../names.ts";
import { textsNear } from "../pressed/near.ts";
import { choices } from "../pressed/parts.ts";
import { wasFilledIn } from "../pressed/surroundings.ts";
import { findSubmit } from "./buttons.ts";
import { controls } from "./controls.ts";
import { allElements, buttonsIn, canBeSeen, ownWords } from "./parts.ts";
import { findUserField } from "./user-field.ts";

/** What can be told of a form for a password before anything is typed into it. */
export interface FormPlace {
  /** The page of the same site that was there before, unless the server itself has led on from there; "" for none. */
  cameFrom: string;
  /** Where its buttons would send what is typed. Empty where only a script knows. */
  sendsTo: readonly string[];
  /** What somebody has ticked, chosen or written there since the page came, beside the sign-in itself, and what was ticked before and costs something. */
  alsoSends: readonly string[];
  /** What the page itself has ticked there, and its button where that names a deed: mostly to stay signed in, but it may be an order. */
  presets: readonly string[];
  /** What the page says around the field for the password: that it removes a shop, say. "" without such a field. */
  says: string;
}

export function readFormPlace(): FormPlace {
  const field = findField();
  const form = field?.form;
  // A field may hide what is asked of its form.
  const targets = form ? [Element.prototype.getAttribute.call(form, "action"), ...buttonsIn(form).map((button) => button.getAttribute("formaction"))] : [];
  const [opening] = performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
  const { navigation } = globalThis as { navigation?: { activation?: { from?: { url?: string | null } | null } | null } };
  return {
    cameFrom: opening?.redirectCount ? "" : (navigation?.activation?.from?.url ?? document.referrer),
    sendsTo: targets.flatMap((target) => (target && URL.parse(target, document.baseURI)?.href) || []),
    alsoSends: field ? namesOfChanged(field) : [],
    presets: field ? [...hiddenIn(field.form), ...namesOfTicked(field), ...deedOfButton(field)] : [],
    says: field ? textsNear(field) || "nothing" : "",
  };
}

/** Of several, the one that is about to be filled in. */
function findField(): HTMLInputElement | undefined {
  if (controls.passwordField?.isConnected) return controls.passwordField;
  const fields = allElements().filter((element) => element.matches("input[type=password]")) as HTMLInputElement[];
  return fields.find(canBeSeen) ?? fields[0];
}

/** What names the visit, or the page that comes next, is no matter of the form. */
function hiddenIn(form: HTMLFormElement | null): string[] {
  const hidden = allElements(form ?? document.createElement("form")).filter((element) => element.matches("input[type=hidden]")) as HTMLInputElement[];
  return hidden.flatMap(({ name, value }) => (name && value.length <= longestHidden && /^[\w -]+$/.test(value) && withoutChance(value) !== "…" ? [`${name}: ${value}`] : []));
}

const longestHidden = 30;

/** Without a form, a script sends whatever the page has. */
function fieldsBeside(password: HTMLInputElement): HTMLInputElement[] {
  return allElements().filter((element) => element.matches(`input, select, textarea, ${choices}`) && (element as HTMLInputElement).form === password.form) as HTMLInputElement[];
}

function namesOfTicked(password: HTMLInputElement): string[] {
  const ticked = fieldsBeside(password).filter((field) => field.matches(choices) && isOn(field) && !field.disabled && !isChanged(field));
  return ticked.map((field) => describe(field).label).filter((label) => !namesPrice(label)).map((label) => `${label}: on`);
}

/** "Sign in and renew". A single word is what it calls the sign-in. */
function deedOfButton(password: HTMLInputElement): string[] {
  const submit = findSubmit(password, allElements().filter((element) => element.matches("button, input[type=submit], input[type=button], [role=button]") && canBeSeen(element)));
  const name = submit ? ownWords(submit) : "";
  const words = wordsIn(name);
  return words.length > 1 && words.some((word) => soundsLikeDeed("", word)) ? [`By its button: ${name}`] : [];
}

function namesOfChanged(password: HTMLInputElement): string[] {
  const fields = fieldsBeside(password);
  const user = findUserField(fields.filter(({ localName }) => localName === "input"), password);
  return fields.flatMap((field) => {
    if (field === user || field.type === "password") return [];
    const { label } = describe(field);
    // Whoever signs in there may order something by the way.
    const costs = field.matches(choices) && isOn(field) && namesPrice(label);
    if (!costs && !isChanged(field)) return [];
    const text = (field as Element as Partial<HTMLSelectElement>).selectedOptions?.[0]?.text ?? (field.matches(choices) ? (isOn(field) ? "on" : "off") : field.value);
    return [`${label}: ${text.slice(0, 200)}`];
  });
}

function isOn(choice: HTMLInputElement): boolean {
  return choice.checked || choice.getAttribute("aria-checked") === "true";
}

function isChanged(field: HTMLInputElement): boolean {
  if (/^(?:checkbox|radio)$/.test(field.type)) return field.checked !== field.defaultChecked && (field.checked || field.type === "checkbox");
  if (field.matches(choices)) return wasFilledIn(field);
  const options = [...((field as Element as Partial<HTMLSelectElement>).options ?? [])];
  if (options.length > 0) return !(options.find(({ defaultSelected }) => defaultSelected) ?? options[0])?.selected;
  return wasFilledIn(field) && field.value !== "";
}
