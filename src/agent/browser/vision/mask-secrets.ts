import type { PageWorld } from "../snapshot/page-scripts/page-world.ts";

interface MaskingWorld extends PageWorld {
  daravorMasked?: { field: HTMLElement; before: string; priority: string }[];
  /** The pictures that are being taken now, with the time at which each began. */
  daravorPictures?: Map<string, number>;
}

/**
 * Runs in the page: has fields that show a password or a one-time code draw dots, until it was called with false for each
 * picture. Gives how many do; null where the page hasn't been read yet, so that nobody knows.
 */
export function maskSecrets(picture: string, isMasked: boolean): number | null {
  const world = globalThis as MaskingWorld;
  const property = "-webkit-text-security";
  const pictures = (world.daravorPictures ??= new Map());
  pictures.delete(picture);
  // The end of one that got lost must not hide the fields for ever.
  for (const [id, begunAt] of pictures) if (Date.now() - begunAt > 10_000) pictures.delete(id);
  if (isMasked) pictures.set(picture, Date.now());
  for (const { field, before, priority } of world.daravorMasked ?? []) field.style.setProperty(property, before, priority);
  const masked: MaskingWorld["daravorMasked"] = (world.daravorMasked = []);
  const kit = world.daravorKit;
  if (!kit) return null;
  if (pictures.size === 0) return 0;
  const mask = (root: ParentNode) => {
    for (const element of root.querySelectorAll("*")) {
      if (element.shadowRoot) mask(element.shadowRoot);
      if (element.localName !== "input" && element.localName !== "textarea") continue;
      const field = element as HTMLInputElement;
      if (!field.value || field.type === "password" || !kit.isSecret(field)) continue;
      masked.push({ field, before: field.style.getPropertyValue(property), priority: field.style.getPropertyPriority(property) });
      field.style.setProperty(property, "disc", "important");
    }
  };
  mask(document.documentElement);
  return masked.length;
}
