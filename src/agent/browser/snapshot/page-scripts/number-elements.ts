import type { ElementDescription, PageWorld, RecordWords } from "./page-world.ts";

/** An element that can be used, as the page has it. */
export interface PageElement extends ElementDescription {
  id: string;
  /** #12 button "Save" */
  line: string;
  /** What the line tells it by from others of its name. */
  place: string;
  /** In its own document's pixels. */
  box: { x: number; y: number; width: number; height: number };
  /** Where it leads to, when it stands in a menu of the page. */
  route?: { path: string; isTab: boolean; isActive: boolean };
}

export interface NumberedElements {
  elements: PageElement[];
  lastNumber: number;
  /** How many there are besides, further away from the view. */
  omitted: number;
  /** How what lies over most of the part in view begins; "" when nothing does. */
  cover: string;
}

/**
 * Runs in the page after `leaveOutDoubles`: numbers what can be used there, on from `lastNumber` and from whatever an earlier run
 * of the studio has given. The part in view lies between `top` and `bottom`; null for the window's own height.
 */
export function numberElements(
  run: string, lastNumber: number, mostElements: number, top: number, bottom: number | null,
): NumberedElements {
  const world = globalThis as PageWorld;
  const { daravorKit: kit, daravorRecords: records, daravorUsable: usable = [], daravorWrappers: wrappers } = world;
  if (!kit || !records) return { elements: [], lastNumber, omitted: 0, cover: "" };
  const longestChoice = 12;
  const longestRow = 300;
  const longestValue = 300;
  const end = bottom ?? innerHeight;

  /** With its end, which may be a signature or the part of an address that matters. */
  const shortened = (value: string) => {
    const text = value.replace(/\s+/g, " ").trim();
    return text.length > longestValue ? `${text.slice(0, longestValue / 2)} […] ${text.slice(-longestValue / 2)}` : text;
  };
  const statesOf = (element: Element) => {
    const control = element.localName === "label" ? ((element as HTMLLabelElement).control ?? element) : element;
    const { type, value, checked, disabled, readOnly } = control as HTMLInputElement;
    const kind = kit.kindOf(control);
    const states: string[] = [];
    if (control.localName === "select") {
      const { options, selectedOptions } = control as HTMLSelectElement;
      const choices = [...options].slice(0, longestChoice).map((option) => `"${kit.tidy(option.text)}"`);
      const more = options.length > longestChoice ? ` and ${options.length - longestChoice} more` : "";
      const chosen = [...selectedOptions].slice(0, longestChoice).map((option) => `"${kit.tidy(option.text)}"`);
      states.push(`= ${chosen.join(" + ") || '""'} of ${choices.join(", ")}${more}`);
    } else if (type === "checkbox" || type === "radio") states.push(checked ? "(checked)" : "(not checked)");
    else if (kit.isSecret(control)) states.push(value ? "(filled)" : "(empty)");
    else if (/^(?:textbox|searchbox|combobox|spinbutton|slider|file field)$/.test(kind)) {
      const shown = kind === "combobox" || (control as HTMLElement).isContentEditable ? (control as HTMLElement).innerText : "";
      const written = value || shown || control.getAttribute("aria-valuetext") || control.getAttribute("aria-valuenow") || "";
      if (kit.tidy(written) && kit.tidy(written) !== kit.describe(control).label) states.push(`= "${shortened(written)}"`);
    }
    for (const name of ["checked", "selected", "pressed", "expanded", "invalid", "required"]) {
      if (control.getAttribute(`aria-${name}`) === "true") states.push(`(${name})`);
    }
    if (kind === "switch" && control.getAttribute("aria-checked") === "false") states.push("(not checked)");
    if (world.daravorFields?.hasCursor(control)) states.push("(has the cursor)");
    const isFolded = control.matches("details:not([open]) > summary");
    if (isFolded || control.getAttribute("aria-expanded") === "false") states.push("(closed)");
    if (disabled || control.getAttribute("aria-disabled") === "true" || control.closest("[inert]")) states.push("(disabled)");
    else if (readOnly || control.getAttribute("aria-readonly") === "true") states.push("(read only)");
    return states;
  };

  const routeOf = (element: Element, label: string): PageElement["route"] => {
    const isTab = element.getAttribute("role") === "tab";
    const isLink = element.localName === "a" && element.closest("nav, header, aside, [role=navigation], [role=menubar]") !== null;
    const target = isLink ? URL.parse((element as HTMLAnchorElement).href, location.href) : null;
    // Others write a mail or run a script.
    const isPage = target !== null && /^https?:$/.test(target.protocol);
    if (!label || (!isTab && !isPage)) return undefined;
    const path = isPage ? `${target.host === location.host ? "" : target.host}${target.pathname}${target.search}${target.hash}`.slice(0, 120) : "";
    const isActive = [element, wrappers?.get(element)].some((part) => {
      return /^(?:true|page|step|location)$/.test(part?.getAttribute("aria-selected") ?? part?.getAttribute("aria-current") ?? "");
    });
    return { path, isTab, isActive };
  };

  const all = usable.flatMap((element) => {
    const box = kit.boxOf(element);
    if (box.width < 2 || box.height < 2) return [];
    if (element.localName === "label") {
      // A label stands for its field only where that can't be seen itself.
      const field = (element as HTMLLabelElement).control?.getBoundingClientRect();
      if (field && field.width >= 2 && field.height >= 2) return [];
    }
    return [{ element, box, distance: Math.max(top - box.bottom, box.top - end, 0) }];
  });
  // A picture and the words below it often lead to the same page.
  const found = all.filter(({ element }, index) => {
    const before = all[index - 1]?.element;
    const isOnePage = element.localName === "a" && before?.localName === "a" && before.getAttribute("href") === element.getAttribute("href");
    return !isOnePage || kit.describe(before).label !== kit.describe(element).label;
  });
  const nearest = new Set(found.length > mostElements ? found.toSorted((one, other) => one.distance - other.distance).slice(0, mostElements) : found);
  const shown = found.filter((entry) => nearest.has(entry)).map((entry) => {
    const described = kit.describe(entry.element);
    return { ...entry, described, name: `${kit.kindOf(entry.element)} "${described.label}"` };
  });

  const namesakes = new Map<string, typeof shown>();
  for (const entry of shown) namesakes.set(entry.name, [...(namesakes.get(entry.name) ?? []), entry]);
  /** What its lists offer doesn't count, nor do the gaps between its parts, which many pages write with hundreds of spaces. */
  const isLong = (part: Element) => {
    const text = part.textContent ?? "";
    if (text.length <= longestRow) return false;
    const offered = [...part.querySelectorAll("select")].reduce((sum, list) => sum + (list.textContent?.length ?? 0), 0);
    return text.length - offered > 20 * longestRow || text.replace(/\s+/g, " ").length - offered > longestRow;
  };
  /** The row, or whatever belongs to this one of several elements with the same name alone. */
  const partOf = (element: Element, others: readonly { element: Element }[]) => {
    const index = others.findIndex((other) => other.element === element);
    const neighbours = [others[index - 1]?.element, others[index + 1]?.element].filter((other) => other !== undefined);
    let part = element;
    for (let around = kit.parentOf(part); around instanceof Element; around = kit.parentOf(around)) {
      const holder: Element = around;
      if (isLong(holder) || neighbours.some((other) => kit.contains(holder, other))) break;
      part = holder;
    }
    return part;
  };

  /** In a roster or calendar, many cells say the same: what tells them apart is read aloud, or heads their row and column. */
  const headingsOf = (element: Element, label: string) => {
    const aloud = kit.tidy(element.getAttribute("aria-label"));
    if (aloud && aloud !== label) return aloud;
    const cell = element.closest("td");
    const cellsOf = (row: HTMLTableRowElement | undefined) => [...(row?.cells ?? [])].flatMap((one) => Array<HTMLTableCellElement>(one.colSpan).fill(one));
    const top = cell && cellsOf(cell.closest("table")?.rows[0])[cellsOf(cell.closest("tr") ?? undefined).indexOf(cell)];
    const heads = [cell?.parentElement?.querySelector("th"), top?.localName === "th" ? top : null];
    return heads.map((head) => kit.tidy(head?.innerText)).filter(Boolean).join(", ");
  };

  const wordsOfRow = (around: Element) => {
    const text = (around as Partial<HTMLElement>).innerText ?? around.textContent ?? "";
    // What a list offers is no part of what the row says.
    return [...around.querySelectorAll("select")].reduce((rest, list) => rest.replace(list.innerText, " "), text);
  };
  const rows = shown.map((entry) => {
    const others = namesakes.get(entry.name) ?? [];
    const around = others.length > 1 ? partOf(entry.element, others) : entry.element;
    const words = around === entry.element ? "" : kit.lastingWords(around);
    return { ...entry, around, words, identity: JSON.stringify([entry.described, words]) };
  });
  // A link leads to the same page, whichever record is shown beside it.
  const isLink = ({ described: { href } }: (typeof rows)[number]) => /^(?!#|javascript:)./i.test(href);
  const recordWords = records.wordsAround(rows.filter((row) => !isLink(row)).map(({ element, words }) => ({ element, isInRow: words !== "" })));
  const named = rows.map((row) => ({ ...row, recordWords: isLink(row) ? [] : (recordWords.shift() ?? []) }));

  if (world.daravorRun !== run) {
    lastNumber = Math.max(lastNumber, world.daravorLastNumber ?? 0);
    Object.assign(world, { daravorRun: run, daravorNumbers: undefined, __vyraElementMap: undefined });
  }
  const numbers = (world.daravorNumbers ??= new WeakMap());
  const hands: Partial<NonNullable<PageWorld["daravorHands"]>> = world.daravorHands ?? {};
  // Forms react to what is filled in, and stay the same ones.
  const isOnlyFilledIn = hands.haveFilledIn && !hands.havePressed;
  Object.assign(hands, { haveFilledIn: false, havePressed: false });
  type Named = (typeof named)[number];
  const isSame = (known: { identity: string; words: readonly RecordWords[] } | undefined, now: Named) => {
    return known?.identity === now.identity && (isOnlyFilledIn || !records.areOthers(now.element, known.words, now.recordWords));
  };
  // Some pages draw everything anew all the time: what comes in an element's place, and says the same, takes over its number.
  const left = [...(world.__vyraElementMap ?? [])].filter(([, element]) => !element.isConnected);
  const numberOf = (now: Named) => {
    const known = numbers.get(now.element);
    if (known && isSame(known, now)) return known.id;
    const [before, ...more] = left.filter(([, element]) => numbers.get(element)?.identity === now.identity);
    const isOnlyOne = () => more.length === 0 && named.filter(({ identity }) => identity === now.identity).length === 1;
    if (before && isOnlyOne() && isSame(numbers.get(before[1]), now)) return before[0];
    lastNumber += 1;
    return String(lastNumber);
  };

  const map = (world.__vyraElementMap = new Map<string, Element>());
  const neighbours = (world.daravorNeighbours = new Map());
  const firstIn = new Map<Element, string>();
  const covers: (Element | null)[] = [];
  const elements = named.map((entry): PageElement => {
    const { element, box, distance, described, name, around, words, identity } = entry;
    const id = numberOf(entry);
    const before = numbers.get(element);
    // Between two records, a page may show none.
    const isEmptier = before?.id === id && !isOnlyFilledIn && before.words.length > entry.recordWords.length;
    numbers.set(element, { id, identity, words: isEmptier ? before.words : entry.recordWords });
    map.set(id, element);
    if (words) neighbours.set(id, { around, words });
    const first = firstIn.get(around);
    if (words && !first) firstIn.set(around, id);
    const row = words ? kit.tidy(wordsOfRow(around)).replace(described.label, "").replace(/ +/g, " ").trim() : "";
    const isOneOfMany = !first && (namesakes.get(name)?.length ?? 0) > 1;
    const beside = (row || (isOneOfMany ? headingsOf(element, described.label) : "")).slice(0, 60);
    const isInView = distance === 0 && box.bottom > 0 && box.top < innerHeight;
    const cover = isInView ? kit.coverOf(element) : null;
    if (isInView) covers.push(cover);
    const wrapper = wrappers?.get(element);
    const isAway = box.right + scrollX <= 0 && !first;
    const states = [first ? `beside #${first}` : beside && `at "${beside}"`, ...new Set([...statesOf(element), ...(wrapper ? statesOf(wrapper) : [])]), cover && "(covered)", isAway && "(on hover)"].filter(Boolean);
    return {
      ...described, id, place: beside, line: [`#${id} ${name}`, ...states].join(" "),
      box: { x: box.x, y: box.y, width: box.width, height: box.height },
      route: routeOf(element, described.label),
    };
  });
  world.daravorLastNumber = lastNumber;
  const over = covers.filter((cover) => cover !== null);
  const dialogs = over.map((element) => element.closest("dialog, [role=dialog], [role=alertdialog]") ?? element);
  const dialog = over.length > covers.length / 2 ? (dialogs[0] ?? null) : null;
  const cover = kit.tidy(dialog?.getAttribute("aria-label") || (dialog as HTMLElement | null)?.innerText);
  return { elements, lastNumber, omitted: found.length - elements.length, cover };
}
