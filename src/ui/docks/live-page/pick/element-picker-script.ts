import { toPageScript } from "#platform/page-script/to-page-script.ts";

/** What the live page tells of the element that the owner clicked. */
export interface PickedInPage {
  route: string;
  selector: string;
  tagName: string;
  textSnippet: string;
  dataVyraSource: string | null;
  /** "at <Component> (<file>:<line>)", where the page's framework names the file by itself. */
  debugOwnerStack: string | null;
  /** With which the framework made the element, and what is around it; innermost first. They name scripts as the page loads them. */
  creationStacks: string[];
  /** Innermost first. */
  fiberComponentNames: string[];
  dataTestId: string | null;
}

/** Lets the owner click an element of the page, and gives what it is; null when he thinks better of it. */
export const elementPickerScript = toPageScript(pickInPage, []);

/** Ends a picker that runs, as its Escape key does. */
export const endPickerScript = toPageScript(endPicker, []);

function endPicker(): void {
  (window as { __vyraElementPickerCleanup?: () => void }).__vyraElementPickerCleanup?.();
}

function pickInPage(): Promise<PickedInPage | null> {
  interface Instance {
    type?: unknown;
    return?: Instance | null;
    _debugSource?: { fileName?: string; lineNumber?: number } | null;
    _debugStack?: { stack?: string } | null;
  }
  const page = window as { __vyraElementPickerCleanup?: (() => void) | undefined };
  const mostSteps = 25;
  const mostNames = 8;
  const snippetLength = 120;
  const pressEvents = ["pointerdown", "mousedown", "pointerup", "mouseup"];

  function nameOf({ type }: Instance): string {
    const { displayName, name } = (typeof type === "function" || (typeof type === "object" && type) ? type : {}) as { displayName?: unknown; name?: unknown };
    const text = displayName || name;
    return typeof text === "string" ? text : "";
  }

  function readInstance(element: Element): Pick<PickedInPage, "debugOwnerStack" | "creationStacks" | "fiberComponentNames"> {
    const read = { debugOwnerStack: null as string | null, creationStacks: [] as string[], fiberComponentNames: [] as string[] };
    try {
      const key = Object.keys(element).find((name) => name.startsWith("__reactFiber$") || name.startsWith("__reactInternalInstance$"));
      let instance = key ? (element as unknown as Record<string, Instance | null | undefined>)[key] : null;
      for (let step = 0; instance && step < mostSteps; step += 1, instance = instance.return) {
        const name = nameOf(instance);
        const names = read.fiberComponentNames;
        if (/^[A-Z]/.test(name) && !names.includes(name) && names.length < mostNames) names.push(name);
        const source = instance._debugSource;
        if (source?.fileName) read.debugOwnerStack ??= `at ${name || "Component"} (${source.fileName}:${source.lineNumber || 1})`;
        const stack = instance._debugStack?.stack;
        if (typeof stack === "string") read.creationStacks.push(stack);
      }
    } catch {
      // What was read so far will do.
    }
    return read;
  }

  function describe(element: Element): PickedInPage {
    const tagName = element.tagName.toLowerCase() || "div";
    const testId = element.getAttribute("data-testid");
    const text = (element as HTMLElement).innerText || element.textContent;
    return {
      route: location.pathname || "/",
      selector: testId ? `[data-testid=${JSON.stringify(testId)}]` : element.id ? `${tagName}#${element.id}` : tagName,
      tagName,
      textSnippet: text.trim().slice(0, snippetLength),
      dataVyraSource: element.getAttribute("data-vyra-source"),
      dataTestId: testId,
      ...readInstance(element),
    };
  }

  /** Where the element is seen in this window, also from a frame in it. */
  function placeOf(element: Element): { x: number; y: number; width: number; height: number } {
    const { left, top, width, height } = element.getBoundingClientRect();
    let [x, y] = [left, top];
    for (let view = element.ownerDocument.defaultView; view && view !== window && view.frameElement; view = view.parent as typeof view) {
      const around = view.frameElement.getBoundingClientRect();
      x += around.left + view.frameElement.clientLeft;
      y += around.top + view.frameElement.clientTop;
    }
    return { x, y, width, height };
  }

  // The one that ran until now ends as if he had pressed Escape.
  try {
    page.__vyraElementPickerCleanup?.();
  } catch {
    // It belonged to the page itself, perhaps.
  }

  return new Promise((resolve) => {
    const box = document.createElement("div");
    Object.assign(box.style, {
      position: "fixed", left: "0", top: "0", width: "0", height: "0", zIndex: "2147483647", pointerEvents: "none", boxSizing: "border-box",
      border: "2px solid #fde68a", background: "rgba(253, 230, 138, 0.18)",
    });
    document.documentElement.append(box);
    const listened = new Set<Document>();

    function listenIn(target: Document | null | undefined): void {
      if (!target || listened.has(target)) return;
      listened.add(target);
      target.addEventListener("pointermove", follow, true);
      target.addEventListener("click", choose, true);
      target.addEventListener("keydown", cancel, true);
      target.addEventListener("load", listenInFrames, true);
      for (const type of pressEvents) target.addEventListener(type, holdBack, true);
      for (const frame of target.querySelectorAll("iframe")) listenIn(frame.contentDocument);
    }

    function listenInFrames(): void {
      for (const target of [...listened]) for (const frame of target.querySelectorAll("iframe")) listenIn(frame.contentDocument);
    }

    function end(picked: PickedInPage | null): void {
      for (const target of listened) {
        target.removeEventListener("pointermove", follow, true);
        target.removeEventListener("click", choose, true);
        target.removeEventListener("keydown", cancel, true);
        target.removeEventListener("load", listenInFrames, true);
        for (const type of pressEvents) target.removeEventListener(type, holdBack, true);
      }
      box.remove();
      page.__vyraElementPickerCleanup = undefined;
      resolve(picked);
    }

    function elementAt(event: Event): Element | null {
      const [first] = event.composedPath();
      return first && (first as Node).nodeType === 1 && first !== box ? (first as Element) : null;
    }

    function follow(event: Event): void {
      const element = elementAt(event);
      if (!element) return;
      const { x, y, width, height } = placeOf(element);
      Object.assign(box.style, { left: `${x}px`, top: `${y}px`, width: `${width}px`, height: `${height}px` });
    }

    // The page presses its own buttons too, as a slide show does: none of that is the owner's.
    function holdBack(event: Event): void {
      if (!event.isTrusted) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      // A button that is switched off gets no click.
      if (event.type === "pointerup" && elementAt(event)?.closest(":disabled")) choose(event);
    }

    function choose(event: Event): void {
      if (!event.isTrusted) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      const element = elementAt(event);
      if (element) end(describe(element));
    }

    function cancel(event: KeyboardEvent): void {
      if (event.key !== "Escape") return;
      event.preventDefault();
      event.stopImmediatePropagation();
      end(null);
    }

    page.__vyraElementPickerCleanup = () => end(null);
    listenIn(document);
  });
}
