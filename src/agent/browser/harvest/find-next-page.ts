import type { HarvestWorld } from "./read-rows.ts";

/**
 * What leads on from the rows that were read: "next" shows others in their place, "more" adds some below, an "option" is
 * the next one of a list of pages.
 */
export type NextPage =
  | { kind: "next" | "more"; x: number; y: number }
  | { kind: "option"; option: string }
  | { kind: "covered" };

export interface Pager {
  hasEarlier: boolean;
  /** Something below is called "Next", but may lead anywhere. */
  hasUnclearNext?: boolean;
  /** Null at the last page. */
  next: NextPage | null;
}

/**
 * Runs in the page after `surveyTable`: finds what turns the pages of that table, and brings it into view. Much else says
 * "Next": what shows other pictures, another month, or the next step of an order. So it has to stand with the numbers of
 * pages, or to lead to this same address with another page in it.
 */
export async function findNextPage(): Promise<Pager | null> {
  const world = globalThis as HarvestWorld;
  if (!world.daravorSurroundings?.table.isConnected) return null;
  const { table, elements, textOf, outerOf, holds, isShown, isRelated, isAfterTable, range, pageOf } = world.daravorSurroundings;
  // The next page of questions comes with the answers to these.
  if (table.querySelector("input[type=radio], [role=radio], textarea")) return { hasEarlier: false, next: null };

  const controls = elements.filter((element) => {
    return element.matches("a, button, [role=button], [role=link], input[type=button], input[type=submit]") && isShown(element) && isRelated(element);
  });
  const isOff = (control: Element) => {
    const item = control.closest("li") ?? control;
    return (control as HTMLButtonElement).disabled
      || [control, item].some((element) => element.getAttribute("aria-disabled") === "true" || /(?:^|[\s_-])(?:is-)?disabled(?:$|[\s_-])/i.test(element.getAttribute("class") ?? ""));
  };

  const targetOf = (control: Element) => (/^(?!#|javascript:)./i.test(control.getAttribute("href") ?? "") ? URL.parse((control as HTMLAnchorElement).href) : null);
  const turnsPageOfAddress = ({ origin, pathname, searchParams }: URL) => {
    const withoutPage = (path: string) => path.replace(/\/(?:page|seite|p)[/-]?\d+\/?$/i, "").replace(/\/$/, "");
    if (origin !== location.origin || withoutPage(pathname) !== withoutPage(location.pathname)) return false;
    const here = new URLSearchParams(location.search);
    return pathname !== location.pathname
      || [...searchParams].some(([name, value]) => here.get(name) !== value && /page|start|offset|from|after|cursor|skip|^(?:p|pg|pn|o)$/i.test(name));
  };
  /** "1 2 3", but not "1 of 3". */
  const hasPageNumbers = (words: string) => {
    return [...words.matchAll(/(?<![\d.,:–-])(\d{1,5})[\s|·]+(?=(\d{1,5})(?![\d.,:]))/g)].some(([, one, other]) => Number(other) === Number(one) + 1);
  };
  /** What holds a control together with the numbers of the pages, or with how many there are. */
  const pagerAround = (control: Element): Element | null => {
    const leadsElsewhere = targetOf(control) !== null;
    for (let around = outerOf(control), height = 0; around && height < 5; around = outerOf(around), height += 1) {
      const isShared = holds(around, table);
      const beside = [...around.childNodes].filter((node) => !(node instanceof Element && holds(node, table)));
      const words = isShared ? beside.map((node) => (node instanceof Element ? textOf(node) : node.textContent?.trim())).join(" ") : textOf(around);
      if (words.length > 250 || /\b(?:step|schritt)\b/i.test(words)) return null;
      const name = isShared || leadsElsewhere ? "" : ["class", "id", "aria-label"].map((attribute) => around?.getAttribute(attribute)).join(" ");
      if (/pag(?:in|er|ing)/i.test(name) || range.test(words) || pageOf.test(words) || hasPageNumbers(words)) return around;
      if (isShared) return null;
    }
    return null;
  };

  const nextWords = /^(?:go to )?(?:the )?(?:next|older)(?: page| results| posts| \d+)?\s*[›»>→]*$|^[›»>→]$|^(?:nächste|weiter|suivant|siguiente)(?: seite)?\s*[›»>→]*$/i;
  const moreWords = /^(?:load|show|see|view)(?: \d+)? more(?! (?:filter|option|detail|info|about|like|from))(?: \w+){0,2}$|^more(?: results)?$|^mehr (?:laden|anzeigen)$/i;
  const isCalled = (control: Element, pattern: RegExp) => {
    const names = [textOf(control) || (control as HTMLInputElement).value, control.getAttribute("aria-label"), control.getAttribute("title")];
    return names.some((name) => pattern.test((name ?? "").trim()));
  };
  const nexts = controls.filter((control) => {
    if (control.getAttribute("rel") !== "next" && !isCalled(control, nextWords)) return false;
    const target = targetOf(control);
    return (target && turnsPageOfAddress(target)) || pagerAround(control) !== null;
  });

  const numberOf = (element: Element) => Number(/^\d{1,5}$/.exec(textOf(element))?.[0] ?? 0);
  const numbers = new Set(controls.map(numberOf));
  const currentIn = (pager: Element) => {
    const inner = elements.filter((element) => holds(pager, element) && !(holds(pager, table) && holds(table, element)));
    const marked = inner.filter((element) => {
      return /^(?:page|true|step)$/.test(element.getAttribute("aria-current") ?? "") || /(?:^|[\s_-])(?:active|current|selected)(?:$|[\s_-])/i.test(element.getAttribute("class") ?? "");
    });
    const plain = inner.filter((element) => element.childElementCount === 0 && !controls.some((control) => holds(control, element)));
    // Others say how many rows there are.
    return [...marked, ...plain].map(numberOf).find((number) => number > 0 && (numbers.has(number - 1) || numbers.has(number + 1))) ?? 0;
  };
  const numbered = controls.flatMap((control) => {
    const number = numberOf(control);
    const pager = number > 0 ? pagerAround(control) : null;
    return pager ? [{ control, number, current: currentIn(pager) }] : [];
  });
  // Where nothing says "Next", the number after the current one does it.
  const following = nexts.length > 0 ? [] : numbered.filter(({ number, current }) => current > 0 && number === current + 1).map(({ control }) => control);

  const list = elements.find((element) => {
    if (element.localName !== "select" || !isShown(element) || !isRelated(element)) return false;
    const around = outerOf(element);
    const words = `${element.getAttribute("aria-label") ?? ""} ${around && !holds(around, table) ? (around.textContent ?? "") : ""}`;
    const options = [...(element as HTMLSelectElement).options];
    return options.length > 1 && /\b(?:page|seite|página)\b/i.test(words) && options.every(({ text }, index) => Number(/\d+/.exec(text)?.[0]) === index + 1);
  }) as HTMLSelectElement | undefined;
  const option = list?.options[list.selectedIndex + 1];
  const hasEarlier = numbered.some(({ current }) => current > 1) || (list?.selectedIndex ?? 0) > 0;

  const next = [...nexts, ...following].find((control) => !isOff(control));
  if (!next && option) {
    world.daravorTarget = list;
    return { hasEarlier, next: { kind: "option", option: option.text } };
  }
  const control = next ?? controls.find((candidate) => {
    const target = targetOf(candidate);
    return isAfterTable(candidate) && isCalled(candidate, moreWords) && !isOff(candidate) && (!target || turnsPageOfAddress(target));
  });
  if (!control) {
    const isUnclear = (candidate: Element) => isAfterTable(candidate) && !isOff(candidate) && !targetOf(candidate) && isCalled(candidate, nextWords);
    return { hasEarlier, next: null, hasUnclearNext: controls.some(isUnclear) };
  }
  control.scrollIntoView({ block: "center", behavior: "instant" });
  await new Promise((resolve) => setTimeout(resolve, 50));
  const box = [...control.getClientRects()].find(({ width, height }) => width > 0 && height > 0);
  if (!box) return { hasEarlier, next: { kind: "covered" } };
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
  const hit = (control.getRootNode() as Document | ShadowRoot).elementFromPoint(x, y);
  return { hasEarlier, next: hit && holds(control, hit) ? { kind: next ? "next" : "more", x, y } : { kind: "covered" } };
}
