/** A part of a page, as it stands there or as it is to be built. */
export interface GallerySection {
  id: string;
  /**
   * For a planned section, the blueprint's id without its "bp_" and a running number.
   */
  slug: string;
  title: string;
  /** "shared_global": several pages have it. */
  scope: string;
  /** "" where the page doesn't tell. */
  sourceFile: string;
  /**
   * Has no meaning while sourceFile is empty.
   */
  sourceLine: number;
  status: string;
  usedOnPagesCount: number;
  headline: string;
  subcopy: string;
  /**
   * Markup for all widths is offered only where src isn't empty.
   */
  image?: { src: string; alt: string } | null;
  /** Only planned: it comes from a blueprint. */
  isNew?: boolean;
}

export interface GalleryThemeTokens {
  surfaceHex: string;
  /**
   * The gallery reads this and cardHex digit by digit, so both need the form # and six digits.
   */
  accentHex: string;
  cardHex: string;
  radiusPx: number;
  /**
   * In pixels; 0 means no blur.
   */
  glassBlurPx: number;
  fontScale: number;
}

export interface SectionBlueprint {
  /** Begins with "bp_". */
  id: string;
  /**
   * Becomes the file name once its spaces are gone, so it may hold nothing else that a file name
   * can't.
   */
  title: string;
  scope: string;
  headline: string;
  subcopy: string;
}

/**
 * The menu for new sections keeps this order.
 */
export const sectionBlueprints: readonly SectionBlueprint[] = [
  { id: "bp_hero", title: "Hero", scope: "page_local", headline: "What you offer, in a line", subcopy: "Whom it is for, and the one thing to do next." },
  { id: "bp_features", title: "Features", scope: "page_local", headline: "Three reasons", subcopy: "Each with a picture and two sentences." },
  { id: "bp_pricing", title: "Pricing", scope: "page_local", headline: "What it costs", subcopy: "Plans side by side, the usual one marked." },
  { id: "bp_voices", title: "Customer Voices", scope: "page_local", headline: "What customers say", subcopy: "Names, faces and short quotes." },
  { id: "bp_questions", title: "Questions", scope: "page_local", headline: "Questions and answers", subcopy: "Folded, the most frequent first." },
  { id: "bp_footer", title: "Footer", scope: "shared_global", headline: "Where to go from here", subcopy: "Contact, legal notes and the main pages." },
];

/**
 * Looks nothing up: file, line and page count follow from the blueprint alone, as the section has
 * yet to be built. A given now fixes the id, which otherwise comes from the clock.
 */
export function sectionFromBlueprint({ id, title, scope, headline, subcopy }: SectionBlueprint, sectionCount: number, now = Date.now()): GallerySection {
  return {
    id: `sec_${now}`,
    slug: `${id.replace(/^bp_/, "")}-${sectionCount + 1}`,
    title, scope, headline, subcopy,
    sourceFile: `src/components/sections/${title.replace(/\s+/g, "")}.tsx`,
    sourceLine: 1,
    status: "active",
    usedOnPagesCount: scope === "shared_global" ? 8 : 1,
    isNew: true,
  };
}
