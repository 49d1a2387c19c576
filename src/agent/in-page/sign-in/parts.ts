import { parentOf } from "../tree.ts";

/** Every element of the page, also in its closed parts and in the frames that it may look into. */
export function allElements(root: ParentNode = document): Element[] {
  return [...root.querySelectorAll("*")].flatMap((element) => {
    const frame = element.localName === "iframe" ? (element as HTMLIFrameElement).contentDocument : null;
    return [element, ...(element.shadowRoot ? allElements(element.shadowRoot) : []), ...(frame ? allElements(frame) : [])];
  });
}

export function buttonsIn(part: Node): Element[] {
  // A field may hide what is asked of its form.
  return [...(Element.prototype.querySelectorAll.call(part, "button, [type=submit]") as NodeListOf<Element>)];
}

export function isWithin(element: Element, selector: string): boolean {
  for (let node: Node | null = element; node; node = parentOf(node)) {
    if ("matches" in node && (node as Element).matches(selector)) return true;
  }
  return false;
}

/** Traps for robots can't. */
export function canBeSeen(element: Element): boolean {
  const { width, height, right, bottom } = element.getBoundingClientRect();
  const view = element.ownerDocument.defaultView ?? window;
  return width >= 8 && height >= 8 && right + view.scrollX > 0 && bottom + view.scrollY > 0
    && element.checkVisibility({ opacityProperty: true, visibilityProperty: true })
    && !isWithin(element, "[aria-hidden=true], [inert]") && !isCutOff(element);
}

function isCutOff(element: Element): boolean {
  let { position } = getComputedStyle(element);
  for (let holder = element.parentElement; holder && !holder.matches("body, html") && position !== "fixed"; holder = holder.parentElement) {
    const style = getComputedStyle(holder);
    // What has a place of its own is cut off only by what that place goes by.
    if (position === "absolute" && style.position === "static" && style.transform === "none") continue;
    const { width, height } = holder.getBoundingClientRect();
    if ((width < 8 || height < 8) && style.overflow !== "visible") return true;
    position = style.position;
  }
  return false;
}

/** What a button says. */
export function ownWords(element: Element): string {
  const { innerText, value, type } = element as HTMLInputElement;
  const own = element.localName === "input" && !/^(?:submit|button)$/.test(type) ? "" : innerText || value;
  return (own ?? "").replace(/\s+/g, " ").trim() || (element.getAttribute("aria-label") ?? "");
}

/** All that a field is called, also by its maker. */
export function allNames(element: Element): string {
  const names = ["aria-label", "name", "id", "placeholder", "autocomplete", "title"].map((name) => element.getAttribute(name));
  const labels = [...((element as HTMLInputElement).labels ?? [])].map(({ textContent }) => textContent);
  return [...names, ...labels].join(" ");
}
