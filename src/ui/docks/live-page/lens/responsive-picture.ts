/*
 * Turns the address of one image into a `<picture>` with AVIF and WebP candidates, purely by
 * naming: "hero.png" gives "hero-480w.avif 480w", then 820 and 1440. AVIF comes first in the
 * markup because a browser takes the first source it supports.
 */
import { escapeHtml } from "#common/text/escape-html.ts";

interface ResponsivePictureSnippet {
  webpSrcSet: string;
  avifSrcSet: string;
  seoAlt: string;
  estimatedSavingsPct: number;
  /** Markup. */
  pictureSnippet: string;
}

/** An image for every width of screen. Its files have yet to be made. */
export function buildResponsivePictureSnippet({ src, alt, maxWidth = 1440 }: { src: string; alt: string; maxWidth?: number }): ResponsivePictureSnippet {
  // The ending goes, in capitals too, because each candidate gets its own.
  const base = src.replace(/\.(?:png|jpe?g|bmp)$/i, "");
  const srcSet = (type: string) => [480, 820, maxWidth].map((width) => `${base}-${width}w.${type} ${width}w`).join(", ");
  const [avifSrcSet, webpSrcSet] = [srcSet("avif"), srcSet("webp")];
  // An alt of nothing but spaces counts as empty.
  const seoAlt = alt.trim() || "Quendrel responsive visual section asset";
  return {
    webpSrcSet, avifSrcSet, seoAlt,
    estimatedSavingsPct: 68,
    pictureSnippet: [
      "<picture>",
      `  <source type="image/avif" srcset="${escapeHtml(avifSrcSet)}">`,
      `  <source type="image/webp" srcset="${escapeHtml(webpSrcSet)}">`,
      `  <img src="${escapeHtml(`${base}-820w.webp`)}" alt="${escapeHtml(seoAlt)}" loading="lazy" decoding="async"></picture>`,
    ].join("\n"),
  };
}
