import type { PageWorld } from "../snapshot/page-scripts/page-world.ts";

/** A field, and where it stands in its page. */
interface SecretField {
  isPassword: boolean;
  /** The chosen tabs of the page itself. */
  activeSubTabs: string[];
  heading: string;
}

/**
 * Runs in the page, before a secret goes into the field that `findTarget` found: from now on neither pictures nor
 * readings show what it holds, and the browser doesn't remember it. Null when that can't be promised.
 */
export function prepareSecretField(): SecretField | null {
  const world = globalThis as PageWorld;
  const field = world.daravorTarget as HTMLInputElement | undefined;
  if (!field || !/^(?:input|textarea)$/.test(field.localName)) return null;
  (world.daravorSecrets ??= new WeakSet()).add(field);
  field.autocomplete = "off";
  field.style.setProperty("-webkit-text-security", "disc", "important");

  const tidy = (element: Element) => (element.textContent ?? "").replace(/\s+/g, " ").trim().slice(0, 80);
  const visible = (selector: string) => [...field.ownerDocument.querySelectorAll(selector)].filter((element) => element.checkVisibility());
  const heading = visible("h1, h2, h3, h4, h5, legend, [role=heading]")
    .findLast((element) => (field.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_PRECEDING) !== 0);
  const isPassword = field.type === "password";
  return { isPassword, activeSubTabs: visible("[role=tab][aria-selected=true]").map(tidy), heading: heading ? tidy(heading) : "" };
}
