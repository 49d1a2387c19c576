import { z } from "zod";
import { toPageScript } from "../page-script/to-page-script.ts";
import { setPicked, waitForPicker } from "./picker-scripts.ts";

/** The field whose picker the owner wants to open, and where it stands in the page. */
const requestSchema = z.object({
  type: z.string(), value: z.string(), min: z.string(), max: z.string(), step: z.string(),
  x: z.number(), y: z.number(), width: z.number(), height: z.number(),
});
const answerSchema = z.object({ ok: z.literal(true), value: requestSchema });

export type PickerRequest = z.infer<typeof requestSchema>;

/** Runs in the agent's world of the page; rejects when the page is left or closed. */
type RunScript = (script: string, timeoutMs?: number) => Promise<unknown>;

/** A page may stand open for days before anybody opens a calendar in it. */
const waitingTimeMs = 7 * 24 * 60 * 60 * 1000;
const canTellWhetherOpen = CSS.supports("selector(:open)");

/**
 * Calendars, clocks and colours of a page. The browser in the host opens them in windows that are in no picture, so
 * the owner's own browser opens its own at the same place.
 */
export class PagePickers {
  readonly #surface: HTMLElement;
  readonly #runScript: RunScript;

  /** The surface's pixels are the page's. */
  constructor(surface: HTMLElement, runScript: RunScript) {
    this.#surface = surface;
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
  #open({ type, value, min, max, step, x, y, width, height }: PickerRequest): Promise<void> {
    const field = document.createElement("input");
    Object.assign(field, { type, min, max, step, value, className: "picker", ariaLabel: "Choose for the page" });
    Object.assign(field.style, { left: `${x}px`, top: `${y}px`, width: `${width}px`, height: `${height}px` });
    field.addEventListener("input", () => void this.#runScript(toPageScript(setPicked, [field.value])).catch(() => {}));
    this.#surface.append(field);
    field.focus({ preventScroll: true });

    return new Promise((resolve) => {
      const end = () => {
        clearInterval(watching);
        if (field.matches(":focus")) ((field.getRootNode() as ShadowRoot).host as HTMLElement).focus();
        field.remove();
        resolve();
      };
      const watching = setInterval(() => {
        if (canTellWhetherOpen && !field.matches(":open")) end();
      }, 100);
      field.addEventListener("blur", end);
      try {
        field.showPicker();
      } catch {
        end();
      }
    });
  }
}
