import { noteChoice } from "./chosen-lists.ts";
import { programEnd } from "./ending.ts";
import { keepAddress } from "./keep-address.ts";
import { noteRefusal } from "./pressed/notes-at-field.ts";
import { senders } from "./pressed/parts.ts";
import { step } from "./step.ts";

/** What was done by mouse and keys, the agent's or the owner's, since the last reading. */
export const hands = { haveFilledIn: false, havePressed: false, touchedAt: -Infinity };

const fields = "input:not([type=submit], [type=button], [type=image], [type=reset]), textarea, select, label, [role=checkbox], [role=radio], [role=switch]";
let isWatching = false;

export function watchHands(): void {
  if (isWatching) return;
  isWatching = true;
  addEventListener("invalid", noteRefusal, { capture: true, signal: programEnd });
  listen("input", () => void (hands.haveFilledIn = true));
  // Many lists have closed again by the click.
  listen("pointerdown", (event) => {
    const [pressed] = event.composedPath();
    if (pressed instanceof Element) noteChoice(pressed);
  });
  listen("click", (event) => {
    const [pressed] = event.composedPath();
    if (pressed instanceof Element) keepAddress(pressed);
    const button = pressed instanceof Element ? pressed.closest<HTMLButtonElement>("button, input") : null;
    const hindrance = findHindrance(button);
    step.heldBack = hindrance && { event, field: hindrance };
    // Enter in a field also clicks the button of its form.
    if (button?.matches(senders)) step.sent = (!hindrance && button.form) || undefined;
    const isField = pressed instanceof Element && (pressed.closest(fields) !== null || (pressed as HTMLElement).isContentEditable);
    if (!isField) hands.havePressed = true;
  });
  listen("keydown", (event) => {
    step.heldBack = undefined;
    const [pressed] = event.composedPath();
    const isEnter = (event as KeyboardEvent).key === "Enter";
    step.sent = isEnter && pressed instanceof HTMLInputElement ? pressed : undefined;
    if (isEnter && !(pressed instanceof HTMLTextAreaElement)) hands.havePressed = true;
  });
}

function listen(type: string, hear: (event: Event) => void): void {
  const listener = (event: Event) => {
    if (!event.isTrusted) return;
    hands.touchedAt = performance.now();
    hear(event);
  };
  addEventListener(type, listener, { capture: true, passive: true, signal: programEnd });
}

/** The first field for which the browser is going to hold back the form of a button. */
function findHindrance(button: Partial<HTMLButtonElement> | null): HTMLInputElement | undefined {
  const form = button?.form;
  const own = (name: "noValidate" | "elements") => Reflect.get(HTMLFormElement.prototype, name, form) as unknown;
  if (!form || !/^(?:submit|image)$/.test(button.type ?? "") || button.formNoValidate || own("noValidate")) return undefined;
  return ([...(own("elements") as HTMLFormControlsCollection)] as HTMLInputElement[]).find((field) => field.willValidate && !field.validity.valid);
}

/** Tells the page that a script has filled in a field. */
export function reportFilledIn(field: Element): void {
  Object.assign(hands, { haveFilledIn: true, touchedAt: performance.now() });
  // Once the script's answer is on its way: the page may go elsewhere at once, or ask something and stand still.
  setTimeout(() => {
    for (const type of ["input", "change"]) field.dispatchEvent(new Event(type, { bubbles: true, composed: type === "input" }));
  }, 50);
}
