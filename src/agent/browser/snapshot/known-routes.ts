import type { PageElement } from "./page-scripts/number-elements.ts";

const mostRoutes = 28;

export interface KnownRoutes {
  /** "" when the page has no menu. */
  block: string;
  /** The numbers of the elements in it. */
  named: ReadonlySet<string>;
}

/** The pages and sub-tabs that the page's own menus lead to, each once. */
export function listKnownRoutes(elements: readonly PageElement[]): KnownRoutes {
  const seen = new Set<string>();
  const kept = elements.filter(({ label, route }) => {
    const name = label.trim().toLowerCase();
    if (!route || !name || seen.size === mostRoutes) return false;
    const key = `${route.isTab ? "tab" : route.path.toLowerCase()}::${name}`;
    if (seen.has(key)) return false;
    seen.add(key);
    return true;
  });
  if (kept.length === 0) return { block: "", named: new Set() };
  const lines = kept.map(({ id, label, route }) => {
    const place = route?.isTab ? " (sub-tab)" : route?.path && ` -> ${route.path}`;
    return `• [#${id}] "${label}"${place || ""}${route?.isActive ? " [ACTIVE]" : ""}`;
  });
  const block = [`[🧭 KNOWN SITE ROUTES / NAVIGATION LINKS (${kept.length})]:`, ...lines].join("\n");
  return { block, named: new Set(kept.map(({ id }) => id)) };
}
