import type { PageWorld } from "../snapshot/page-scripts/page-world.ts";

/** What a step does to an element. */
export type Press = "click" | "fill" | "choose" | "submit" | "enter" | "space";

export interface PressedElement {
  /** Its number, "" when the last reading gave it none. */
  id: string;
  /** What the page calls it. */
  label: string;
  /** All that is written on the button that is pressed in the end: for a form, the one that sends it. "" for none. */
  button: string;
  /** What stands around it, as in a row of clients: many of them have the same buttons. */
  beside: string;
  /** Where that button leads if it is a link to another host, else "". */
  href: string;
  /** The same for any link. */
  address: string;
  isSecretField: boolean;
  isPasswordField: boolean;
  /** "unread" until the page was asked. */
  use: "unread" | "link" | "form" | "other";
  /** What stands around it, as the page shows it. */
  surroundings: {
    /** All words of its form or dialog; "" for none. */
    formText: string;
    /** Its form or dialog takes a card or a bank account. */
    hasPaymentFields: boolean;
    /** Also without a form: where the button stands, a card is asked for, or one that the site has kept is shown with a price. */
    showsCard: boolean;
    /** It sends its form. */
    isSender: boolean;
    /** Its form or dialog shows something that the agent has filled in. */
    isFilledIn: boolean;
    /** What stands in the fields around it, and what is chosen there, one a line. No secrets. */
    entries: string;
    /** The lines with a price that stand next to it, however far away. */
    prices: string;
  };
}

/**
 * Runs in a document that was read. The element is the one with the number, or with "focus" the one that takes the keys,
 * else what `findTarget` has found. Where the focus lies in a frame, it gives the frame's place in the way there. Null for
 * no element. Fails where the focus is out of reach.
 */
