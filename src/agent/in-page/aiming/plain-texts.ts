import { parentOf, contains } from "../tree.ts";

/** For comparing: long words hold signs that nobody sees, at which they may break. */
/** As models write them: a page that says "Don’t save…" is asked for "Don't save...". */
export function tidyWords(words: string): string {
  const plain = words.replace(/[\u00ad\u200b]/g, "").replace(/[‘’ʼ]/g, "'").replace(/[“”„]/g, '"').replace(/[‐‑–—]/g, "-").replaceAll("…", "...");
  return plain.replace(/\s+/g, " ").trim().toLowerCase();
}

export function isSeen(element: Element): boolean {
  return element.isConnected && element.checkVisibility({ visibilityProperty: true });
}

/** Whatever says just that. Pages also listen to clicks on things that don't look like it. */
export function findPlainText(wanted: string): Element[] {
  return allTexts().flatMap(({ data, parentElement }) => (parentElement && tidyWords(data) === wanted && isSeen(parentElement) ? [parentElement] : []));
}

/** A line that is drawn in several pieces, as code is in its colours. */
export function findLine(wanted: string): Element[] {
  const found = new Set<Element>();
  for (const { data, parentElement } of allTexts()) {
    const start = tidyWords(data);
    if (!start || !wanted.startsWith(start)) continue;
    let line = parentElement;
    while (line && tidyWords(line.textContent).length < wanted.length) line = line.parentElement;
    if (line && tidyWords(line.textContent) === wanted && isSeen(line)) found.add(line);
  }
  return [...found];
}

/** "Delete" at "Ana Schmidt", as the reading tells texts apart that say the same. */
export function findBeside(target: string): Element[] {
  const [, words, place] = /^(?:[\w ]+ (?="))?"?(.+?)"? at "(.+?)"?$/.exec(target.trim()) ?? [];
  if (!words || !place) return [];
  const alike = findPlainText(tidyWords(words));
  return alike.filter((element) => wordsBeside(element, alike).toLowerCase().includes(tidyWords(place)));
}

/** What belongs to this one of several alike alone, such as its row. */
export function wordsBeside(element: Element, alike: readonly Element[]): string {
  let part = element;
  for (let around = parentOf(part); around instanceof Element; around = parentOf(around)) {
    const holder = around;
    if (alike.some((other) => other !== element && contains(holder, other))) break;
    part = holder;
  }
  return ((part as HTMLElement).innerText ?? "").replace(/\s+/g, " ").trim();
}

function allTexts(): Text[] {
  const found: Text[] = [];
  // A form named "body" hides the document's own, and a window that has just opened has none yet.
  const texts = document.createTreeWalker((Reflect.get(Document.prototype, "body", document) as Node | null) ?? document, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) found.push(texts.currentNode as Text);
  return found;
}
