import { z } from "zod";
import { toPageScript } from "../page-script/to-page-script.ts";
import { setPicked, waitForPicker } from "./picker-scripts.ts";

/** A list, calendar or the like that the owner wants to open in a page. */
const requestSchema = z.object({
  /** "select-one", or the type of an input. */
  kind: z.string(),
  x: z.number(), y: z.number(), width: z.number(), height: z.number(),
  fontSize: z.string(),
  value: z.string(), min: z.string(), max: z.string(), step: z.string(),
  options: z.array(z.object({ label: z.string(), group: z.string(), isDisabled: z.boolean() })),
  selectedIndex: z.number(),
});
const answerSchema = z.object({ ok: z.literal(true), value: requestSchema });

export type PickerRequest = z.infer<typeof requestSchema>;

/** Runs in the agent's world of the page; rejects when the page is left or closed. */
type RunScript = (script: string, timeoutMs?: number) => Promise<unknown>;

/** A page may stand open for days before anybody opens a list in it. */
const waitingTimeMs = 7 * 24 * 60 * 60 * 1000;
const canTellWhetherOpen = CSS.supports("selector(:open)");

/**
 * Lists, calendars and colours of a page. The browser in the host opens them in windows that are in no picture, so
 * the owner's own browser opens its own at the same place.
 */
export class PagePickers {
  readonly #place: ShadowRoot;
  readonly #runScript: RunScript;

  constructor(place: ShadowRoot, runScript: RunScript) {
    this.#place = place;
    this.#runScript = runScript;
  }

  /** To be called for each new document; ends with it. */
  async attend(): Promise<void> {
    for (;;) {
      const answer = await this.#runScript(toPageScript(waitForPicker, []), waitingTimeMs).catch(() => null);
      const asked = answerSchema.safeParse(answer);
      if (!asked.success) return;
      // The agent has no use for it: it sets such fields by script.
      if (navigator.userActivation.isActive) await this.#open(asked.data.value);
    }
  }

  /** Settles once the picker is closed. */
  #open(request: PickerRequest): Promise<void> {
    const control = request.kind === "select-one" ? makeList(request) : makeInput(request);
    const { x, y, width, height, fontSize } = request;
    Object.assign(control.style, { left: `${x}px`, top: `${y}px`, width: `${width}px`, height: `${height}px`, fontSize });
    control.className = "picker";
    control.ariaLabel = "Choose for the page";
    control.addEventListener("input", () => {
      const index = control instanceof HTMLSelectElement ? control.selectedIndex : -1;
      void this.#runScript(toPageScript(setPicked, [control.value, index])).catch(() => {});
    });
    this.#place.append(control);
    control.focus({ preventScroll: true });

    return new Promise((resolve) => {
      const end = () => {
        clearInterval(watching);
        if (this.#place.activeElement === control) (this.#place.host as HTMLElement).focus();
        control.remove();
        resolve();
      };
      const watching = setInterval(() => {
        if (canTellWhetherOpen && !control.matches(":open")) end();
      }, 100);
      control.addEventListener("blur", end);
      try {
        control.showPicker();
      } catch {
        end();
      }
    });
  }
}

function makeList({ options, selectedIndex }: PickerRequest): HTMLSelectElement {
  const list = document.createElement("select");
  for (const { label, group, isDisabled } of options) {
    const option = new Option(label);
    option.disabled = isDisabled;
    let parent = list.lastElementChild instanceof HTMLOptGroupElement ? list.lastElementChild : null;
    if (group && parent?.label !== group) {
      parent = document.createElement("optgroup");
      parent.label = group;
      list.append(parent);
    }
    (group && parent ? parent : list).append(option);
  }
  list.selectedIndex = selectedIndex;
  return list;
}

function makeInput({ kind, value, min, max, step }: PickerRequest): HTMLInputElement {
  const input = document.createElement("input");
  Object.assign(input, { type: kind, min, max, step, value });
  return input;
}
