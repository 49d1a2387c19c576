import type { PageKit, PageWorld } from "./page-world.ts";

/** Runs in the page, before the other scripts of a reading. */
export function equipPage(): void {
  const world = globalThis as PageWorld;
  const kinds: Record<string, string> = {
    a: "link", button: "button", summary: "button", select: "list", textarea: "textbox", input: "textbox",
    "input:button": "button", "input:submit": "button", "input:reset": "button", "input:image": "button",
    "input:checkbox": "checkbox", "input:radio": "radio", "input:range": "slider", "input:file": "file field",
  };
  const secretWords =
    /\b(?:pass ?(?:word|wd|code|phrase)|pwd|one ?time|otp|totp|2fa|mfa|pin|cvv|cvc|csc|(?:verification|security|auth|authentication|login|sms) ?code)\b/i;
  const seenSecrets = (world.daravorSecrets ??= new WeakSet());

  const tidy: PageKit["tidy"] = (text) => (text ?? "").replace(/\s+/g, " ").trim().slice(0, 80);
  // A field named "parentNode" hides its form's own.
  const parentOf: PageKit["parentOf"] = (node) => (node instanceof ShadowRoot ? node.host : (Reflect.get(Node.prototype, "parentNode", node) as Node | null));
  const contains: PageKit["contains"] = (around, node) => {
    for (let inner = node; inner; inner = parentOf(inner)) if (inner === around) return true;
    return false;
  };
  const isField = (element: Element) => /^(?:input|textarea|select)$/.test(element.localName);
  const isEditor = (element: Element) => !isField(element) && (element as HTMLElement).isContentEditable;

  const kindOf: PageKit["kindOf"] = (element) => {
    const name = element.localName;
    const role = element.getAttribute("role");
    if (name === "label") {
      const { control } = element as HTMLLabelElement;
      return control ? kindOf(control) : "element";
    }
    if (role && role !== "presentation" && role !== "none") return role;
    return kinds[`${name}:${(element as HTMLInputElement).type}`] ?? kinds[name] ?? (isEditor(element) ? "textbox" : "element");
  };

  const wordsOfLabels = (element: Element) => {
    const root = element.getRootNode() as Document | ShadowRoot;
    const ids = (element.getAttribute("aria-labelledby") ?? "").split(/\s+/).filter(Boolean);
    const named = ids.map((id) => root.querySelector(`#${CSS.escape(id)}`)?.textContent ?? "");
    const labels = [...((element as HTMLInputElement).labels ?? [])].map((label) => {
      const words = label.cloneNode(true) as Element;
      for (const inner of words.querySelectorAll("input, textarea, select")) inner.remove();
      return words.textContent ?? "";
    });
    return [named.join(" "), element.getAttribute("aria-label"), labels.join(" ")];
  };

  const describe: PageKit["describe"] = (element) => {
    const { localName, value, innerText } = element as HTMLInputElement;
    // What stands in a field is its value, no name, and so is the "On" of a switch.
    const hasValue = isField(element) || isEditor(element) || /^(?:combobox|switch)$/.test(kindOf(element));
    const shown = hasValue ? "" : (innerText ?? element.textContent);
    const inner = hasValue ? null : element.querySelector("[aria-label], img[alt]:not([alt='']), svg > title");
    const names = [
      // "›" and "14" say less than what the page calls them for those who can't see them: "Next month", "January 14".
      kindOf(element) === "button" && localName === "input" ? value : /\p{L}/u.test(shown ?? "") ? shown : "",
      ...wordsOfLabels(element),
      /\p{N}/u.test(shown ?? "") ? shown : "",
      ...["placeholder", "aria-placeholder", "data-placeholder"].map((name) => element.getAttribute(name)),
      world.daravorFields?.nameAround(element),
      ...["name", "title", "alt"].map((name) => element.getAttribute(name)),
      inner?.getAttribute("aria-label"), inner?.getAttribute("alt"), inner?.textContent,
      element.getAttribute("data-testid"), isField(element) || isEditor(element) ? "" : innerText,
      // "close-button" says more than nothing.
      /^[a-z][a-z_-]{2,40}$/i.exec(element.id)?.[0],
    ];
    return { tagName: localName, label: names.map(tidy).find(Boolean) ?? "", href: element.getAttribute("href") ?? "" };
  };

  const isSecret: PageKit["isSecret"] = (element) => {
    if (!/^(?:input|textarea)$/.test(element.localName)) return false;
    const { type, maxLength } = element as HTMLInputElement;
    if (/^(?:button|submit|reset|image|checkbox|radio|range|file)$/.test(type)) return false;
    const names = ["name", "id", "placeholder", "data-testid"].map((name) => element.getAttribute(name) ?? "");
    const words = [...names, ...wordsOfLabels(element)].join(" ").replace(/([a-z])([A-Z0-9])/g, "$1 $2").replace(/[_\W]+/g, " ");
    const isHidden = type === "password" || getComputedStyle(element).getPropertyValue("-webkit-text-security") !== "none";
    const isOne = isHidden || seenSecrets.has(element) || maxLength === 1 || secretWords.test(words)
      || /password|one-time-code|cc-/.test(element.getAttribute("autocomplete") ?? "");
    if (isOne) seenSecrets.add(element);
    return isOne;
  };

  const withoutPassing: PageKit["withoutPassing"] = (text) => {
    // Times and prices.
    const passing = /\d+(?::\d\d)+|\b\d+ ?(?:s|m|h|d|secs?|seconds?|mins?|minutes?|hours?|days?)\b|[$€£] ?\d[\d.,]*|\d[\d.,]* ?[$€£%]|\d+[.,]\d+/g;
    return text.replace(passing, "").replace(/\s+/g, " ").trim();
  };
  const lastingWords: PageKit["lastingWords"] = (element) => {
    return withoutPassing(((element as HTMLElement).innerText ?? element.textContent ?? "").slice(0, 400));
  };

  const coverOf: PageKit["coverOf"] = (element) => {
    // Between the lines of a link lies other text.
    const line = [...element.getClientRects()].find(({ width, height }) => width > 0 && height > 0);
    const { left, right, top, bottom } = line ?? element.getBoundingClientRect();
    const x = (Math.max(left, 0) + Math.min(right, innerWidth)) / 2;
    const y = (Math.max(top, 0) + Math.min(bottom, innerHeight)) / 2;
    const hit = (element.getRootNode() as Document | ShadowRoot).elementFromPoint(x, y);
    const labels = [...((element as HTMLInputElement).labels ?? [])];
    return !hit || contains(element, hit) || contains(hit, element) || labels.some((label) => contains(label, hit)) ? null : hit;
  };

  const reportFilledIn: PageKit["reportFilledIn"] = (field) => {
    if (world.daravorHands) world.daravorHands.haveFilledIn = true;
    // Once the script's answer is on its way: the page may go elsewhere at once, or ask something and stand still.
    setTimeout(() => {
      for (const type of ["input", "change"]) field.dispatchEvent(new Event(type, { bubbles: true, composed: type === "input" }));
    }, 50);
  };

  world.daravorKit = { tidy, parentOf, contains, kindOf, describe, isSecret, withoutPassing, lastingWords, coverOf, reportFilledIn };
}
