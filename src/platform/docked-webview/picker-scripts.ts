import type { PickerRequest } from "./page-pickers.ts";

/** What the two functions below leave for each other in the page. */
interface PickerWorld {
  daravorPicker?: { stopWaiting: () => void; field?: HTMLInputElement };
}

/**
 * Runs in the page. Gives the next calendar, clock or colour picker that is opened there, in the place of the
 * browser's own. Gives null when another call waits instead.
 */
export function waitForPicker(): Promise<PickerRequest | null> {
  const world = globalThis as PickerWorld;
  const listening = new AbortController();
  const types = ["date", "month", "week", "time", "datetime-local", "color"];
  const calendarButtonWidth = 30;

  const opens = (field: HTMLInputElement, event: MouseEvent | KeyboardEvent): boolean => {
    if (event instanceof KeyboardEvent) return event.key === " " || event.key === "F4" || (event.altKey && event.key === "ArrowDown");
    return field.type === "color" || event.clientX > field.getBoundingClientRect().right - calendarButtonWidth;
  };

  world.daravorPicker?.stopWaiting();
  return new Promise((resolve) => {
    const listen = (event: MouseEvent | KeyboardEvent) => {
      const [field] = event.composedPath();
      if (!event.isTrusted || !(field instanceof HTMLInputElement) || !types.includes(field.type)) return;
      if (field.disabled || field.readOnly || !opens(field, event)) return;
      event.preventDefault();
      listening.abort();
      world.daravorPicker = { stopWaiting: () => {}, field };
      const { type, value, min, max, step } = field;
      const { x, y, width, height } = field.getBoundingClientRect();
      resolve({ type, value, min, max, step, x, y, width, height });
    };
    addEventListener("click", listen, { capture: true, signal: listening.signal });
    addEventListener("keydown", listen, { capture: true, signal: listening.signal });
    world.daravorPicker = {
      stopWaiting: () => {
        listening.abort();
        resolve(null);
      },
    };
  });
}

/** Runs in the page: sets what was picked, as if its own picker had been used. */
export function setPicked(value: string): void {
  const field = (globalThis as PickerWorld).daravorPicker?.field;
  if (!field) return;
  field.value = value;
  for (const type of ["input", "change"]) field.dispatchEvent(new Event(type, { bubbles: true }));
}
