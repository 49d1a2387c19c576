import { allWords, describe } from "../names.ts";
import { isHidden } from "../sight.ts";
import { flatChildrenOf, flatParentOf } from "../tree.ts";
import { choices, fields, realButtons } from "./parts.ts";

type Way = "up" | "down";

/** In characters. What a part belongs to mostly stands over it. */
const room = { up: 350, down: 120 };
/** A short page is told whole: what its colours mean, or what comes of a press, may stand far from the button. */
const shortPage = { longest: 3000, longestSource: 60_000, room: { up: 3000, down: 3000 } };
/** A calendar has a button for each day, and its month stands over all of them. */
const roomForButtons = 150;
const longestFolded = 160;
const longestTitle = 80;
const mostVisited = 1500;
const here = "(it stands here)";

const unread = `script, style, noscript, template, iframe, [contenteditable]:not([contenteditable=false]), ${fields}, ${choices}`;
const menus = "nav, footer, aside, header, [role=navigation], [role=contentinfo], [role=complementary], [role=banner]";

/** What the page says next to a part, with the place where that stands: of two neighbours, only the order tells which is its own. */
export function textsNear(part: Element): string {
  const longest = isShortPage() ? shortPage.room : room;
  if (part.matches("body, html")) return new Reading("down", longest.down).inner(part);
  const [up, down] = [new Reading("up", longest.up).from(part), new Reading("down", longest.down).from(part)];
  return up || down ? [up, here, down].filter(Boolean).join("\n") : "";
}

/** Reads one way, as long as there is room. */
class Reading {
  readonly #way: Way;
  readonly #pieces: string[] = [];
  #left: number;
  #leftForButtons = roomForButtons;
  #visited = 0;

  constructor(way: Way, longest: number) {
    this.#way = way;
    this.#left = longest;
  }

  from(part: Element): string {
    for (let node: Node = part, parent = flatParentOf(node); parent && this.#hasRoom; node = parent, parent = flatParentOf(node)) {
      const all = flatChildrenOf(parent);
      const at = all.indexOf(node);
      this.#readAll(this.#way === "down" ? all.slice(at + 1) : all.slice(0, Math.max(0, at)));
      if (parent instanceof Element && isBlock(getComputedStyle(parent))) this.#pieces.push("\n");
    }
    return this.#text;
  }

  inner(place: Element): string {
    this.#readAll(flatChildrenOf(place));
    return this.#text;
  }

  get #hasRoom(): boolean {
    return this.#left > 0 && this.#visited < mostVisited;
  }

  get #text(): string {
    const pieces = this.#way === "down" ? this.#pieces : this.#pieces.toReversed();
    const lines = pieces.join("").split("\n").map((line) => line.replace(/\s+/g, " ").replace(/^[\s·|•]+|[\s·|•]+$/g, ""));
    return lines.filter((line, at) => /[\p{L}\p{N}]/u.test(line) && line !== lines[at - 1]).join("\n");
  }

  #readAll(nodes: readonly Node[]): void {
    for (const node of this.#way === "down" ? nodes : nodes.toReversed()) {
      if (!this.#hasRoom) return;
      this.#visited += 1;
      if (node.nodeType === Node.TEXT_NODE) this.#add((node as Text).data.replace(/\s+/g, " "));
      else if (node.nodeType === Node.ELEMENT_NODE) this.#read(node as Element);
    }
  }

  #read(element: Element): void {
    const style = getComputedStyle(element);
    if (style.display === "none" || style.visibility !== "visible" || element.matches(unread) || isHidden(element, style)) return;
    const control = element.localName === "label" ? (element as HTMLLabelElement).control : null;
    // Of two questions with a "Yes" each, only the place tells which has which answer.
    if (control?.matches("[type=radio]:checked")) this.#add(`(chosen: ${describe(element).label})\n`);
    // What its field says is told with that, and a site's menus say nothing of what is done here.
    if (control?.matches(`${fields}, ${choices}`) || (element.localName === "a" && element.closest(menus))) return;
    const end = isBlock(style) ? "\n" : /^(?:inline-|table-cell)/.test(style.display) ? " " : "";
    this.#pieces.push(end);
    if (element.matches("details:not([open])")) this.#addFolded(element);
    else if (element.matches(realButtons)) this.#addButton(element);
    else if (element.matches("s, del, strike")) this.#add(`(struck out: ${(element as HTMLElement).innerText})`);
    else this.#readWithTitle(element);
    this.#pieces.push(end);
  }

  /** "Team", which means "All 4120 customers" as long as the mouse stands there. */
  #readWithTitle(element: Element): void {
    const title = element.getAttribute("title")?.trim() ?? "";
    const note = title && !element.textContent?.includes(title) ? ` (${title.slice(0, longestTitle)})` : "";
    if (this.#way === "up") this.#add(note);
    this.#readAll(flatChildrenOf(element));
    if (this.#way === "down") this.#add(note);
  }

  #addButton(button: Element): void {
    const { label } = describe(button);
    if (!label || this.#leftForButtons < 0) return;
    this.#leftForButtons -= label.length + 3;
    this.#add(` [${label}] `);
  }

  #addFolded(details: Element): void {
    const summary = details.querySelector(":scope > summary");
    const inner = [...details.childNodes].filter((node) => node !== summary).map(allWords).join(" ").replace(/\s+/g, " ").trim();
    this.#add(`[${summary ? describe(summary).label : ""}] (folded in: ${inner.slice(0, longestFolded)})`);
  }

  #add(text: string): void {
    const cut = this.#way === "down" ? text.slice(0, this.#left) : text.slice(-this.#left);
    this.#pieces.push(text.length > cut.length ? (this.#way === "down" ? `${cut}…` : `…${cut}`) : cut);
    if (/\S/.test(text)) this.#left -= text.length;
  }
}

function isShortPage(): boolean {
  const { body } = document;
  return (body.textContent?.length ?? 0) < shortPage.longestSource && body.innerText.length <= shortPage.longest;
}

function isBlock({ display }: CSSStyleDeclaration): boolean {
  return !/^(?:inline|contents|table-cell)/.test(display);
}
