import { perReading } from "../reading.ts";

/** As a row or a column draws its parts, which may be another order than that of the page's tree. */
export function inDrawnOrder(nodes: readonly Node[], style: CSSStyleDeclaration): readonly Node[] {
  if (nodes.length < 2 || !/flex|grid/.test(style.display)) return nodes;
  const orderOf = (node: Node) => (node.nodeType === Node.ELEMENT_NODE ? Number(getComputedStyle(node as Element).order) : 0);
  const orders = new Map(nodes.map((node) => [node, orderOf(node)]));
  const sorted = nodes.toSorted((one, other) => (orders.get(one) ?? 0) - (orders.get(other) ?? 0));
  return style.display.includes("flex") && style.flexDirection.endsWith("-reverse") ? sorted.toReversed() : sorted;
}

const knownNumbers = perReading(() => new Map<Element, Map<Element, number>>());

/** "3. " in front of the entry of a list that counts them. */
export function numberInList(entry: Element, style: CSSStyleDeclaration): string {
  const list = entry.parentElement;
  if (entry.localName !== "li" || list?.localName !== "ol") return "";
  const { display, listStyleType } = style;
  if (display !== "list-item" || listStyleType === "none") return "";
  const numbers = knownNumbers().get(list) ?? countEntries(list as HTMLOListElement);
  knownNumbers().set(list, numbers);
  const number = numbers.get(entry) ?? 0;
  const letter = /-(?:alpha|latin)$/.test(listStyleType) && number > 0 && number <= 26 ? String.fromCharCode(96 + number) : "";
  return `${(listStyleType.startsWith("upper") ? letter.toUpperCase() : letter) || number}. `;
}

function countEntries(list: HTMLOListElement): Map<Element, number> {
  const entries = [...list.children].filter(({ localName }) => localName === "li");
  const step = list.reversed ? -1 : 1;
  let next = list.hasAttribute("start") ? list.start : list.reversed ? entries.length : 1;
  return new Map(entries.map((entry) => {
    const number = entry.hasAttribute("value") ? (entry as HTMLLIElement).value : next;
    next = number + step;
    return [entry, number];
  }));
}
