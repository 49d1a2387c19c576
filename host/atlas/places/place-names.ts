import { posix } from "node:path";

/** "Order history" of "order-history", "orderHistory" and "OrderHistoryPage". */
export function titleOf(name: string): string {
  const words = name.replace(/\.\w+$/, "").replace(/([a-z\d])([A-Z])/g, "$1 $2").split(/[^\p{L}\p{N}]+/u).filter(Boolean);
  const telling = words.length > 1 ? words.filter((word, index) => index === 0 || !/^(?:page|view|screen|route)$/i.test(word)) : words;
  const text = telling.map((word) => (/^[A-Z\d]{2,}$/.test(word) ? word : word.toLowerCase())).join(" ");
  return text.charAt(0).toUpperCase() + text.slice(1);
}

export function placeSlugOf(path: string): string {
  return path.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, "-").replace(/^-+|-+$/g, "");
}

/** Of a page whose address ends in a value, its file may tell more: "ProductDetail.tsx". */
export function titleOfPage(path: string, file: string | undefined): string {
  const steps = path.split("/").filter(Boolean);
  const last = steps.at(-1);
  if (!last) return "Home";
  if (!/^[:*]/.test(last)) return titleOf(last);
  const name = posix.basename(file ?? "").replace(/\.\w+$/, "");
  if (name && !/^(?:\+?page|index|routes?|router|app|main|server|\[.*\]|\$.*)$/i.test(name)) return titleOf(name);
  const above = steps.findLast((step) => !/^[:*]/.test(step));
  const value = last === "*" ? "address" : titleOf(last.slice(1)).toLowerCase();
  return above ? `${titleOf(above)} by ${value}` : `By ${value}`;
}

/** The same name never stands for two places. */
export function uniqueSlugs<Place extends { slug: string }>(places: readonly Place[]): Place[] {
  const taken = new Set<string>();
  return places.map((place) => {
    const base = place.slug || "place";
    let slug = base;
    for (let number = 2; taken.has(slug); number += 1) slug = `${base}-${number}`;
    taken.add(slug);
    return { ...place, slug };
  });
}
