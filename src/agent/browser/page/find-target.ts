import type { PageWorld } from "../snapshot/number-elements.ts";

/** Where an element can be hit, and what it is called. */
export type FoundTarget = { label: string; tagName: string; x: number; y: number } | { problem: string };

/**
 * Runs in the page: brings the element that a step names into view. A target is "#12", the element's own words,
 * or a selector.
 */
export async function findTarget(target: string): Promise<FoundTarget> {
  const world = globalThis as PageWorld;
  const map = world.__vyraElementMap ?? new Map<string, Element>();
  const describe = world.daravorDescribe ?? (() => ({ tagName: "", label: "", href: "" }));

  const findByWords = (): Element[] => {
    const wanted = target.replace(/\s+/g, " ").trim().toLowerCase();
    const labelled = [...map.values()].filter((element) => element.isConnected).map((element) => ({ element, ...describe(element) }));
    const exact = labelled.filter(({ label }) => label.toLowerCase() === wanted);
    const close = exact.length > 0 ? exact : labelled.filter(({ label }) => label.toLowerCase().includes(wanted));
    // Several links to one page are as good as one.
    const isOneLink = close.every(({ href }) => href && href === close[0]?.href);
    return (isOneLink ? close.slice(0, 1) : close).map(({ element }) => element);
  };
  const findBySelector = (): Element[] => {
    try {
      return [...document.querySelectorAll(target)].filter((element) => element.checkVisibility());
    } catch {
      return [];
    }
  };

  const number = /^#?(\d+)$/.exec(target.trim())?.[1];
  let candidates: Element[];
  if (number) candidates = [map.get(number)].filter((element) => element !== undefined);
  else {
    candidates = findByWords();
    if (candidates.length === 0) candidates = findBySelector();
  }
  const [element, ...others] = candidates;
  if (!element?.isConnected) return { problem: `There is no "${target}" on this page.` };
  if (others.length > 0) {
    const ids = [...map].filter(([, candidate]) => candidates.includes(candidate)).map(([id]) => `#${id}`);
    return { problem: `"${target}" names ${candidates.length} elements${ids.length > 0 ? ` (${ids.slice(0, 12).join(", ")})` : ""}. Name one by its number.` };
  }
  if ((element as HTMLButtonElement).disabled) return { problem: `"${target}" is disabled.` };

  const boxOf = () => [...element.getClientRects()].find(({ width, height }) => width > 0 && height > 0);
  const isInView = ({ top, bottom, left, right }: DOMRect) => {
    const view = element.ownerDocument.defaultView ?? window;
    return top >= 0 && left >= 0 && bottom <= view.innerHeight && right <= view.innerWidth;
  };
  const first = boxOf();
  if (!first) return { problem: `"${target}" can't be seen.` };
  if (!isInView(first) || element.ownerDocument !== document) {
    element.scrollIntoView({ block: "center", inline: "center", behavior: "instant" });
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  const box = boxOf();
  if (!box) return { problem: `"${target}" can't be seen.` };

  const owns = (hit: Element | null) => {
    for (let node: Node | null = hit; node; node = node instanceof ShadowRoot ? node.host : node.parentNode) {
      if (node === element) return true;
    }
    // A click on the label reaches its field.
    return hit !== null && [...((element as HTMLInputElement).labels ?? [])].some((label) => label.contains(hit));
  };
  const root = element.getRootNode() as Document | ShadowRoot;
  const places = [[0.5, 0.5], [0.2, 0.5], [0.8, 0.5], [0.5, 0.2], [0.5, 0.8]] as const;
  const points = places.map(([right, down]) => ({ x: box.x + box.width * right, y: box.y + box.height * down }));
  const free = points.find(({ x, y }) => owns(root.elementFromPoint(x, y)));
  if (!free) {
    const [centre = { x: 0, y: 0 }] = points;
    const cover = root.elementFromPoint(centre.x, centre.y);
    const words = (cover as HTMLElement | null)?.innerText?.replace(/\s+/g, " ").trim().slice(0, 60);
    return { problem: `"${target}" is covered by ${words ? `"${words}"` : "another element"}. Deal with that first.` };
  }

  let { x, y } = free;
  for (let frame = element.ownerDocument.defaultView?.frameElement; frame; frame = frame.ownerDocument.defaultView?.frameElement) {
    const { left, top } = frame.getBoundingClientRect();
    x += left + frame.clientLeft;
    y += top + frame.clientTop;
  }
  world.daravorTarget = element;
  return { ...describe(element), x, y };
}
