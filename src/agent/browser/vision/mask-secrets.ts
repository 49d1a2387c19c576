import type { PageWorld } from "../snapshot/page-scripts/page-world.ts";

interface MaskingWorld extends PageWorld {
  daravorMasked?: { field: HTMLElement; before: string; priority: string }[];
}

/** Runs in the page: has fields that show a password or a one-time code draw dots, until it is called with false. */
export function maskSecrets(isMasked: boolean): void {
  const world = globalThis as MaskingWorld;
  const property = "-webkit-text-security";
  for (const { field, before, priority } of world.daravorMasked ?? []) field.style.setProperty(property, before, priority);
  world.daravorMasked = [];
  const kit = world.daravorKit;
  if (!isMasked || !kit) return;
  const mask = (root: ParentNode) => {
    for (const element of root.querySelectorAll("*")) {
      if (element.shadowRoot) mask(element.shadowRoot);
      if (element.localName !== "input" && element.localName !== "textarea") continue;
      const field = element as HTMLInputElement;
      if (!field.value || field.type === "password" || !kit.isSecret(field)) continue;
      world.daravorMasked?.push({ field, before: field.style.getPropertyValue(property), priority: field.style.getPropertyPriority(property) });
      field.style.setProperty(property, "disc", "important");
    }
  };
  mask(document.documentElement);
}
