/*
 * Holds fast what three builders make without a browser: the text for planned screens, the markup
 * for a picture and the record of a planned section. Their results are compared with literal
 * strings, so a change of wording, order or numbering shows here.
 */
import { expect, test } from "vitest";
import { sectionBlueprints, sectionFromBlueprint, type SectionBlueprint } from "./gallery-section.ts";
import { buildResponsivePictureSnippet } from "./responsive-picture.ts";
import { buildScreenFlowSpec } from "./screen-flow-spec.ts";

test("planned screens become a text to plan with", () => {
  expect(buildScreenFlowSpec("", [])).toBe("# Visual Wireframe Blueprint — Screen Flow Spec\n\n## Planned Screens (0)\n");
  // Cart has blocks and a next route, while Pay below lacks both: its "Flows To" line falls away
  // and an empty list gets the default blocks.
  const cart = { title: "Cart", route: "/cart", blocks: ["List", "Total"], nextRoute: "/pay" };
  // The first four lines are the headings and their blank lines.
  expect(buildScreenFlowSpec("Shop", [cart, { title: "Pay", route: "/pay", blocks: [] }]).split("\n").slice(4)).toEqual([
    "### Cart (`/cart`)", "- Status: 🔴 PLANNING", "- UI Blocks: List, Total", "- Flows To: `/pay`", "",
    "### Pay (`/pay`)", "- Status: 🔴 PLANNING", "- UI Blocks: Hero, Primary CTA", "",
  ]);
});

test.each([
  [{ src: "/tea.JPEG", alt: " Tea " }, "/tea-480w.avif 480w, /tea-820w.avif 820w, /tea-1440w.avif 1440w", "Tea"],
  [{ src: "/base.gif", alt: "", maxWidth: 900 }, "/base.gif-480w.avif 480w, /base.gif-820w.avif 820w, /base.gif-900w.avif 900w", "Quendrel responsive visual section asset"],
])("%o gets a file for each width", (image, avifSrcSet, seoAlt) => {
  // The ending .JPEG gives way to the width, but .gif stays in the name. A maxWidth of 900 takes
  // the place of 1440.
  const snippet = buildResponsivePictureSnippet(image);
  expect(snippet).toMatchObject({ avifSrcSet, seoAlt, webpSrcSet: avifSrcSet.replaceAll(".avif", ".webp") });
  expect(snippet.pictureSnippet).toContain(`alt="${seoAlt}" loading="lazy" decoding="async"`);
});

test("what a page says of a picture can't leave its attribute", () => {
  const { pictureSnippet } = buildResponsivePictureSnippet({ src: 'x" onerror="alert(1).png', alt: '"><script>' });
  expect(pictureSnippet).not.toMatch(/" onerror|<script>/);
});

test("a new section gets a number, a file and a scope", () => {
  // Hero has to stay first in the list, as the slugs below are spelled from its id.
  const hero = sectionBlueprints[0] as SectionBlueprint;
  expect([0, 1].map((count) => sectionFromBlueprint(hero, count).slug)).toEqual(["hero-1", "hero-2"]);
  const voices = { ...hero, id: "bp_voices", title: "Customer Voices", scope: "shared_global" };
  // The 7 takes the place of the clock, which makes the id predictable, and the shared scope makes
  // the page count 8.
  expect(sectionFromBlueprint(voices, 4, 7)).toMatchObject({ id: "sec_7", slug: "voices-5", sourceFile: "src/components/sections/CustomerVoices.tsx", sourceLine: 1, usedOnPagesCount: 8 });
});
