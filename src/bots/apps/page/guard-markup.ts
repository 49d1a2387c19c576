/**
 * Runs in an app's page, before any script of its own. Most pages draw what they keep as markup, and a customer's letter may hold some that acts:
 * of that, only what the page's own `source` has written gets in.
 */
export function guardMarkup(source: string): void {
  const { apply } = Reflect;
  const setterOf = (owner: object) => Object.getOwnPropertyDescriptor(owner, "innerHTML")?.set as (html: string) => void;
  const write = setterOf(Element.prototype);
  const read = Object.getOwnPropertyDescriptor(Element.prototype, "innerHTML")?.get as () => string;
  const flat = (code: string) => code.replace(/\\(?=["'`])/g, "").replace(/\s+/g, " ").trim();
  const own = flat(source);
  const acting = /\bon[a-z]+\s*=|script|&/i;
  /** Where scripts run, these hold other elements than where they are read here. */
  const readOtherwise = /<(\/?)(?:noscript|noembed|noframes|plaintext|xmp)\b/gi;
  const literal = /'(?:[^'\\]|\\.)*'|"(?:[^"\\]|\\.)*"|`[^`$]*`/g;
  const plainCall = /^(?:return )?([\w$.]+)\((?:[\s\d.,:{}[\]-]|\b(?:this|event|true|false|null|undefined)\b(?:\.\w+)*|[\w$]+(?=\s*:))*\)$/;

  /** `remove('t7')` in a row, where the page has written `onclick="remove('${id}')"`. */
  function isOwnCall(name: string, code: string): boolean {
    const texts = code.match(literal) ?? [];
    let text = 0;
    return code.replace(literal, "0").split(";").map((part) => part.trim()).filter(Boolean).every((call) => {
      const called = plainCall.exec(call)?.[1];
      if (!called) return false;
      const first = texts[text] ?? "";
      text += call.match(/\b0\b/g)?.length ?? 0;
      // The first thing that it says to the studio is the list that it changes.
      const begins = `${called}(${/^daraVorDb\b/.test(called) ? first : ""}`;
      const inHandler = new RegExp(`\\b${name}\\s*=\\s*["'\`]?[^<>]{0,300}$`, "i");
      for (let at = own.indexOf(begins); at >= 0; at = own.indexOf(begins, at + 1)) if (inHandler.test(own.slice(Math.max(0, at - 320), at))) return true;
      return false;
    });
  }

  function mayStand(name: string, value: string): boolean {
    if (/^on/i.test(name)) return own.includes(`${name}="${flat(value)}"`) || own.includes(`${name}='${flat(value)}'`) || isOwnCall(name, flat(value));
    // eslint-disable-next-line no-control-regex -- browsers pass over them, too
    return !value.replace(/[\s\u0000-\u001f]/g, "").toLowerCase().includes("javascript:") || own.includes(flat(value));
  }

  function clean(html: string): string {
    if (!acting.test(html)) return html;
    const safe = html.replace(readOtherwise, "<$1span");
    const template = document.createElement("template");
    apply(write, template, [safe]);
    return takeOut(template.content) ? (apply(read, template, []) as string) : safe;
  }

  /** Whether there was anything. */
  function takeOut(part: DocumentFragment): boolean {
    let isChanged = false;
    for (const element of part.querySelectorAll("*")) {
      if (element instanceof HTMLTemplateElement && takeOut(element.content)) isChanged = true;
      if (element.localName === "script" && !own.includes(flat(element.textContent ?? ""))) {
        element.remove();
        isChanged = true;
      }
      for (const { name, value } of [...element.attributes]) {
        if (mayStand(name, value)) continue;
        element.removeAttribute(name);
        isChanged = true;
      }
    }
    return isChanged;
  }

  for (const [owner, name] of [[Element.prototype, "innerHTML"], [Element.prototype, "outerHTML"], [ShadowRoot.prototype, "innerHTML"]] as const) {
    const { set, ...rest } = Object.getOwnPropertyDescriptor(owner, name) as PropertyDescriptor & { set: (html: string) => void };
    Object.defineProperty(owner, name, { ...rest, set(html: unknown) { apply(set, this, [html === null ? "" : clean(String(html))]); } });
  }
  const takers: [owner: object | undefined, name: string, at: number][] = [
    [Element.prototype, "insertAdjacentHTML", 1], [Element.prototype, "setHTMLUnsafe", 0], [ShadowRoot.prototype, "setHTMLUnsafe", 0],
    [Document.prototype, "write", 0], [Document.prototype, "writeln", 0], [Document, "parseHTMLUnsafe", 0],
    [Range.prototype, "createContextualFragment", 0], [DOMParser.prototype, "parseFromString", 0],
  ];
  for (const [owner, name, at] of takers) {
    const take = owner && (Reflect.get(owner, name) as ((...given: unknown[]) => unknown) | undefined);
    if (!take) continue;
    Reflect.set(owner, name, function (this: unknown, ...given: unknown[]) {
      // A document is written in as many parts as one likes.
      const parts = name.startsWith("write") ? [given.map(String).join("")] : given;
      return apply(take, this, parts.map((part, index) => (index === at ? clean(String(part)) : part)));
    });
  }
}
