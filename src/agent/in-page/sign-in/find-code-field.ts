import { step } from "../step.ts";
import { controls } from "./controls.ts";

export interface CodeField {
  x: number;
  y: number;
  hasSubmit: boolean;
}

const submits = /verify|submit|continue|confirm|next|sign in|log in/i;

/** Finds where a one-time code goes, and the button that sends it. */
export function findCodeField(): CodeField | null {
  const all = allInputs(document);
  const focused = document.activeElement as HTMLInputElement | null;
  const field = all.find((element) => takesCode(element) && isVisible(element)) ?? (focused && isVisible(focused) ? focused : null);
  if (!field) return null;
  step.target = field;

  // Neither readings nor pictures show what the code's fields hold, and the browser doesn't remember it.
  const digits = field.maxLength === 1 ? all.filter((element) => element.localName === "input" && element.maxLength === 1) : [];
  for (const element of [field, ...digits]) {
    if (element.type !== "password") element.setAttribute("autocomplete", "off");
    element.style.setProperty("-webkit-text-security", "disc", "important");
  }
  field.scrollIntoView({ block: "center", behavior: "instant" });

  const buttons = all.filter((element) => element.matches("button, input[type=submit]") && isVisible(element));
  const own = buttons.filter(({ form }) => form !== null && form === field.form);
  // Elsewhere in the page, a "Log in" begins anew.
  controls.submit = (own.length > 0 ? own : buttons).find((element) =>
    submits.test((element.innerText || element.value || element.getAttribute("aria-label") || "").trim()));
  const { left, top, width, height } = field.getBoundingClientRect();
  return {
    x: Math.max(10, Math.round(left) + Math.min(width / 2, 48)),
    y: Math.max(10, Math.round(top + height / 2)),
    hasSubmit: controls.submit !== undefined,
  };
}

function allInputs(root: Document | ShadowRoot): HTMLInputElement[] {
  return [...root.querySelectorAll<HTMLInputElement>("*")].flatMap((element) => [element, ...(element.shadowRoot ? allInputs(element.shadowRoot) : [])]);
}

function isVisible(element: Element): boolean {
  const { width, height } = element.getBoundingClientRect();
  const { display, visibility, opacity } = getComputedStyle(element);
  return width >= 8 && height >= 8 && display !== "none" && visibility !== "hidden" && opacity !== "0";
}

function takesCode(element: HTMLInputElement): boolean {
  const has = (attribute: string, words: RegExp) => words.test(element.getAttribute(attribute) ?? "");
  return element.localName === "input" && (
    has("autocomplete", /^one-time-code$/i) || has("name", /otp|code|2fa|token|pin/i) || has("id", /otp|code|2fa/i)
    || has("placeholder", /code/i) || has("aria-label", /code/i) || /^(?:tel|number|text)$/.test(element.type));
}

/** Whether the field that was found is still there. */
export function isCodeStanding(): boolean {
  return step.target?.isConnected ?? false;
}
