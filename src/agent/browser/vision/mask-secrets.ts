import type { PageWorld } from "../snapshot/page-scripts/page-world.ts";

interface MaskingWorld extends PageWorld {
  daravorMasked?: { element: HTMLElement; before: string; priority: string }[];
  /** The pictures that are being taken now, with the time at which each began. */
  daravorPictures?: Map<string, number>;
}

/**
 * Runs in the page: has fields that show a password or a one-time code, and whatever shows a service's key, draw dots, until
 * it was called with false for each picture. Gives how many do; null where the page hasn't been read yet, so that nobody knows.
 */
export function maskSecrets(picture: string, isMasked: boolean, keyPattern: string): number | null {
  const world = globalThis as MaskingWorld;
  const property = "-webkit-text-security";
  const pictures = (world.daravorPictures ??= new Map());
  pictures.delete(picture);
  // The end of one that got lost must not hide the fields for ever.
  for (const [id, begunAt] of pictures) if (Date.now() - begunAt > 10_000) pictures.delete(id);
  if (isMasked) pictures.set(picture, Date.now());
  for (const { element, before, priority } of world.daravorMasked ?? []) element.style.setProperty(property, before, priority);
  const masked: MaskingWorld["daravorMasked"] = (world.daravorMasked = []);
  const kit = world.daravorKit;
  if (!kit) return null;
  if (pictures.size === 0) return 0;
  const key = new RegExp(keyPattern);
  const showsSecret = (element: Element) => {
    if (/^(?:script|style)$/.test(element.localName)) return false;
    if (!/^(?:input|textarea)$/.test(element.localName)) {
      return Array.from(element.childNodes).some((node) => node.nodeType === Node.TEXT_NODE && key.test(node.nodeValue ?? ""));
    }
    const { type, value } = element as HTMLInputElement;
    return value !== "" && type !== "password" && (kit.isSecret(element) || key.test(value));
  };
  const mask = (root: ParentNode) => {
    for (const element of root.querySelectorAll<HTMLElement>("*")) {
      if (element.shadowRoot) mask(element.shadowRoot);
      if (!showsSecret(element)) continue;
      const { style } = element;
      masked.push({ element, before: style.getPropertyValue(property), priority: style.getPropertyPriority(property) });
      style.setProperty(property, "disc", "important");
    }
  };
  mask(document.documentElement);
  return masked.length;
}
