/** An element that can be used, as the page has it. */
interface PageElement {
  /**
   * Digits as text: the key in `__vyraElementMap` and the number after `#` in `line`.
   */
  id: string;
  /** #12 button "Save" */
  line: string;
  tagName: string;
  /**
   * At most 80 characters, on one line; "" when the element has no name at all.
   */
  label: string;
  href: string;
}

export interface NumberedElements {
  elements: PageElement[];
  /**
   * The highest number given so far. Passing it to the next call keeps new elements from getting a
   * number that was used before.
   */
  lastNumber: number;
  /** How many there are besides, further away from the view. */
  omitted: number;
}

/** What the readings leave for the scripts that act, in the agent's own world of the page. */
export interface PageWorld {
  /** The elements of the newest reading, by number. */
  __vyraElementMap?: Map<string, Element>;
  /**
   * Left behind by `numberElements`, so that later scripts can describe an element in the same way
   * and compare it.
   */
  daravorDescribe?: (element: Element) => Pick<PageElement, "tagName" | "label" | "href">;
  /** An element has its number for as long as it says the same: lists fill one element with ever other entries. */
  daravorNumbers?: WeakMap<Element, { id: string; identity: string }>;
  /** What the step at work has found. */
  daravorTarget?: Element;
}

/** Runs in the page: numbers what can be used there, on from `lastNumber`. */
export function numberElements(lastNumber: number, mostElements: number): NumberedElements {
  const world = globalThis as PageWorld;
  const usable = [
    "a[href]", "button", "input:not([type=hidden])", "select", "textarea", "summary", "[onclick]", "[tabindex]:not([tabindex='-1'])",
    "[contenteditable='']", "[contenteditable=true]", "[role=button]", "[role=link]", "[role=checkbox]", "[role=radio]", "[role=tab]",
    "[role=menuitem]", "[role=option]", "[role=switch]", "[role=combobox]", "[role=textbox]", "[role=searchbox]", "[role=slider]",
  ].join();
  // Looked up from the particular to the general, after an explicit `role`: a checkbox is found as
  // `input:checkbox`, while an email field has no entry of its own and falls back to `input`, a
  // textbox.
  const kinds: Record<string, string> = {
    a: "link", button: "button", summary: "button", select: "list", textarea: "textbox", input: "textbox",
    "input:button": "button", "input:submit": "button", "input:reset": "button", "input:image": "button",
    "input:checkbox": "checkbox", "input:radio": "radio", "input:range": "slider", "input:file": "file field",
  };
  const tidy = (text: string | null | undefined) => (text ?? "").replace(/\s+/g, " ").trim().slice(0, 80);
  const kindOf = (element: Element) => {
    const name = element.localName;
    return element.getAttribute("role") ?? kinds[`${name}:${(element as HTMLInputElement).type}`] ?? kinds[name] ?? "element";
  };

  const describe = (element: Element) => {
    const { labels, value, localName, innerText } = element as HTMLInputElement;
    const isField = /^(?:input|textarea|select)$/.test(localName);
    // A label may enclose its field, and a list's choices would then count as label text. They are
    // removed from a copy, so the page itself stays as it is.
    const fieldLabels = isField ? [...(labels ?? [])].map((label) => {
      const words = label.cloneNode(true) as Element;
      for (const inner of words.querySelectorAll("input, textarea, select")) inner.remove();
      return words.textContent;
    }) : [];
    // For a button that consists of an icon: the name may sit on something inside it.
    const inner = isField ? null : element.querySelector("[aria-label], img[alt]");
    // The first name that isn't empty wins. A field's value counts only when the field is a
    // button. What is typed into a text field therefore shows in its state and not in its label,
    // and the field keeps its number while it is being filled in.
    const names = [
      isField ? (kindOf(element) === "button" ? value : "") : innerText,
      element.getAttribute("aria-label"), fieldLabels.join(" "),
      ...["placeholder", "name", "title", "alt"].map((attribute) => element.getAttribute(attribute)),
      inner?.getAttribute("aria-label"), inner?.getAttribute("alt"),
    ];
    return { tagName: localName, label: names.map(tidy).find(Boolean) ?? "", href: element.getAttribute("href") ?? "" };
  };

  const stateOf = (element: Element) => {
    const { type, value, checked, disabled, autocomplete } = element as HTMLInputElement;
    const kind = kindOf(element);
    // For such fields the state says only `(filled)`. Besides the type, the autocomplete hint
    // decides, so a card field with `cc-number` is covered although its type is plain text.
    const isSecret = type === "password" || /password|one-time-code|cc-/.test(autocomplete ?? "");
    const states: string[] = [];
    if (element.localName === "select") {
      const { options, selectedOptions } = element as HTMLSelectElement;
      // Twelve choices at most, to keep the line short; "and more" tells that the list goes on.
      const choices = [...options].slice(0, 12).map((option) => `"${tidy(option.text)}"`);
      states.push(`= "${tidy(selectedOptions[0]?.text)}" of ${choices.join(", ")}${options.length > 12 ? " and more" : ""}`);
    } else if (type === "checkbox" || type === "radio") states.push(checked ? "(checked)" : "(not checked)");
    else if (/^(?:textbox|slider)$/.test(kind) && value) states.push(isSecret ? "(filled)" : `= "${tidy(value)}"`);
    for (const name of ["checked", "selected", "expanded"]) {
      if (element.getAttribute(`aria-${name}`) === "true") states.push(`(${name})`);
    }
    if (disabled || element.getAttribute("aria-disabled") === "true") states.push("(disabled)");
    return states.map((state) => ` ${state}`).join("");
  };

  const found: { element: Element; distance: number }[] = [];
  // Goes through shadow roots and frames too. `frameTop` is the top of the frame within the
  // outermost view: in a frame at 300, an element at 50 lies at 350. A frame from another origin
  // has no `contentDocument` and is passed over.
  const search = (root: Document | ShadowRoot, frameTop: number) => {
    for (const element of root.querySelectorAll("*")) {
      // Comes before the size test, because a host without a box of its own can still have visible
      // content in its shadow root.
      if (element.shadowRoot) search(element.shadowRoot, frameTop);
      const box = element.getBoundingClientRect();
      const frame = element.localName === "iframe" ? (element as HTMLIFrameElement).contentDocument : null;
      if (frame && element.checkVisibility()) search(frame, frameTop + box.top);
      if (box.width < 2 || box.height < 2) continue;
      // Many pages make buttons of anything: the hand above it gives them away.
      const isHandled = () => {
        const parent = element.parentElement;
        return parent !== null && getComputedStyle(element).cursor === "pointer" && getComputedStyle(parent).cursor !== "pointer";
      };
      // The cheap selector goes first; styles are computed only for elements that it misses. The
      // parent's cursor is compared since the hand is inherited, and otherwise each child of a
      // clickable box would count.
      if (!element.matches(usable) && !isHandled()) continue;
      if (!element.checkVisibility({ visibilityProperty: true })) continue;
      const top = frameTop + box.top;
      // Zero for what is at least partly in view. With a view 800 high, an element at 1000 is 200
      // away, and one at -150 with a height of 50 is 100 away.
      found.push({ element, distance: Math.max(-top - box.height, top - innerHeight, 0) });
    }
  };
  search(document, 0);

  // The numbers outlast a reading, and the weak map doesn't keep removed elements alive. The map
  // by number is made anew instead, so it holds just the elements of this reading.
  const numbers = (world.daravorNumbers ??= new WeakMap());
  const map = (world.__vyraElementMap = new Map<string, Element>());
  world.daravorDescribe = describe;
  const nearest = new Set(found.toSorted((one, other) => one.distance - other.distance).slice(0, mostElements));
  // Nearness decides who is kept, but the order stays that in which they were found, so the list
  // still follows the page.
  const elements = found.filter((entry) => nearest.has(entry));
  const numbered = elements.map(({ element }) => {
    const described = describe(element);
    const identity = JSON.stringify(described);
    let number = numbers.get(element);
    // With 12 as the last number, a link #5 that changes from "Ann" to "Ben" becomes #13, so an
    // old #5 can't hit the new entry. Unchanged elements keep theirs. State isn't part of the
    // identity, so ticking a checkbox doesn't renumber it.
    if (number?.identity !== identity) {
      lastNumber += 1;
      number = { id: String(lastNumber), identity };
      numbers.set(element, number);
    }
    map.set(number.id, element);
    return { ...described, id: number.id, line: `#${number.id} ${kindOf(element)} "${described.label}"${stateOf(element)}` };
  });
  return { elements: numbered, lastNumber, omitted: found.length - elements.length };
}