export function readPressed(press: Press, number: string): PressedElement | { frame: number } | null {
  const world = globalThis as PageWorld;
  const { daravorKit: kit, daravorTarget, daravorFrames = [], __vyraElementMap: map = new Map<string, Element>() } = world;
  const realButtons = "button, summary, [role=button], [role=menuitem], input[type=submit], input[type=button], input[type=image]";
  const buttons = `${realButtons}, a[href], [role=link]`;
  const senders = "button:not([type=button], [type=reset]), [type=submit], [type=image]";
  const choices = "[type=checkbox], [type=radio], [role=checkbox], [role=option], [role=radio], [role=switch]";
  const unwritable = ["checkbox", "radio", "submit", "button", "image", "reset"].map((type) => `[type=${type}]`).join();
  const fields = `input:not(${unwritable}), textarea, select, [role=textbox], [role=searchbox], [role=combobox], [role=spinbutton]`;
  const textOf = (part: Element) => ((part as HTMLInputElement).value || (part.localName === "select" ? "" : (part as HTMLElement).innerText) || "").trim();
  const takesFocus = number === "focus";
  // A picture named "activeElement" hides the document's own.
  const focusIn = (root: Document | ShadowRoot): Element | null =>
    Reflect.get(root.nodeType === Node.DOCUMENT_NODE ? Document.prototype : ShadowRoot.prototype, "activeElement", root);
  const findFocus = () => {
    let focus = focusIn(document);
    for (let inner = focus; inner; ) {
      focus = inner;
      // Some editors take their keys in a frame that nobody sees, and that is in no reading.
      const frame = daravorFrames.includes(focus) ? null : (focus as HTMLIFrameElement).contentDocument;
      const root = focus.shadowRoot ?? frame;
      inner = root && focusIn(root);
    }
    return focus;
  };
  const element = takesFocus ? findFocus() : number ? map.get(number) : daravorTarget;
  if (takesFocus && element && daravorFrames.includes(element)) return { frame: daravorFrames.indexOf(element) };
  if (takesFocus && (!kit || element?.matches("iframe, frame, object, embed"))) {
    throw new Error("The focus is in a part of the page that can't be read. Click what you mean instead.");
  }
  if (!element || !kit) return null;
  if (takesFocus && press !== "enter" && press !== "space" && element.matches("body:not([contenteditable]), html, a, button, [role=button]")) {
    throw new Error("The cursor stands in no field. Name the one that you mean as the target.");
  }
  const filledIn = (world.daravorFilledIn ??= new WeakSet());
  const chosen = (world.daravorChosen ??= new Set());
  const field = element.closest("label")?.control ?? element;
  if (press === "fill" || press === "choose" || press === "submit" || field.matches(choices)) filledIn.add(field);
  // Its list is gone as soon as something was chosen.
  if (press === "click" && field.matches("[role=option]")) chosen.add(textOf(field));

  const buttonAround = () => {
    for (let node: Node | null = element; node; node = kit.parentOf(node)) {
      // A click on a label is one on what it belongs to.
      const part = (node as HTMLLabelElement).control ?? node;
      if (part.nodeType === Node.ELEMENT_NODE && (part as Element).matches(buttons)) return part as Element;
    }
    return undefined;
  };
  /** A click on a row or a card goes to its middle. */
  const buttonInMiddle = () => {
    const { left, top, width, height } = element.getBoundingClientRect();
    return [...element.querySelectorAll(buttons)].find((inner) => {
      const box = inner.getBoundingClientRect();
      const [right, down] = [left + width / 2 - box.left, top + height / 2 - box.top];
      return right >= 0 && down >= 0 && right <= box.width && down <= box.height;
    });
  };
  /** As the browser does on Enter: the first button of the form that sends it. */
  const findSender = () => {
    const { form } = element as HTMLInputElement;
    if (!form || !element.matches("input, select")) return undefined;
    // A field named "elements" hides the form's own, which leaves out pictures.
    const parts = [...(Reflect.get(HTMLFormElement.prototype, "elements", form) as HTMLFormControlsCollection)];
    const pictures = Element.prototype.querySelectorAll.call(form, "[type=image]");
    return [...parts, ...pictures].find((part) => part.matches(senders));
  };
  const isWriting = press === "fill" || press === "submit";
  const findButton = () => {
    const part = (element as HTMLLabelElement).control ?? element;
    const isField = part.matches(fields) || (part as HTMLElement).isContentEditable;
    if (press === "submit" && isField) return findSender();
    if ((press === "fill" || press === "choose") && isField) return undefined;
    const around = (takesFocus ? undefined : buttonInMiddle()) ?? buttonAround();
    // A text begins with a click on what takes it.
    const pressed = around ?? (part.matches("input") ? part : undefined);
    if (isWriting && pressed) throw new Error(`"${kit.describe(pressed).label}" takes no text. Click it, if that is what you mean.`);
    if (around || press === "space" || press === "choose" || isWriting) return around;
    if (press === "enter") return findSender();
    return element.matches("input:not([type=checkbox], [type=radio]), textarea, select") ? undefined : element;
  };
  const wordsOf = (button: Element) => {
    const isReal = button.matches(realButtons);
    const { innerText = "", value } = button as HTMLInputElement;
    // The buttons of a row or a card are pressed by themselves.
    const inner = [...button.querySelectorAll<HTMLElement>(realButtons)];
    const text = inner.reduce((rest, other) => rest.replace(other.innerText, " "), innerText);
    // Many show a sign, and their words only to those who can't see it.
    const signs = [...button.querySelectorAll("[aria-label], [title], [alt]")].filter((sign) => !inner.some((other) => other.contains(sign)));
    const names = [button, ...(isReal ? signs : [])].flatMap((sign) => ["aria-label", "title", "alt"].map((name) => sign.getAttribute(name)));
    // That of a tick is no name.
    const words = [text, button.localName === "input" && !button.matches(choices) ? value : "", ...names].map((some) => (some ?? "").replace(/\s+/g, " ").trim());
    // "×" says nothing. A longer text of anything else than a button is an article's.
    const isNamed = words.some((some) => /\p{L}/u.test(some));
    return (isNamed ? words : [...words, kit.describe(button).label]).map((some) => (isReal ? some : kit.tidy(some)));
  };

  const around = (part: Element, selector: string) => {
    for (let node: Node | null = part; node && node !== document.body; node = kit.parentOf(node)) {
      if (node.nodeType === Node.ELEMENT_NODE && (node as Element).matches(selector)) return node as HTMLElement;
    }
    return undefined;
  };
  const findUse = (part: Element): PressedElement["use"] => {
    const isPressed = press === "click" || button !== undefined;
    if (isPressed && part.matches("a[href]:not([href^='#'], [href^='javascript:' i], [data-method], [data-turbo-method])")) return "link";
    return (part as HTMLInputElement).form ?? around(part, "form") ? "form" : "other";
  };

  /** Many a page has fields and buttons without a form around them. */
  const withFields = (part: Element) => {
    let holder: Node | null = part;
    while (holder && !(holder as Element).querySelector?.(`${fields}, ${choices}`)) holder = kit.parentOf(holder);
    return holder as Element | null;
  };
  const isChosen = (list: Element) => list.matches("[role=combobox], [aria-haspopup=listbox]") && chosen.has(textOf(list));
  const pressed = "[aria-pressed=true], [aria-selected=true], [aria-current=date]";
  const entriesIn = (holder: Element | null) =>
    [...(holder?.querySelectorAll(`${fields}, ${choices}, ${pressed}`) ?? [])].slice(0, 60).flatMap((entry) => {
      if (entry.getClientRects().length === 0 || kit.isSecret(entry)) return [];
      const { label } = kit.describe(entry);
      const isOn = (entry as HTMLInputElement).checked || entry.matches(`[aria-checked=true], ${pressed}`);
      if (entry.matches(`${choices}, ${pressed}`)) return isOn ? [label] : [];
      const text = (entry as HTMLSelectElement).selectedOptions?.[0]?.text || textOf(entry);
      return text && text !== label ? [`${label}: ${text.slice(0, 1000)}`] : [];
    });
  const price = /[$€£¥₹₽₩₺₪฿]\s?\d|\d\s?(?:[€$£¥₹₽₩₺₪฿]|(?:USD|EUR|GBP|CHF|kr|zł|Kč|Ft|lei|грн|円|元|원)(?!\p{L}))/u;
  const findPrices = (part: Element) => {
    for (let node: Node | null = part; node; node = kit.parentOf(node)) {
      const lines = ((node as HTMLElement).innerText ?? "").split(/\n+/).filter((line) => price.test(line));
      if (lines.length > 0) return lines.slice(-3).map((line) => line.trim().slice(0, 100)).join(" · ");
    }
    return "";
  };
  const paymentNames = ["iban", "cardnumber", "card-number", "card_number", "cvc", "cvv", "routing", "sortcode", "sort-code", "accountnumber", "account-number"];
  const providers = ["stripe.com", "adyen.com", "braintreegateway.com", "paypal.com", "mollie.com", "klarna.com", "squareup.com", "squarecdn.com", "checkout.com", "worldpay.com"];
  const cardFields = [
    `[autocomplete*="cc-" i], iframe[title*="card" i], iframe[title*="payment" i]`,
    ...paymentNames.flatMap((name) => [`input[name*="${name}" i]`, `input[id*="${name}" i]`]),
  ].join();
  const showsCard = (layer: HTMLElement | null) => {
    const isSeen = (inner: Element) => {
      const { width, height } = inner.getBoundingClientRect();
      return width > 20 && height > 10;
    };
    // Beside many an article stands an offer to pay in parts, or a button of the provider's own.
    const isOffer = (inner: Element) => /messag|button|express/i.test(URL.parse((inner as HTMLIFrameElement).src)?.pathname ?? "");
    // Many a form is nothing but its button.
    const place = layer && [...layer.querySelectorAll(fields)].some(isSeen) ? layer : document.body;
    // Providers put frames that nobody sees into each page of a shop.
    if ([...place.querySelectorAll(`${cardFields}, ${providers.map((host) => `iframe[src*="${host}/"]`).join()}`)].some((inner) => isSeen(inner) && !isOffer(inner))) return true;
    const text = place.innerText;
    return /(?:(?:[•·●∙⋅*∗＊]\s?){2}|x{3}|ending (?:in|with))[\s-]*\d{4}(?!\d)/i.test(text) && price.test(text);
  };
  const findSurroundings = (part: Element): PressedElement["surroundings"] => {
    const dialogs = "dialog, [role=dialog], [role=alertdialog], [aria-modal=true]";
    const layer = around(part, `form, ${dialogs}`) ?? (part as HTMLInputElement).form;
    const holder = layer ?? withFields(part);
    const picks = press === "choose" || (press === "click" && field.matches(choices));
    const isAnswer = (inner: Element) => (filledIn.has(inner) && inner.getClientRects().length > 0) || isChosen(inner);
    const formText = layer?.innerText ?? "";
    const payment = layer?.querySelector(cardFields);
    return {
      // Some pages are one form as a whole.
      formText: formText.length < 4000 ? formText : "",
      hasPaymentFields: Boolean(payment),
      showsCard: !picks && showsCard(layer),
      isSender: Boolean((part as HTMLInputElement).form) && part.matches(senders),
      // What is about to be picked answers nothing yet.
      isFilledIn: [part, ...(holder?.querySelectorAll("*") ?? [])].some((inner) => isAnswer(inner) && !(picks && inner === field)),
      entries: entriesIn(holder).join("\n").slice(0, 4000),
      prices: findPrices(part),
    };
  };

  const readBeside = (part: Element) => {
    const wordsIn = (holder: HTMLElement) => {
      const others = [part as HTMLElement, ...holder.querySelectorAll<HTMLElement>(`${realButtons}, select`)];
      const text = others.reduce((rest, other) => rest.replace(other.innerText || "\n", "\n"), holder.innerText ?? "");
      return text.split(/[\t\n]+/).map((line) => line.trim()).filter((line) => /[\p{L}\p{N}]/u.test(line)).join(" · ");
    };
    const holders: HTMLElement[] = [];
    for (let node = kit.parentOf(part); node && node !== document.body; node = kit.parentOf(node)) {
      if ((node as HTMLElement).innerText?.length > 600) break;
      if (node.nodeType === Node.ELEMENT_NODE) holders.push(node as HTMLElement);
    }
    const countButtons = (holder?: Element) => holder?.querySelectorAll(realButtons).length;
    const withWords = holders.filter(wordsIn);
    const row = withWords.find((holder) => holder.matches("tr, [role=row], li, [role=listitem], article, dialog, [role=dialog], [role=alertdialog]"));
    // Without such a sign, a row reaches as far as its own buttons.
    const holder = row ?? withWords.findLast((some) => countButtons(some) === countButtons(withWords[0]));
    return holder ? wordsIn(holder).slice(0, 200) : "";
  };

  const button = findButton();
  const words = button ? wordsOf(button) : [];
  const { href, host } = (button ?? {}) as Partial<HTMLAnchorElement>;
  const isNew = (text: string, index: number) => text !== "" && !words.slice(0, index).some((earlier) => earlier.includes(text));
  return {
    id: [...map].find(([, numbered]) => numbered === element)?.[0] ?? "",
    label: kit.describe(element).label,
    button: words.filter(isNew).join(" · ").slice(0, 2000),
    beside: readBeside(button ?? element),
    href: typeof href === "string" && host !== location.host ? href : "",
    address: typeof href === "string" ? href : "",
    isSecretField: kit.isSecret(element),
    isPasswordField: (element as HTMLInputElement).type === "password",
    use: findUse(button ?? element),
    surroundings: findSurroundings(button ?? element),
  };
}
