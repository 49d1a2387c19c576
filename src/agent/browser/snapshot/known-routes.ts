import type { PageElement } from "../../in-page/number-elements.ts";

const mostRoutes = 28;

export interface KnownRoutes {
  /** "" when the page has no menu. */
  block: string;
  /** The numbers of the elements in it, and of those that lead to the same pages under the same names. */
  named: ReadonlySet<string>;
}

/** The pages and sub-tabs that the page's own menus lead to, each once. */
export function listKnownRoutes(elements: readonly PageElement[]): KnownRoutes {
  const seen = new Set<string>();
  const named = new Set<string>();
  const kept = elements.filter(({ id, label, route }) => {
    const name = label.trim().toLowerCase();
    if (!route || !name) return false;
    const key = `${route.isTab ? "tab" : route.path.toLowerCase()}::${name}`;
    const isNew = !seen.has(key);
    if (isNew && seen.size === mostRoutes) return false;
    // Two tabs of one name open different things.
    if (isNew || !route.isTab) named.add(id);
    seen.add(key);
    return isNew;
  });
  if (kept.length === 0) return { block: "", named: new Set() };
  const lines = kept.map(({ id, label, route }) => {
    const place = route?.isTab ? " (sub-tab)" : route?.path && ` -> ${route.path}`;
    return `• [#${id}] "${label}"${place || ""}${route?.isActive ? " [ACTIVE]" : ""}`;
  });
  const block = [`[🧭 KNOWN SITE ROUTES / NAVIGATION LINKS (${kept.length})]:`, ...lines].join("\n");
  return { block, named };
}
