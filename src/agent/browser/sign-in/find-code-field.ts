/*
 * Looks through the document and its open shadow roots for the field that takes a one-time code,
 * masks it, and returns the point to click. The field and its submit button are also left on the
 * page's global object, where later calls into the same page can find them. Coordinates are
 * relative to the viewport of the document it runs in, so a caller working in a frame has to
 * convert them.
 */
import type { PageWorld } from "../snapshot/page-scripts/page-world.ts";
import type { SignInWorld } from "./sign-in-form.ts";

export interface CodeField {
  x: number;
  y: number;
  hasSubmit: boolean;
}

/** Runs in the page: finds where a one-time code goes, and the button that sends it. */
export function findCodeField(): CodeField | null {
  const world = globalThis as SignInWorld & PageWorld;
  const all: HTMLInputElement[] = [];
  // A shadow root's elements are listed right after their host, which keeps the list close to the
  // order on the page.
  const collect = (root: Document | ShadowRoot) => {
    for (const element of root.querySelectorAll<HTMLInputElement>("*")) {
      all.push(element);
      if (element.shadowRoot) collect(element.shadowRoot);
    }
  };
  collect(document);
  // Hidden inputs and tiny ones under 8 pixels a side are passed over, since they can't be clicked
  // like a real field.
  const isVisible = (element: Element) => {
    const { width, height } = element.getBoundingClientRect();
    const { display, visibility, opacity } = getComputedStyle(element);
    return width >= 8 && height >= 8 && display !== "none" && visibility !== "hidden" && opacity !== "0";
  };
  const has = (element: Element, attribute: string, words: RegExp) => words.test(element.getAttribute(attribute) ?? "");
  const takesCode = (element: HTMLInputElement) => element.localName === "input" && (
    has(element, "autocomplete", /^one-time-code$/i)
    || has(element, "name", /otp|code|2fa|token|pin/i) || has(element, "id", /otp|code|2fa/i)
    || has(element, "placeholder", /code/i) || has(element, "aria-label", /code/i)
    || /^(?:tel|number|text)$/.test(element.type));
  const focused = document.activeElement as HTMLInputElement | null;
  // The focused element counts only when no visible input fits the description.
  const field = all.find((element) => takesCode(element) && isVisible(element)) ?? (focused && isVisible(focused) ? focused : null);
  if (!field) return null;
  world.daravorTarget = field;

  // Neither readings nor pictures show what the code's fields hold, and the browser doesn't remember it.
  const digits = field.maxLength === 1 ? all.filter((element) => element.localName === "input" && element.maxLength === 1) : [];
  for (const element of [field, ...digits]) {
    if (element.type !== "password") element.setAttribute("autocomplete", "off");
    element.style.setProperty("-webkit-text-security", "disc", "important");
  }
  // Has to come before measuring, and without animation, or the point below would be out of date.
  field.scrollIntoView({ block: "center", behavior: "instant" });

  const submits = /verify|submit|continue|confirm|next|sign in|log in/i;
  world.__vyraLoginSubmitEl = all.find((element) =>
    element.matches("button, input[type=submit]") && isVisible(element)
    && submits.test((element.innerText || element.value || element.getAttribute("aria-label") || "").trim()));
  // A field at left 300, top 200, 240 wide and 40 high gives x = 300 + 48 = 348 and y = 220. A box
  // only 40 wide is hit in its middle, at 20.
  const { left, top, width, height } = field.getBoundingClientRect();
  return {
    x: Math.max(10, Math.round(left) + Math.min(width / 2, 48)),
    y: Math.max(10, Math.round(top + height / 2)),
    hasSubmit: world.__vyraLoginSubmitEl !== undefined,
  };
}
