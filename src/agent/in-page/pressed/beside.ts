import { columnNameOf } from "../column-names.ts";
import { frames } from "../found.ts";
import { describe, wordsOfLabels } from "../names.ts";
import { withPanes } from "../panes.ts";
import { whileReading } from "../reading.ts";
import { parentOf } from "../tree.ts";
import { wordsInLine } from "./in-line.ts";
import { wholeTextWith } from "./near.ts";
import { choices, fields, realButtons } from "./parts.ts";
import { titlesOver } from "./titles-over.ts";

const tableRows = "tr, [role=row]";
const records = `${tableRows}, li, [role=listitem], article`;
const dialogs = "dialog, [role=dialog], [role=alertdialog]";
/** What they change is often named only by the words above them, as that of a frame is. */
const toldByPlace = `select, [role=combobox], [aria-haspopup=listbox], ${choices}, iframe`;
const longest = { holder: 600, place: 20_000, told: 200 };

/** The words of its row, without those of other buttons. */
export function readBeside(part: Element): string {
  return whileReading(() => {
    const alike = findAlike(part);
    const words = findBeside(part, alike);
    const titles = titlesOver(part, alike).filter((title) => !words.includes(title));
    return [...titles, words].filter(Boolean).join(" · ").slice(0, longest.told);
  });
}

/** What the document around a frame says: beside it, and as a whole. */
export function readAroundFrame(place: number): { beside: string; page: string } {
  const frame = frames()[place];
  return whileReading(() => (frame ? { beside: readBeside(frame), page: wholeTextWith(frame) } : { beside: "", page: "" }));
}

function findBeside(part: Element, alike: readonly Element[]): string {
  const holder = findHolder(part);
  const words = holder ? withPanes(holder, part).map((pane) => wordsWithout(part, pane as HTMLElement).join(" · ")).filter(Boolean).join(" · ") : "";
  const isShared = alike.some((other) => holder?.contains(other));
  if (holder?.matches(records)) return (isShared || part.matches(fields)) && holder.matches(tableRows) ? [words, columnNameOf(part)].filter(Boolean).join(" · ") : words;
  const isTold = words !== "" && words !== describe(part).label;
  if (isTold && !isShared) return words;
  return alike.length > 0 || (!isTold && part.matches(toldByPlace) && !part.matches("[role=option]")) ? findInLine(part, alike) || words : words;
}

/** In the smallest place around the part that has words in line with it. */
function findInLine(part: Element, alike: readonly Element[]): string {
  for (let place = parentOf(part); place instanceof Element && (place.textContent?.length ?? 0) <= longest.place; place = parentOf(place)) {
    const around = place;
    const others = alike.filter((other) => around.contains(other));
    const words = others.length > 0 || alike.length === 0 ? wordsInLine(part, place, others) : [];
    if (words.length > 0) return words.join(" · ");
  }
  return "";
}

function wordsWithout(part: Element, holder: HTMLElement): string[] {
  const others = [part as HTMLElement, ...holder.querySelectorAll<HTMLElement>(`${realButtons}, select`)];
  const text = others.reduce((rest, other) => rest.replace(other.innerText || "\n", "\n"), holder.innerText ?? "");
  return text.split(/[\t\n]+/).map((line) => line.trim()).filter((line) => /[\p{L}\p{N}]/u.test(line));
}

function findHolder(part: Element): HTMLElement | undefined {
  const holders: HTMLElement[] = [];
  for (let node = parentOf(part); node && node !== document.body; node = parentOf(node)) {
    if ((node as HTMLElement).innerText?.length > longest.holder) break;
    if (node.nodeType === Node.ELEMENT_NODE) holders.push(node as HTMLElement);
  }
  const countButtons = (holder?: Element) => holder?.querySelectorAll(realButtons).length;
  const withWords = holders.filter((holder) => wordsWithout(part, holder).length > 0);
  // Without such a sign, a row reaches as far as its own buttons.
  return withWords.find((holder) => holder.matches(`${records}, ${dialogs}`)) ?? withWords.findLast((some) => countButtons(some) === countButtons(withWords[0]));
}

/** The others that only their places tell from the part: "Confirm" in each row, and "19:00" and "20:30" below each day. */
function findAlike(part: Element): Element[] {
  const name = nameOf(part);
  const root = part.getRootNode() as Document | ShadowRoot;
  return [...root.querySelectorAll(part.localName)].filter((other) => other !== part && nameOf(other) === name);
}

function nameOf(part: Element): string {
  const isField = part.matches("select, textarea, iframe");
  const written = part.matches("[type=submit], [type=button]") ? part.getAttribute("value") : "";
  const said = [...wordsOfLabels(part), isField ? "" : part.textContent, written, part.getAttribute("title"), part.getAttribute("placeholder")].join(" ");
  // A button without a name shows a sign.
  return /[\p{L}\p{N}]/u.test(said) ? said.replace(/[^\p{L}]+/gu, " ").trim() : isField ? "" : part.innerHTML;
}
