import { createContext, useContext } from "react";

/**
 * Whether a menu, sheet, dialog or toast lies over the page. Ask before showing what the page can't
 * cover, such as a phone's native browser. Everything that opens over the page carries `data-overlay`.
 */
export function isOverlayOpen(): boolean {
  return document.querySelector("[data-overlay]") !== null;
}

/** What menus, popovers and tooltips need to know of the dialog, sheet or popover they belong to. */
interface SurroundingOverlay {
  /** Their z order: they come later in the document, and so lie above it on the same layer. */
  layer: string;
  close?: () => void;
}

export const SurroundingOverlayContext = createContext<SurroundingOverlay>({ layer: "z-menu" });

export function useSurroundingOverlay(): SurroundingOverlay {
  return useContext(SurroundingOverlayContext);
}
