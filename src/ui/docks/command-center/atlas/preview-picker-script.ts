import { oneLine } from "#common/text/one-line.ts";
import { shorten } from "#common/text/shorten.ts";
import { toPageScript } from "#platform/page-script/to-page-script.ts";

const prefix = "__DARAVOR_PICKED_EL__:";
const longestSummary = 200;

type PickingWindow = Window & { __vyraPickCleanup?: (() => void) | undefined };

/** Marks the element under the pointer until one is clicked, which the page then tells in its console. */
export const startPickerScript = toPageScript(startPicker, [prefix]);

export const endPickerScript = toPageScript(() => (window as PickingWindow).__vyraPickCleanup?.(), []);

/** The picked element, from what a page has written to its console; null for any other line. */
export function pickedElementIn(message: string): string | null {
  if (!message.startsWith(prefix)) return null;
  // Any page can write such a line, and whatever it likes into it.
  return shorten(oneLine(message.slice(prefix.length)), longestSummary) || null;
}

function startPicker(linePrefix: string): void {
  const page = window as PickingWindow;
  page.__vyraPickCleanup?.();
  const box = document.createElement("div");
  box.id = "__vyra_pick_hl";
  box.style.cssText =
    "position:fixed;z-index:2147483647;pointer-events:none;box-sizing:border-box;border:2px solid #fde68a;" +
    "background:rgb(253 230 138 / 0.18);border-radius:4px;transition:all 60ms ease-out";
  document.documentElement.append(box);

  const describe = (element: Element): string => {
    const names = element.getAttribute("class")?.split(/\s+/).filter(Boolean).slice(0, 3) ?? [];
    const sign = [element.tagName.toLowerCase() || "div", element.id && `#${element.id}`, ...names.map((name) => `.${name}`)].join("");
    const visibleText = element instanceof HTMLElement ? element.innerText : element.textContent;
    const text = (visibleText?.trim() || element.getAttribute("aria-label") || "").replace(/\s+/g, " ").trim().slice(0, 60);
    return text ? `<${sign}> "${text}"` : `<${sign}>`;
  };
  const follow = ({ target }: MouseEvent) => {
    if (!(target instanceof Element)) return;
    const { left, top, width, height } = target.getBoundingClientRect();
    Object.assign(box.style, { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` });
  };
  const pick = (event: MouseEvent) => {
    // The page presses its own buttons too, as a slide show does.
    if (!event.isTrusted) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (event.target instanceof Element) console.log(linePrefix + describe(event.target));
    end();
  };
  const end = () => {
    box.remove();
    window.removeEventListener("mousemove", follow, true);
    window.removeEventListener("click", pick, true);
    page.__vyraPickCleanup = undefined;
  };
  window.addEventListener("mousemove", follow, true);
  window.addEventListener("click", pick, true);
  page.__vyraPickCleanup = end;
}
