/*
 * Puts a kit of helpers on the page's global object, where scripts that run later find them. They
 * tell what kind of control an element is, what to call it, whether it takes a secret, and what
 * lies over it. The most involved is describe, which tries shown words, labels, placeholders and
 * other attributes in turn and asks nameOfSign when all are empty. Measured boxes are kept until
 * the next run, while the set of secret fields is carried over from run to run.
 */
import type { PageKit, PageWorld } from "./page-world.ts";

/** Runs in the page, before the other scripts of a reading. */
export function equipPage(): void {
  const world = globalThis as PageWorld;
  const kinds: Record<string, string> = {
    a: "link", button: "button", summary: "button", select: "list", textarea: "textbox", input: "textbox",
    "input:button": "button", "input:submit": "button", "input:reset": "button", "input:image": "button",
    "input:checkbox": "checkbox", "input:radio": "radio", "input:range": "slider", "input:file": "file field",
  };
  // In English, German, French, Spanish, Italian, Portuguese and Dutch.
  const secretWords = new RegExp(
    "(?<![\\p{L}\\p{N}])(?:pass ?(?:word|wd|code|phrase)|pwd|one ?time|otp|totp|2fa|mfa|pin|cvv|cvc|csc|(?:verification|security|auth|authentication|login|sms) ?code|"
      + "passwort|kennwort|geheimzahl|tan|(?:sicherheits|bestätigungs|verifizierungs|einmal|zugangs|anmelde) ?code|(?:karten)?prüf(?:ziffer|nummer)|"
      + "mot de passe|mdp|code de (?:vérification|sécurité)|contraseña|senha|código de (?:verifica(?:ción|ção)|seguridad|segurança|acceso)|"
      + "codice di (?:verifica|sicurezza)|wachtwoord|(?:verificatie|beveiligings)code)(?![\\p{L}\\p{N}])",
    "iu",
  );
  // An earlier set is kept, so a field once found secret stays so when the page turns its type
  // from password to text to show what was typed.
  const seenSecrets = (world.daravorSecrets ??= new WeakSet());

  // A new map for each run: a box is measured once and then reused, so after the page has moved,
  // old places are given until equipPage runs again.
  world.daravorBoxes = new Map();
  const boxOf: PageKit["boxOf"] = (element) => {
    let box = world.daravorBoxes?.get(element);
    if (!box) world.daravorBoxes?.set(element, (box = element.getBoundingClientRect()));
    return box ?? element.getBoundingClientRect();
  };
  // Nobody sees the signs at which long words may break, and those of icon fonts have no meaning as letters.
  const tidy: PageKit["tidy"] = (text) => (text ?? "").replace(/[\u00ad\u200b]/g, "").replace(/[\s\p{Co}]+/gu, " ").trim().slice(0, 80);
  // A field named "parentNode" hides its form's own.
  const parentOf: PageKit["parentOf"] = (node) => (node instanceof ShadowRoot ? node.host : (Reflect.get(Node.prototype, "parentNode", node) as Node | null));
  // Climbs with parentOf and so gets from a shadow root to its host, where the browser's own
  // contains would stop. An element contains itself.
  const contains: PageKit["contains"] = (around, node) => {
    for (let inner = node; inner; inner = parentOf(inner)) if (inner === around) return true;
    return false;
  };
  const isField = (element: Element) => /^(?:input|textarea|select)$/.test(element.localName);
  const isEditor = (element: Element) => !isField(element) && (element as HTMLElement).isContentEditable;

  const kindOf: PageKit["kindOf"] = (element) => {
    const name = element.localName;
    const role = element.getAttribute("role");
    // A label counts as what it operates: one for a checkbox is a checkbox.
    if (name === "label") {
      const { control } = element as HTMLLabelElement;
      return control ? kindOf(control) : "element";
    }
    if (role && role !== "presentation" && role !== "none") return role;
    // The type is looked up before the tag: an input of type "submit" is a button, while "email"
    // has no entry and falls back to "input", a textbox.
    return kinds[`${name}:${(element as HTMLInputElement).type}`] ?? kinds[name] ?? (isEditor(element) ? "textbox" : "element");
  };

  const isSign: PageKit["isSign"] = (element) => {
    return /icon|symbol/i.test(element.getAttribute("class") ?? "") && /icon|symbol|awesome/i.test(getComputedStyle(element).fontFamily);
  };
  const areApart: PageKit["areApart"] = (one, other) => {
    const touching = one.data.trimEnd().slice(-1) + other.data.trimStart().charAt(0);
    if (/\s$/.test(one.data) || /^\s/.test(other.data)) return true;
    // A count often stands in a part of its own, right behind the name: "Inbox" and "3" are no "Inbox3".
    if (/\p{L}\d|\d\p{L}/u.test(touching)) return one.parentNode !== other.parentNode;
    // Beside a bracket or a dash nothing needs parting. Two letters or two digits may be one word
    // in two nodes, so their places decide.
    if (!/[\p{L}\p{N}]{2}/u.test(touching)) return false;
    const boxOf = (text: Text, from: number) => {
      const range = document.createRange();
      range.setStart(text, from);
      range.setEnd(text, from + 1);
      return range.getBoundingClientRect();
    };
    // The last letter of one and the first of the other: a gap of more than 1.5 pixels, or a start
    // farther left, as on a new line, parts them.
    const [before, after] = [boxOf(one, one.length - 1), boxOf(other, 0)];
    return after.left - before.right > 1.5 || after.left < before.left;
  };
  /** Words that only some room keeps apart are several. */
  const withRoom = (text: string, element: Element, unread = "select, textarea") => {
    if (element.childElementCount === 0 || text.length > 300) return text;
    const nodes = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
    // Words move from left to read, node by node. For "InboxNew" from the nodes "Inbox" and "New",
    // read becomes "Inbox", then "New" is found at 0 and, if areApart says so, gets a space before
    // it: "Inbox New".
    let [read, left] = ["", text];
    let before: Text | null = null;
    while (nodes.nextNode()) {
      const node = nodes.currentNode as Text;
      const words = node.data.trim();
      const start = words && !node.parentElement?.closest(unread) ? left.indexOf(words) : -1;
      // Words that the remaining text lacks, such as hidden ones, are passed over without using up
      // any of it.
      if (start < 0) continue;
      read += `${left.slice(0, start)}${start === 0 && before && areApart(before, node) ? " " : ""}${words}`;
      left = left.slice(start + words.length);
      before = node;
    }
    return read + left;
  };
  const wordsOfLabels = (element: Element) => {
    const root = element.getRootNode() as Document | ShadowRoot;
    const ids = (element.getAttribute("aria-labelledby") ?? "").split(/\s+/).filter(Boolean);
    const named = ids.map((id) => root.querySelector(`#${CSS.escape(id)}`)?.textContent ?? "");
    const labels = [...((element as HTMLInputElement).labels ?? [])].map((label) => {
      // Fields are taken out of a copy, so the page stays as it is and the options of a list
      // inside the label don't become part of the name. withRoom still gets the real label, as a
      // copy outside the page has no places to measure.
      const words = label.cloneNode(true) as Element;
      for (const inner of words.querySelectorAll("input, textarea, select")) inner.remove();
      return withRoom(words.textContent ?? "", label);
    });
    return [named.join(" "), element.getAttribute("aria-label"), labels.join(" ")];
  };

  /** Also those that nobody sees, or that stand in the closed inside of an element. */
  const allWords = (node: Node): string => {
    if (node.nodeType === Node.TEXT_NODE) return (node as Text).data;
    if (/^(?:script|style|template|noscript|select)$/.test((node as Element).localName)) return "";
    return [...((node as Element).shadowRoot?.childNodes ?? []), ...node.childNodes].map(allWords).join(" ");
  };
  /** What its maker calls a sign that has no words: "fa-trash", "#icon-trash", "/img/trash.png", "?_task=trash". */
  const makersName = (element: Element) => {
    const parts = [element, ...[...element.querySelectorAll('use, img, svg, i, span, [class*="icon" i]')].slice(0, 6)];
    const sources = parts.map((part) => {
      const source = part.getAttribute("src") ?? (part.localName === "use" ? (part.getAttribute("href") ?? part.getAttribute("xlink:href")) : "");
      return /(?:^|[#/])([^#/.?]+)(?:\.\w+)?$/.exec(source ?? "")?.[1];
    });
    const classes = parts.flatMap((part) => [...part.classList]);
    const signs = classes.map((name) => /^(?:fa[bdlrs]?|bi|la|mdi|pi|ri|ti|lucide|feather|octicon|[a-z-]*icons?)-([a-z][a-z-]+)$/.exec(name)?.[1]);
    // One that nothing else has is no matter of looks.
    const own = element.classList.length > 3 ? [] : [...element.classList].filter((name) => document.getElementsByClassName(name).length === 1);
    // The last piece of the address, if it has a letter: "/mail/inbox/" gives "inbox".
    const path = /(?:^|[/=])([^/=?&#]*\p{L}[^/=?&#]*)\/?$/u.exec(element.getAttribute("href") ?? "")?.[1];
    const general = /^(?:(?:btn|button|icon|link|nav|menu|item|svg|js|primary|secondary|active|selected)(?:$| ))+/i;
    const names = [...sources, ...signs, ...own, path].flatMap((name) => {
      const words = (name ?? "").replace(/[-_]+/g, " ").trim();
      // "btn-primary-save" becomes "save". A sign made up of general words alone, as "link" from
      // "fa-link", is kept whole as a second choice.
      return [words.replace(general, ""), signs.includes(name) ? words : ""];
    });
    return names.find((name) => /^\p{L}{3,}(?: [\p{L}\d]+)*$/u.test(name));
  };

  /** What stands before a field that has no name of its own, unless that belongs to another one. */
  const wordsBefore = (field: Element) => {
    // Hidden inputs and fields that lie wholly beyond the left edge don't count as other fields.
    const isOther = (part: Element) => part.matches("input:not([type=hidden]), textarea, select") && boxOf(part).right > 0;
    for (let [part, height]: [Node | null, number] = [field, 0]; part && height < 6; part = parentOf(part), height += 1) {
      // Goes backwards from the field, then from its parents, up to six levels. The nearest words
      // with a letter decide, even if they are too long to be a name; a lone "*" or ":" is passed
      // over.
      for (let before = part.previousSibling; before; before = before.previousSibling) {
        if (before instanceof Element && [before, ...before.querySelectorAll("*")].some(isOther)) return "";
        const words = before instanceof Element && before.matches("script, style") ? "" : tidy(before.textContent);
        if (/\p{L}/u.test(words)) return words.length < 60 && ((before as Partial<Element>).childElementCount ?? 0) < 2 ? words : "";
      }
    }
    return "";
  };
  const nameOfSign = (element: Element, hasValue: boolean) => {
    // "close-button" says more than nothing.
    const id = /^[a-z][a-z_-]{2,40}$/i.exec(element.id)?.[0] ?? "";
    // For fields and editors the content is left out here too, since it would pass a typed value
    // off as a name.
    if (hasValue) return id || (isField(element) ? wordsBefore(element) : "");
    const hidden = allWords(element).replace(/\s+/g, " ").trim();
    // Two letters in a row are asked for, so a single character that an icon font draws gives no
    // name.
    const drawn = ["::before", "::after"].map((part) => /^"(.*\p{L}{2}.*)"$/u.exec(getComputedStyle(element, part).content)?.[1]);
    // What is longer is no name, but what the button opens.
    const isName = hidden.length <= 60 && /[\p{L}\p{N}]/u.test(hidden);
    return [isName ? hidden : "", ...drawn, id, makersName(element)].find(Boolean) ?? "";
  };

  const describe: PageKit["describe"] = (element) => {
    const { localName, value, innerText } = element as HTMLInputElement;
    // What stands in a field is its value, no name, and so is the "On" of a switch.
    const hasValue = isField(element) || isEditor(element) || /^(?:combobox|switch)$/.test(kindOf(element));
    const words = hasValue ? "" : withRoom(innerText ?? element.textContent ?? "", element);
    // Some fonts draw the word "delete" as a bin.
    const signs = words && element.childElementCount > 0 ? [...element.querySelectorAll('[class*="icon" i], [class*="symbol" i]')].filter(isSign) : [];
    const shown = signs.reduce((rest, sign) => rest.replace(sign.textContent ?? "", " "), words);
    const inner = hasValue ? null : element.querySelector("[aria-label], img[alt]:not([alt='']), svg > title, [title]:not([title=''])");
    // The first that isn't empty wins, so the order matters. "14" has no letter and leaves the
    // first place empty; a label "January 14" then wins, and without one the number itself
    // follows. A bare "›" comes back only at the very end.
    const names = [
      // "›" and "14" say less than what the page calls them for those who can't see them: "Next month", "January 14".
      kindOf(element) === "button" && localName === "input" ? value : /\p{L}/u.test(shown ?? "") ? shown : "",
      ...wordsOfLabels(element),
      /\p{N}/u.test(shown ?? "") ? shown : "",
      ...["placeholder", "aria-placeholder", "data-placeholder"].map((name) => element.getAttribute(name)),
      world.daravorFields?.nameAround(element),
      ...["title", "name", "alt", "data-tooltip", "data-original-title"].map((name) => element.getAttribute(name)),
      ...["aria-label", "alt", "title"].map((name) => inner?.getAttribute(name)), inner?.textContent,
      element.getAttribute("data-testid"), isField(element) || isEditor(element) ? "" : innerText,
    ];
    const label = names.map(tidy).find(Boolean) ?? tidy(nameOfSign(element, hasValue));
    return { tagName: localName, label, href: element.getAttribute("href") ?? "" };
  };

  const isSecret: PageKit["isSecret"] = (element) => {
    if (!/^(?:input|textarea)$/.test(element.localName)) return false;
    const { type, maxLength } = element as HTMLInputElement;
    if (/^(?:button|submit|reset|image|checkbox|radio|range|file)$/.test(type)) return false;
    const names = ["name", "id", "placeholder", "data-testid"].map((name) => element.getAttribute(name) ?? "");
    // Names are split into words because secretWords wants no letter or digit beside a match:
    // "loginPin2" becomes "login Pin 2" and matches "pin", while "shipping" doesn't.
    const words = [...names, ...wordsOfLabels(element)].join(" ").replace(/([a-z])([A-Z0-9])/g, "$1 $2").replace(/[^\p{L}\p{N}]+/gu, " ");
    const isHidden = type === "password" || getComputedStyle(element).getPropertyValue("-webkit-text-security") !== "none";
    // A field for a single character is typical of codes that are typed digit by digit into a row
    // of boxes.
    const isOne = isHidden || seenSecrets.has(element) || maxLength === 1 || secretWords.test(words)
      || /password|one-time-code|cc-/.test(element.getAttribute("autocomplete") ?? "");
    if (isOne) seenSecrets.add(element);
    return isOne;
  };

  // What changes by itself goes, so that "Offer ends in 12:30" and "Offer ends in 12:29" both give
  // "Offer ends in". Plain counts, as in "5 left", stay.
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
    // The middle of what is in view: from -50 to 150 the point is 75, not 50. Points outside the
    // window would hit nothing.
    const x = (Math.max(left, 0) + Math.min(right, innerWidth)) / 2;
    const y = (Math.max(top, 0) + Math.min(bottom, innerHeight)) / 2;
    const hit = (element.getRootNode() as Document | ShadowRoot).elementFromPoint(x, y);
    const labels = [...((element as HTMLInputElement).labels ?? [])];
    // Null means that no cover was found, also when the point hits nothing. Parts of the element,
    // what it lies in, and its labels are no cover.
    return !hit || contains(element, hit) || contains(hit, element) || labels.some((label) => contains(label, hit)) ? null : hit;
  };

  const reportFilledIn: PageKit["reportFilledIn"] = (field) => {
    if (world.daravorHands) Object.assign(world.daravorHands, { haveFilledIn: true, touchedAt: performance.now() });
    // Once the script's answer is on its way: the page may go elsewhere at once, or ask something and stand still.
    setTimeout(() => {
      // As when someone types: input comes before change, and input alone leaves a shadow root.
      for (const type of ["input", "change"]) field.dispatchEvent(new Event(type, { bubbles: true, composed: type === "input" }));
    }, 50);
  };

  world.daravorKit = { boxOf, tidy, parentOf, contains, kindOf, describe, isSign, areApart, isSecret, withoutPassing, lastingWords, coverOf, reportFilledIn };
}
