import { parentOf, contains } from "../tree.ts";
import { pageOfPages, rangeOfRows } from "./table-surroundings.ts";
import { lineOf } from "./table-texts.ts";

const nextWords = /^(?:go to )?(?:the )?(?:next|older)(?: page| results| posts| \d+)?\s*[›»>→]*$|^[›»>→]$|^(?:nächste|weiter|suivant|siguiente)(?: seite)?\s*[›»>→]*$/i;
const moreWords = /^(?:load|show|see|view)(?: \d+)? more(?! (?:filter|option|detail|info|about|like|from))(?: \w+){0,2}$|^more(?: results)?$|^mehr (?:laden|anzeigen)$/i;

export function saysNext(control: Element): boolean {
  return isCalled(control, nextWords);
}

export function saysMore(control: Element): boolean {
  return isCalled(control, moreWords);
}

function isCalled(control: Element, pattern: RegExp): boolean {
  const names = [lineOf(control) || (control as HTMLInputElement).value, control.getAttribute("aria-label"), control.getAttribute("title")];
  return names.some((name) => pattern.test((name ?? "").trim()));
}

export function isOff(control: Element): boolean {
  const parts = [control, control.closest("li") ?? control];
  return (control as HTMLButtonElement).disabled || parts.some((part) => {
    return part.getAttribute("aria-disabled") === "true" || /(?:^|[\s_-])(?:is-)?disabled(?:$|[\s_-])/i.test(part.getAttribute("class") ?? "");
  });
}

/** Where a link leads; null for all that a script does. */
export function targetOf(control: Element): URL | null {
  return /^(?!#|javascript:)./i.test(control.getAttribute("href") ?? "") ? URL.parse((control as HTMLAnchorElement).href) : null;
}

/** Whether an address is this one with another page in it. */
export function turnsPageOfAddress({ origin, pathname, searchParams }: URL): boolean {
  const withoutPage = (path: string) => path.replace(/\/(?:page|seite|p)[/-]?\d+\/?$/i, "").replace(/\/$/, "");
  if (origin !== location.origin || withoutPage(pathname) !== withoutPage(location.pathname)) return false;
  const here = new URLSearchParams(location.search);
  return pathname !== location.pathname
    || [...searchParams].some(([name, value]) => here.get(name) !== value && /page|start|offset|from|after|cursor|skip|^(?:p|pg|pn|o)$/i.test(name));
}

/** What holds a control together with the numbers of the pages, or with how many there are. */
export function pagerAround(control: Element, table: Element): Element | null {
  const leadsElsewhere = targetOf(control) !== null;
  let around = outerOf(control);
  for (let height = 0; around && height < 5; around = outerOf(around), height += 1) {
    const holder = around;
    const isShared = contains(holder, table);
    const beside = [...holder.childNodes].filter((node) => !contains(node as Element, table));
    const words = isShared ? beside.map((node) => (node instanceof Element ? lineOf(node) : node.textContent?.trim())).join(" ") : lineOf(holder);
    if (words.length > 250 || /\b(?:step|schritt)\b/i.test(words)) return null;
    const name = isShared || leadsElsewhere ? "" : ["class", "id", "aria-label"].map((attribute) => holder.getAttribute(attribute)).join(" ");
    if (/pag(?:in|er|ing)/i.test(name) || rangeOfRows.test(words) || pageOfPages.test(words) || hasPageNumbers(words)) return holder;
    if (isShared) return null;
  }
  return null;
}

/** "1 2 3", but not "1 of 3". */
function hasPageNumbers(words: string): boolean {
  return [...words.matchAll(/(?<![\d.,:–-])(\d{1,5})[\s|·]+(?=(\d{1,5})(?![\d.,:]))/g)].some(([, one, other]) => Number(other) === Number(one) + 1);
}

/** The nearest element around one, also outside of its closed part. */
export function outerOf(element: Element): Element | null {
  let around = parentOf(element);
  while (around && !(around instanceof Element)) around = parentOf(around);
  return around;
}
