import type { PageSize } from "./hosted-view.ts";

/** On a narrower page, sites leave out buttons and columns. */
const desktopWidth = 1024;
/** Smaller text can't be read. */
const smallestScale = 0.5;
/** Nobody sees more, and each point costs time. */
const highestDensity = 3;

export interface FittedPage extends PageSize {
  /** How many points of the owner's screen there are for one pixel of the page. */
  density: number;
  /** How many pixels of the pane there are for one of the page. */
  scale: number;
}

/** How large a page is in this pane: as wide as the pane, but never narrower than on a desktop. Then it is shown smaller. */
export function fitPage(pane: PageSize, screenDensity: number): FittedPage {
  const points = pane.width * screenDensity;
  const wanted = Math.max(pane.width, Math.min(desktopWidth, pane.width / smallestScale));
  const exact = Math.min(highestDensity, points / wanted);
  // The page is drawn with the very points that the pane has, as far as there are enough. Few densities do: each is a screen.
  const density = exact > 1 && wanted > pane.width ? Math.floor(exact * 4) / 4 : exact;
  const width = Math.round(density >= 1 && density < highestDensity ? points / density : wanted);
  const scale = pane.width / width;
  return { width, height: Math.round(pane.height / scale), density, scale };
}
