import { numbered } from "./found.ts";
import { markAsSecret } from "./secrets.ts";
import { controls } from "./sign-in/controls.ts";
import { step } from "./step.ts";
import { isTextField } from "./text-fields.ts";
import { tidy } from "./texts.ts";

/** A field, and where it stands in its page. */
export interface SecretField {
  isPassword: boolean;
  /** The chosen tabs of the page itself. */
  activeSubTabs: string[];
  heading: string;
}

/**
 * Before a secret goes into the field that `findTarget` found: from now on neither pictures nor readings show what it holds, and
 * the browser doesn't remember it. False when that can't be promised.
 */
export function prepareSecretField(): boolean {
  const field = step.target ?? null;
  if (!isTextField(field)) return false;
  markAsSecret(field);
  field.autocomplete = "off";
  field.style.setProperty("-webkit-text-security", "disc", "important");
  return true;
}

/** Of the element with that number, or else the step's. Null for what is no field. */
export function readSecretField(number = ""): SecretField | null {
  const field = (number ? numbered().get(number) : step.target) ?? null;
  if (!isTextField(field)) return null;
  const isPassword = field.type === "password";
  // What is read of its form next is then about this one.
  if (isPassword) controls.passwordField = field as HTMLInputElement;
  const visible = (selector: string) => [...field.ownerDocument.querySelectorAll(selector)].filter((element) => element.checkVisibility());
  const heading = visible("h1, h2, h3, h4, h5, legend, [role=heading]")
    .findLast((element) => (field.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_PRECEDING) !== 0);
  const activeSubTabs = visible("[role=tab][aria-selected=true]").map(({ textContent }) => tidy(textContent));
  return { isPassword, activeSubTabs, heading: tidy(heading?.textContent) };
}

/** Whether the step's field is the password's. */
export function isTargetPassword(): boolean {
  return step.target !== undefined && step.target === controls.passwordField;
}
