import { found } from "./found.ts";
import { kindOf } from "./kinds.ts";
import { describe } from "./names.ts";

/** For the host, which asks the program itself: null before the first reading. */
export function describeUsable(most: number): { element: Element; label: string; kind: string }[] | null {
  const usable = found.usable.filter((element) => element.isConnected);
  const shown = usable.filter((element) => element.checkVisibility()).slice(0, most);
  return usable.length > 0 ? shown.map((element) => ({ element, label: describe(element).label, kind: kindOf(element) })) : null;
}
