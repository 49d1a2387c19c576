/*
 * Collects the short texts by which a page shows what it offers, such as its heading, filters,
 * columns, buttons and links. The reading function is handed to toPageScript, and its helpers
 * stand inside it, so it needs no other value of this module. Each list goes through the same
 * steps: find, keep what is visible, shorten, drop repeats and stop at a limit.
 */
import { toPageScript } from "#platform/page-script/to-page-script.ts";

/** What a page offers, in its own words. */
export interface PageSurfaceSnapshot {
  activeHeading: string;
  tabsAndFilters: string[];
  kpiCardLabels: string[];
  tableColumns: string[];
  primaryActions: string[];
  subNavItems: string[];
}

/** Answers a `PageScriptAnswer` with a `PageSurfaceSnapshot`. */
export const pageSurfaceProbeScript = toPageScript(readPageSurface, []);

function readPageSurface(): PageSurfaceSnapshot {
  const isVisible = (element: Element) => {
    const { width, height, top, bottom } = element.getBoundingClientRect();
    // Counts as visible from the window's top edge down to 2.2 window heights: at a height of
    // 1000, an element must begin above 2200. What is scrolled out above is left out.
    return width > 4 && height > 4 && bottom > 0 && top < innerHeight * 2.2;
  };
  const textOf = (element: Element) => {
    const { innerText, textContent, placeholder } = element as HTMLInputElement;
    // Empty texts fall through to the next source. The placeholder comes last, for input fields,
    // which have no text of their own.
    return (element.getAttribute("aria-label") || innerText || textContent || placeholder || "").replace(/\s+/g, " ").trim();
  };
  const collect = (length: number, most: number, ...selectors: string[]) => {
    const texts = new Map<string, string>();
    // Joined into one selector, the matches come in the order of the page, not of the arguments.
    // An h1 before the main part therefore wins over "main h1" as heading.
    for (const element of document.querySelectorAll(selectors.join())) {
      const text = isVisible(element) ? textOf(element).slice(0, length).trim() : "";
      // Single characters, such as icon letters, are dropped. "Save" and "SAVE" count once, in the
      // spelling found first.
      if (text.length > 1 && !texts.has(text.toLowerCase())) texts.set(text.toLowerCase(), text);
      if (texts.size === most) break;
    }
    return [...texts.values()];
  };
  const [heading] = collect(60, 6, "main h1", "main h2", "[role=main] h1", "h1", "[aria-current=page]", "[role=tab][aria-selected=true]");
  return {
    activeHeading: heading ?? document.title,
    tabsAndFilters: collect(
      44, 10, "[role=tab]", "select", "input[placeholder]", "[aria-haspopup=listbox]", "[data-testid*=filter i]", "[class*=filter i] button",
    ),
    // Below a table's header, each row may begin with somebody's name.
    tableColumns: collect(40, 12, "th:not(table:has(thead th) tbody th)", "[role=columnheader]"),
    kpiCardLabels: collect(
      48, 8, "[class*=card i] h2", "[class*=card i] h3", "[class*=tile i] h3", "[class*=summary i] h3", "[class*=metric i]",
    ),
    primaryActions: collect(38, 10, "main button", "header button", "[role=toolbar] button", "a[role=button]"),
    subNavItems: collect(38, 14, "nav a", "[role=navigation] a", "aside a", "[role=menuitem]"),
  };
}
