import type { PageWorld } from "../snapshot/page-scripts/page-world.ts";

/** Where an element can be hit, in the pixels of its document, and what it is called. */
export type FoundTarget =
  | { label: string; tagName: string; inputType: string; isReadOnly: boolean; x: number; y: number }
  /** Missing: another frame, or a new reading, may have it. Some show only while the pointer rests on their row. */
  | { problem: string; isMissing?: boolean; isCovered?: boolean; showsAt?: { x: number; y: number } };

/**
 * Runs in the page after a reading: brings the element that a step names into view. A target is "#12", the element's own
 * words, or a selector. What `isFilledIn` is a field, where a button has the same name.
 */
export async function findTarget(target: string, isFilledIn = false): Promise<FoundTarget> {
  const world = globalThis as PageWorld;
  const { daravorKit: kit, __vyraElementMap: map = new Map<string, Element>(), daravorUsable: usable = [] } = world;
  if (!kit) return { problem: `There is no "${target}" on this page.`, isMissing: true };
  const own = (name: "querySelectorAll" | "body") => Reflect.get(Document.prototype, name, document) as unknown;
  const isSeen = (element: Element) => element.isConnected && element.checkVisibility({ visibilityProperty: true });
  const number = /^#(v?\d+)$/i.exec(target)?.[1];
  // Long words hold signs that nobody sees, at which they may break.
  const tidyWords = (words: string) => words.replace(/[\u00ad\u200b]/g, "").replace(/\s+/g, " ").trim().toLowerCase();
  // As the reading writes it: button "Save".
  let wanted = tidyWords(/^(?:(?!.* at ")[\w ]+ )?"([^"]+)"$/.exec(target.trim())?.[1] ?? target);

  const isField = (element: Element) => /^(?:textbox|searchbox|combobox|spinbutton|list)$/.test(kit.kindOf(element));
  const findByWords = (): Element[] => {
    // Of a field without a size, the label can be hit.
    const seen = usable.filter((element) => isSeen(element) && element.getBoundingClientRect().width >= 2);
    // Nothing can be filled in where only another page opens.
    const labelled = seen.map((element) => ({ element, ...kit.describe(element) })).filter(({ href }) => !isFilledIn || !/^(?!#|javascript:)./i.test(href));
    const withoutMarks = (label: string) => label.toLowerCase().replace(/[\s:*]+$/, "");
    const exact = labelled.filter(({ label }) => label.toLowerCase() === wanted || (isFilledIn && withoutMarks(label) === withoutMarks(wanted)));
    // "OK" is no part of "Book now".
    const asWords = new RegExp(`(?<![\\p{Script=Latin}\\p{N}])${wanted.replace(/[\\^$.*+?()[\]{}|/]/g, "\\$&")}(?![\\p{Script=Latin}\\p{N}])`, "u");
    const matching = exact.length > 0 ? exact : labelled.filter(({ label }) => asWords.test(label.toLowerCase()));
    // A label is there for fields that can't be seen themselves.
    const close = matching.filter(({ element }) => {
      const field = element.localName === "label" ? (element as HTMLLabelElement).control : null;
      // Many an entry of a menu is nothing but the place of its button.
      return matching.every((other) => other.element !== field && (other.element === element || !kit.contains(element, other.element)));
    });
    // Several links to one page are as good as one.
    const isOneLink = close.every(({ href }) => href && href === close[0]?.href);
    const fields = isFilledIn ? close.filter(({ element }) => isField(element)) : [];
    const found = (isOneLink ? close.slice(0, 1) : fields.length > 0 ? fields : close).map(({ element }) => element);
    // A click on a whole list or row would hit whatever lies in its middle.
    const inner = exact.length > 0 || found.length === 0 ? [] : findPlainText().filter((text) => found.some((element) => kit.contains(element, text)));
    return inner.length > 0 ? inner : found;
  };
  const findBySelector = (): Element[] => {
    try {
      return [...(own("querySelectorAll") as Document["querySelectorAll"]).call(document, target)].filter(isSeen);
    } catch {
      return [];
    }
  };
  /** Pages also listen to clicks on things that don't look like it. */
  const findPlainText = (): Element[] => {
    const texts = document.createTreeWalker(own("body") as Node, NodeFilter.SHOW_TEXT);
    const found: Element[] = [];
    while (texts.nextNode()) {
      const { data, parentElement } = texts.currentNode as Text;
      if (parentElement && tidyWords(data) === wanted && isSeen(parentElement)) found.push(parentElement);
    }
    return found;
  };

  /** A line that is drawn in several pieces, as code is in its colours. */
  const findLine = (): Element[] => {
    const texts = document.createTreeWalker(own("body") as Node, NodeFilter.SHOW_TEXT);
    const found = new Set<Element>();
    while (texts.nextNode()) {
      const { data, parentElement } = texts.currentNode as Text;
      const start = tidyWords(data);
      if (!start || !wanted.startsWith(start)) continue;
      let line = parentElement;
      while (line && tidyWords(line.textContent ?? "").length < wanted.length) line = line.parentElement;
      if (line && tidyWords(line.textContent ?? "") === wanted && isSeen(line)) found.add(line);
    }
    return [...found];
  };

  /** In many a table, what a field is for stands in its row, and nothing ties the two together. */
  const findFieldInRow = (): Element[] => {
    const found = findPlainText().flatMap((text) => {
      let row: Element | null = text;
      for (let height = 0; row && height < 4 && !row.matches("table, form, body"); row = row.parentElement, height += 1) {
        const around = row;
        const fields = usable.filter((element) => isField(element) && isSeen(element) && kit.contains(around, element));
        const written = fields.filter((element) => kit.kindOf(element) !== "list");
        if (fields.length > 0) return written.length === 1 ? written : fields;
      }
      return [];
    });
    return [...new Set(found)];
  };

  /** What belongs to this one of several alike alone, such as its row. */
  const wordsBeside = (element: Element, alike: readonly Element[]) => {
    let part = element;
    for (let around = kit.parentOf(part); around instanceof Element; around = kit.parentOf(around)) {
      const holder = around;
      if (alike.some((other) => other !== element && kit.contains(holder, other))) break;
      part = holder;
    }
    return ((part as HTMLElement).innerText ?? "").replace(/\s+/g, " ").trim();
  };
  const findBeside = () => {
    const [, words, place] = /^(?:[\w ]+ (?="))?"?(.+?)"? at "(.+?)"?$/.exec(target.trim()) ?? [];
    if (!words || !place) return [];
    wanted = tidyWords(words);
    const alike = findPlainText();
    return alike.filter((element) => wordsBeside(element, alike).toLowerCase().includes(tidyWords(place)));
  };

  let candidates: Element[] = [];
  if (number) candidates = [number, number.toUpperCase(), number.toLowerCase()].flatMap((form) => map.get(form) ?? []).slice(0, 1);
  else if (wanted) for (const find of [findByWords, findBySelector, ...(isFilledIn ? [findFieldInRow] : []), findPlainText, findLine, findBeside]) if (candidates.length === 0) candidates = find();
  const [element, ...others] = candidates;
  if (!element?.isConnected) return { problem: `There is no "${target}" on this page.`, isMissing: true };
  if (others.length > 0) {
    const ids = [...map].filter(([, candidate]) => candidates.includes(candidate)).map(([id]) => `#${id}`);
    const places = candidates.slice(0, 8).map((candidate) => `"${target}" at "${wordsBeside(candidate, candidates).replace(target, "").trim().slice(0, 60)}"`);
    if (ids.length === 0) return { problem: `"${target}" stands in ${candidates.length} places. Name one with words beside it: ${places.join(", ")}.` };
    return { problem: `"${target}" names ${candidates.length} elements (${ids.slice(0, 12).join(", ")}). Name one by its number.` };
  }
  if ((element as HTMLButtonElement).disabled) return { problem: `"${target}" is disabled.` };

  const boxOf = () => [...element.getClientRects()].find(({ width, height }) => width > 0 && height > 0);
  const isInView = ({ top, bottom, left, right }: DOMRect) => top >= 0 && left >= 0 && bottom <= innerHeight && right <= innerWidth;
  /** What slides in has to arrive before it can be hit. */
  const waitUntilStill = async () => {
    let last = boxOf();
    for (let look = 0; look < 15; look += 1) {
      await new Promise((resolve) => setTimeout(resolve, 30));
      const now = boxOf();
      if (now?.x === last?.x && now?.y === last?.y && now?.width === last?.width) break;
      last = now;
    }
  };
  const bringIntoView = () => element.scrollIntoView({ block: "center", inline: "center", behavior: "instant" });
  const findFreePoint = (box: DOMRect) => {
    const root = element.getRootNode() as Document | ShadowRoot;
    const places = [[0.5, 0.5], [0.2, 0.5], [0.8, 0.5], [0.5, 0.2], [0.5, 0.8]] as const;
    const labels = [...((element as HTMLInputElement).labels ?? [])];
    // In drawings, clicks on words often go through to the shape beneath.
    let shape: Element | null = element instanceof SVGElement ? element : null;
    while (shape instanceof SVGElement && getComputedStyle(shape).pointerEvents === "none") shape = shape.parentElement;
    const isHitThrough = (hit: Element) => shape instanceof SVGElement && kit.contains(shape, hit);
    return places.map(([right, down]) => ({ x: box.x + box.width * right, y: box.y + box.height * down })).find(({ x, y }) => {
      const hit = root.elementFromPoint(x, y);
      // A click on the label reaches its field.
      return hit !== null && (kit.contains(element, hit) || isHitThrough(hit) || labels.some((label) => kit.contains(label, hit)));
    });
  };

  const first = boxOf();
  if (!first) return { problem: `"${target}" can't be seen.`, isMissing: !element.isConnected };
  if (!isInView(first)) bringIntoView();
  await waitUntilStill();
  let box = boxOf();
  let free = box && findFreePoint(box);
  if (box && !free) {
    // Often it is only a bar at the edge of the page that lies over it.
    bringIntoView();
    await waitUntilStill();
    box = boxOf();
    free = box && findFreePoint(box);
  }
  if (!box) return { problem: `"${target}" can't be seen.`, isMissing: !element.isConnected };
  if (!free && box.right + scrollX <= 0) {
    for (let around = kit.parentOf(element); around instanceof Element; around = kit.parentOf(around)) {
      const { left, right, top, height } = kit.boxOf(around);
      if (right <= 0 || height < 2) continue;
      return { problem: `"${target}" shows only while the pointer rests beside it.`, isCovered: true, showsAt: { x: (Math.max(left, 0) + Math.min(right, innerWidth)) / 2, y: top + height / 2 } };
    }
  }
  if (!free) {
    const words = kit.tidy((kit.coverOf(element) as HTMLElement | null)?.innerText).slice(0, 60);
    return { problem: `"${target}" is covered by ${words ? `"${words}"` : "another element"}. Deal with that first.${world.daravorFields?.howToUncover() ?? ""}`, isCovered: true };
  }
  world.daravorTarget = element;
  world.daravorHeldBack = undefined;
  const { label, tagName } = kit.describe(element);
  const field = (element as HTMLLabelElement).control ?? element;
  return { label, tagName, inputType: field.localName === "input" ? (field as HTMLInputElement).type : "", isReadOnly: (field as HTMLInputElement).readOnly === true, ...free };
}
