import type { PageWorld } from "../snapshot/page-scripts/page-world.ts";

/** What a step does to an element: "enter" and "space" go to the one that has the focus. */
export type Press = "click" | "fill" | "choose" | "submit" | "enter" | "space";

export interface PressedElement {
  /** Its number, "" when the last reading gave it none. */
  id: string;
  /** What the page calls it. */
  label: string;
  /** All that is written on the button that is pressed in the end: for a form, the one that sends it. "" for none. */
  button: string;
  isSecretField: boolean;
}

/**
 * Runs in a document that was read. The element is the one with the number, else what `findTarget` has found. Where the
 * focus lies in a frame, it gives the frame's place in the way there. Null for no element.
 */
export function readPressed(press: Press, number: string): PressedElement | { frame: number } | null {
  const { daravorKit: kit, daravorTarget, daravorFrames = [], __vyraElementMap: map = new Map<string, Element>() } = globalThis as PageWorld;
  const buttons = "button, summary, a[href], [role=button], [role=link], [role=menuitem], input[type=submit], input[type=button], input[type=image]";
  const findFocus = () => {
    let focus = document.activeElement;
    while (focus?.shadowRoot?.activeElement) focus = focus.shadowRoot.activeElement;
    return focus;
  };
  const takesFocus = press === "enter" || press === "space";
  const element = takesFocus ? findFocus() : number ? map.get(number) : daravorTarget;
  if (!element || !kit) return null;
  if (takesFocus && daravorFrames.includes(element)) return { frame: daravorFrames.indexOf(element) };

  const buttonAround = () => {
    for (let node: Node | null = element; node; node = kit.parentOf(node)) {
      if (node instanceof Element && node.matches(buttons)) return node;
    }
    return undefined;
  };
  /** As the browser does on Enter: the first button of the form that sends it. */
  const findSender = () => {
    const { form } = element as HTMLInputElement;
    if (!form || !element.matches("input, select")) return undefined;
    // A field named "elements" hides the form's own.
    const parts = [...(Reflect.get(HTMLFormElement.prototype, "elements", form) as HTMLFormControlsCollection)];
    return parts.find((part) => part.matches("button:not([type=button], [type=reset]), [type=submit], [type=image]"));
  };
  const findButton = () => {
    if (press === "fill" || press === "choose") return undefined;
    if (press === "submit") return findSender();
    return buttonAround() ?? (press === "click" ? element : press === "enter" ? findSender() : undefined);
  };
  /** Many buttons show a sign, and their words only to those who can't see it. */
  const allWordsOf = (button: Element | undefined) => {
    const { innerText, value } = (button ?? {}) as Partial<HTMLInputElement>;
    const isInput = button?.matches("input[type=submit], input[type=button]");
    const texts = [innerText, isInput ? value : "", ...["aria-label", "title", "alt"].map((name) => button?.getAttribute(name))];
    return [...new Set(texts.map(kit.tidy))].filter(Boolean).join(" · ");
  };

  const id = [...map].find(([, numbered]) => numbered === element)?.[0] ?? "";
  return { id, label: kit.describe(element).label, button: allWordsOf(findButton()), isSecretField: kit.isSecret(element) };
}
