/*
 * Collects the words around elements, compares two such collections, and notes what is done in the
 * page by hand. For wordsAround, the headings over an element come first, then the text of the
 * largest part around it that is still short enough; areOthers later tells whether words were
 * replaced or merely came or went. Both leave out text that changes by itself, so that a counter
 * or message doesn't pass for another record. The listeners share one object of hands, which
 * outlives a second run, and keep the field that held back a form until the next click or key.
 */
import type { PageWorld, RecordWords } from "./page-world.ts";

/**
 * Runs in the page after `equipPage`. Many pages show one record after the other in the same fields and buttons: what
 * stands around an element tells whose "Salary" or "Delete" it is.
 */
export function watchRecords(): void {
  const world = globalThis as PageWorld;
  const { daravorKit: kit } = world;
  // Without the kit nothing is set up, neither the comparison nor the listeners, so whoever uses
  // them must allow for their absence.
  if (!kit) return;
  /** What is longer tells of more than one record. */
  const longestPart = 1000;
  const headings = "h1, h2, h3, h4, h5, h6, [role=heading], legend";
  const sections = "section, article, aside, li, dialog, [role=dialog], [role=region], [role=tabpanel]";
  const unread = "script, style, noscript, template, svg, iframe, audio, video, canvas, object";
  /** They tell what goes on, and change by themselves. */
  const passing = `[role=status], [role=alert], [role=timer], [role=log], [role=marquee], [role=progressbar], [aria-live]:not([aria-live=off]),
    output, time, progress, meter, button:not([aria-haspopup]), [role=button]:not([aria-haspopup])`;
  // A form's field named "matches" would hide the form's own method, so it is taken from the
  // prototype.
  const matches = (element: Element, selector: string) => Element.prototype.matches.call(element, selector);
  // Leaves the words that should stay the same while a record is shown. A number goes only before
  // a small letter: "17 watching" loses its 17, while "12 Main Street" keeps its 12.
  const lasting = (text: string) => {
    // "Loading free times…" stands there until the page has them.
    if (/^\s*\S[^.…]{2,40}(?:…|\.{3})\s*$/.test(text)) return "";
    // Counts: "(3)", "12/200", "17 watching".
    return kit.withoutPassing(text.replace(/\(\d+\+?\)|\d+ ?\/ ?\d+|\b\d+(?= \p{Ll})/gu, ""));
  };

  const wordsOfField = (field: Element) => {
    const { value = "", type } = field as HTMLInputElement;
    // An empty answer isn't null, so the caller takes the field as read and doesn't go on to its
    // children.
    if (kit.isSecret(field) || /^(?:hidden|checkbox|radio|range|file|submit|button|reset|image)$/.test(type)) return "";
    return field.localName === "select" ? [...(field as HTMLSelectElement).selectedOptions].map(({ text }) => text).join() : value;
  };
  const read = (known: Map<Node, RecordWords[] | null>, node: Node): RecordWords[] | null => {
    // Null is a remembered answer too, "too long", so only undefined may lead to a new reading.
    const before = known.get(node);
    if (before !== undefined) return before;
    const found = readAnew(known, node);
    known.set(node, found);
    return found;
  };
  /** Null for a part that is too long. */
  const readAnew = (known: Map<Node, RecordWords[] | null>, node: Node): RecordWords[] | null => {
    if (node.nodeType === Node.ELEMENT_NODE) {
      const element = node as Element;
      if (matches(element, unread) || matches(element, passing) || getComputedStyle(element).display === "none") return [];
      const own = matches(element, "input, textarea, select") ? wordsOfField(element) : matches(element, "img") ? element.getAttribute("alt") : null;
      if (own !== null) return [{ text: lasting(own), owner: element }].filter(({ text }) => text);
    }
    const words: RecordWords[] = [];
    let length = 0;
    const inner = (node as Element).shadowRoot ?? node;
    // The getter of the prototype is used because a form's field named "childNodes" would hide the
    // real list.
    for (const child of Reflect.get(Node.prototype, "childNodes", inner) as NodeList) {
      const isText = child.nodeType === Node.TEXT_NODE;
      const text = isText ? lasting((child as Text).data) : "";
      const more = isText ? (text ? [{ text, owner: node as Element }] : []) : child.nodeType === Node.ELEMENT_NODE ? read(known, child) : [];
      // One child that is too long makes every part around it too long, so the climb in
      // wordsAround can stop at the first null.
      if (!more) return null;
      words.push(...more);
      length += more.reduce((sum, one) => sum + one.text.length, 0);
      if (length > longestPart) return null;
    }
    return words;
  };

  // Reversed, so that headingsOver meets the nearest heading before an element first.
  const readHeadings = () => [...(Document.prototype.querySelectorAll.call(document, headings) as NodeListOf<HTMLElement>)]
    .filter((heading) => heading.closest(passing) === null)
    .map((heading) => {
      // An aria-level goes before the tag's own level. A legend, or a heading role without a
      // level, counts as 6, the lowest.
      const level = Number(heading.getAttribute("aria-level") ?? /^h(\d)$/.exec(heading.localName)?.[1] ?? 6);
      // A heading of level 1 holds for the whole page unless it is in a dialog; lower ones hold
      // only within their nearest section.
      return { owner: heading, level, section: heading.closest(level > 1 ? sections : "dialog, [role=dialog]"), text: lasting(heading.innerText ?? "") };
    })
    .filter(({ text }) => text)
    .toReversed();
  /** The headings that an element stands under, from the nearest to the one of the page. */
  const headingsOver = (element: Element, all: ReturnType<typeof readHeadings>) => {
    const over: RecordWords[] = [];
    let place = element;
    // Positions can't be compared across shadow roots, so the outermost host stands in for the
    // element.
    for (let root = place.getRootNode(); root instanceof ShadowRoot; root = place.getRootNode()) place = root.host;
    let lowest = 7;
    for (const { owner, level, section, text } of all) {
      // Each heading taken must rank above the last one. Going back over h3, h2, h2, h1, the
      // second h2 is skipped, as it belongs to an earlier part.
      if (level >= lowest || !(owner.compareDocumentPosition(place) & Node.DOCUMENT_POSITION_FOLLOWING)) continue;
      if (section && !kit.contains(section, element)) continue;
      lowest = level;
      over.push({ text, owner });
    }
    return over;
  };

  const wordsAround: NonNullable<PageWorld["daravorRecords"]>["wordsAround"] = (elements) => {
    // The map and the headings serve all elements of one call, so shared surroundings are read
    // once. They mustn't be kept longer, since the page may change.
    const known = new Map<Node, RecordWords[] | null>();
    const all = readHeadings();
    return elements.map(({ element, isInRow }) => {
      // A row's own words are compared besides.
      let words: RecordWords[] = [];
      for (let around = isInRow ? null : kit.parentOf(element); around && around !== document; around = kit.parentOf(around)) {
        const more = read(known, around);
        if (!more) break;
        // Each larger part replaces the smaller one, whose words it already holds.
        words = more;
      }
      return [...headingsOver(element, all), ...words.filter(({ owner }) => !kit.contains(element, owner))];
    });
  };

  /** Messages come and go. Another record puts other words in the place of those that were there. */
  const areOthers: NonNullable<PageWorld["daravorRecords"]>["areOthers"] = (element, wordsBefore, wordsNow) => {
    const [before, now] = [wordsBefore, wordsNow].map((words) => {
      return words.filter(({ owner }) => !world.daravorChanges?.isPassing(owner, element)).map(({ text }) => text);
    }) as [string[], string[]];
    if (before.join("\n") === now.join("\n")) return false;
    // How many words both have in common from each place on.
    const common = Array.from({ length: before.length + 1 }, () => Array.from({ length: now.length + 1 }, () => 0));
    const at = (row: number, column: number) => common[row]?.[column] ?? 0;
    // Filled from the end, because each place needs the counts of the places after it.
    for (let row = before.length - 1; row >= 0; row--) {
      for (let column = now.length - 1; column >= 0; column--) {
        const isSame = before[row] === now[column];
        (common[row] as number[])[column] = isSame ? at(row + 1, column + 1) + 1 : Math.max(at(row + 1, column), at(row, column + 1));
      }
    }
    // Walks both lists along their longest common run. From "Anna, Salary" to "Bob, Salary", Anna
    // goes and Bob comes before the shared word, so it is another record. With "Saved, Anna,
    // Salary" one word only comes, so it isn't.
    let [row, column, gone, come] = [0, 0, 0, 0];
    while (row < before.length || column < now.length) {
      if (row < before.length && column < now.length && before[row] === now[column]) {
        // A shared word starts the counts anew: a word gone in one place and one come in another
        // aren't a replacement.
        [row, column, gone, come] = [row + 1, column + 1, 0, 0];
      } else if (column >= now.length || (row < before.length && at(row + 1, column) >= at(row, column + 1))) {
        [row, gone] = [row + 1, gone + 1];
      } else [column, come] = [column + 1, come + 1];
      if (gone > 0 && come > 0) return true;
    }
    return false;
  };

  world.daravorRecords = { wordsAround, areOthers };
  // A second run renews the functions above but must not add the listeners again or forget what
  // was done.
  if (world.daravorHands) return;
  const hands: NonNullable<PageWorld["daravorHands"]> = { haveFilledIn: false, havePressed: false, touchedAt: -Infinity };
  world.daravorHands = hands;
  const fields = "input:not([type=submit], [type=button], [type=image], [type=reset]), textarea, select, label, [role=checkbox], [role=radio], [role=switch]";
  const listen = (type: string, hear: (event: Event) => void) => {
    const listener = (event: Event) => {
      // Events that the page's scripts send themselves don't count as touches.
      if (!event.isTrusted) return;
      hands.touchedAt = performance.now();
      hear(event);
    };
    // Capturing on the window hears an event before handlers further in can stop it.
    addEventListener(type, listener, { capture: true, passive: true });
  };
  listen("input", () => void (hands.haveFilledIn = true));
  /** The first field for which the browser is going to hold back the form of a button. */
  const findHindrance = (button: Partial<HTMLButtonElement> | null) => {
    const form = button?.form;
    const own = (name: "noValidate" | "elements") => Reflect.get(HTMLFormElement.prototype, name, form) as unknown;
    // The test for a form must come first, since the getters in own throw without one.
    if (!form || !/^(?:submit|image)$/.test(button.type ?? "") || button.formNoValidate || own("noValidate")) return undefined;
    return ([...(own("elements") as HTMLFormControlsCollection)] as HTMLInputElement[]).find((field) => field.willValidate && !field.validity.valid);
  };
  listen("click", (event) => {
    // The path gives the element really pressed inside an open shadow root, where the event's
    // target would be only the host.
    const [pressed] = event.composedPath();
    const hindrance = pressed instanceof Element ? findHindrance(pressed.closest("button, input")) : undefined;
    world.daravorHeldBack = hindrance && { event, field: hindrance };
    const isField = pressed instanceof Element && (pressed.closest(fields) !== null || (pressed as HTMLElement).isContentEditable);
    // A click into a field or on its label only prepares input, so it isn't a press.
    if (!isField) hands.havePressed = true;
  });
  listen("keydown", (event) => {
    world.daravorHeldBack = undefined;
    const [pressed] = event.composedPath();
    // In a textarea, Enter usually just begins a new line; elsewhere it may send a form or press a
    // button.
    if ((event as KeyboardEvent).key === "Enter" && !(pressed instanceof HTMLTextAreaElement)) hands.havePressed = true;
  });
}
