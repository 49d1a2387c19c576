import { allElements, buttonsIn } from "./parts.ts";

/** What can be told of a form for a password before anything is typed into it. */
export interface FormPlace {
  /** The page of the same site that was there before, unless the server itself has led on from there; "" for none. */
  cameFrom: string;
  /** Where its buttons would send what is typed. Empty where only a script knows. */
  sendsTo: readonly string[];
}

export function readFormPlace(): FormPlace {
  const field = allElements().find((element) => element.matches("input[type=password]")) as HTMLInputElement | undefined;
  const form = field?.form;
  // A field may hide what is asked of its form.
  const targets = form ? [Element.prototype.getAttribute.call(form, "action"), ...buttonsIn(form).map((button) => button.getAttribute("formaction"))] : [];
  const [opening] = performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
  const { navigation } = globalThis as { navigation?: { activation?: { from?: { url?: string | null } | null } | null } };
  return {
    cameFrom: opening?.redirectCount ? "" : (navigation?.activation?.from?.url ?? document.referrer),
    sendsTo: targets.flatMap((target) => (target && URL.parse(target, document.baseURI)?.href) || []),
  };
}
