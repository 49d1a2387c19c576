import type { PickerRequest } from "./page-pickers.ts";

type PickerField = HTMLSelectElement | HTMLInputElement;

/** What the two functions below leave for each other in the page. */
interface PickerWorld {
  daravorPicker?: { stopWaiting: () => void; field?: PickerField };
}

/**
 * Runs in the page. Gives the next picker that is opened there, in the place of the browser's own.
 * Gives null when another call waits instead.
 */
export function waitForPicker(): Promise<PickerRequest | null> {
  const world = globalThis as PickerWorld;
  const listening = new AbortController();
  const isApple = /^(Mac|iP)/.test(navigator.platform);

  const fieldOf = (event: Event): PickerField | null => {
    const [target] = event.composedPath();
    const selector = "select:not([multiple]), input:is([type=date], [type=month], [type=week], [type=time], [type=datetime-local], [type=color])";
    const field = event.isTrusted && target instanceof Element ? target.closest<PickerField>(selector) : null;
    return field?.matches(":disabled, [readonly]") || (field instanceof HTMLSelectElement && field.size > 1) ? null : field;
  };
  const opensByClick = (field: PickerField, { clientX }: MouseEvent): boolean => {
    const calendarButtonWidth = 30;
    if (field instanceof HTMLSelectElement || field.type === "color") return true;
    return clientX > field.getBoundingClientRect().right - calendarButtonWidth;
  };
  const opensByKey = (field: PickerField, { key, altKey }: KeyboardEvent): boolean => {
    const isArrow = key === "ArrowDown" || key === "ArrowUp";
    return key === " " || key === "F4" || (isArrow && (altKey || (isApple && field instanceof HTMLSelectElement)));
  };
  const describe = (field: PickerField): PickerRequest => {
    const { x, y, width, height } = field.getBoundingClientRect();
    const isList = field instanceof HTMLSelectElement;
    const options = isList ? [...field.options] : [];
    return {
      kind: field.type, x, y, width, height, fontSize: getComputedStyle(field).fontSize, value: field.value,
      min: isList ? "" : field.min, max: isList ? "" : field.max, step: isList ? "" : field.step,
      options: options.map((option) => {
        const group = option.closest("optgroup");
        return { label: option.label, group: group?.label ?? "", isDisabled: option.disabled || (group?.disabled ?? false) };
      }),
      selectedIndex: isList ? field.selectedIndex : -1,
    };
  };

  world.daravorPicker?.stopWaiting();
  return new Promise((resolve) => {
    const finish = (field?: PickerField) => {
      listening.abort();
      world.daravorPicker = { stopWaiting: () => {}, field };
      resolve(field ? describe(field) : null);
    };
    const listen = <Type extends "mousedown" | "click" | "keydown">(
      type: Type,
      answer: (field: PickerField, event: WindowEventMap[Type]) => void,
    ) => {
      const listener = (event: WindowEventMap[Type]) => {
        const field = fieldOf(event);
        if (field) answer(field, event);
      };
      addEventListener(type, listener, { capture: true, signal: listening.signal });
    };
    world.daravorPicker = { stopWaiting: () => finish() };

    listen("mousedown", (field, event) => {
      if (!(field instanceof HTMLSelectElement) || event.button !== 0) return;
      event.preventDefault();
      field.focus({ preventScroll: true });
    });
    listen("click", (field, event) => {
      if (!opensByClick(field, event)) return;
      event.preventDefault();
      finish(field);
    });
    listen("keydown", (field, event) => {
      if (!opensByKey(field, event)) return;
      event.preventDefault();
      finish(field);
    });
  });
}

/** Runs in the page: sets what was picked, as if its own picker had been used. */
export function setPicked(value: string, selectedIndex: number): void {
  const field = (globalThis as PickerWorld).daravorPicker?.field;
  if (!field) return;
  if (field instanceof HTMLSelectElement) field.selectedIndex = selectedIndex;
  else field.value = value;
  for (const type of ["input", "change"]) field.dispatchEvent(new Event(type, { bubbles: true }));
}
