/*
 * Runs a function inside the live page that measures its outermost blocks and reads their text,
 * first image, colours and creation stacks. The answer crosses back as plain data and must fit the
 * schema before anything uses it. Each stack then becomes frames that the shell bridge may trace
 * to a source file, and the index tells how many of its sections use that file. The function that
 * runs in the page keeps its constants and helpers within itself, since it works apart from this
 * module.
 */
import { z } from "zod";
import type { AtlasIndex } from "#common/operations/atlas-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { toPageScript } from "#platform/page-script/to-page-script.ts";
import type { LiveWebviewHandle } from "../LiveWebview.tsx";
import { creationFrames } from "../pick/creation-frames.ts";
import type { GallerySection, GalleryThemeTokens } from "./gallery-section.ts";

/** It becomes a style of the studio's own page, and a line of a prompt. */
const hexSchema = z.string().regex(/^#(?:[\da-f]{2}){3,4}$/i);
const answerSchema = z.object({
  ok: z.literal(true),
  value: z.object({
    theme: z.object({ surfaceHex: hexSchema, accentHex: hexSchema, cardHex: hexSchema, radiusPx: z.number(), fontScale: z.number() }),
    sections: z.array(z.object({
      name: z.string(), headline: z.string(), subcopy: z.string(), stacks: z.array(z.string()),
      image: z.object({ src: z.string(), alt: z.string() }).nullable(),
    })),
  }),
});

export interface PageSections {
  sections: GallerySection[];
  theme: GalleryThemeTokens;
}

/** The parts of the page that the live view shows, with the place in the code that made each; null where they can't be read. */
export async function readPageSections(page: LiveWebviewHandle, cwd: string, index: AtlasIndex | null): Promise<PageSections | null> {
  // A rejected script, an answer that isn't ok and a single value that breaks the schema all end
  // as null here, so one bad colour loses the whole reading.
  const read = answerSchema.safeParse(await page.executeJavaScript(toPageScript(readSections, [])).catch(() => null)).data?.value;
  if (!read) return null;
  const pageUrl = page.getURL();
  // The lookups run side by side, yet Promise.all keeps their order, so `sec_0` is still the first
  // block in the page.
  const sections = await Promise.all(read.sections.map(async ({ name, headline, subcopy, stacks, image }, position): Promise<GallerySection> => {
    const frames = creationFrames(stacks).map(({ url, line, column }) => ({ url, line, column }));
    const answer = frames.length > 0 ? await getShellBridge()?.livePageFindSource?.({ cwd, pageUrl, frames }).catch(() => null) : null;
    const source = answer?.ok ? answer.source : null;
    // A section whose source is unknown counts as used once, which makes it `page_local`; it takes
    // two uses to be `shared_global`.
    const usedOnPagesCount = source ? pagesWith(source.filePath, index) : 1;
    return {
      id: `sec_${position}`, slug: name, title: headline || name, headline, subcopy, image,
      scope: usedOnPagesCount > 1 ? "shared_global" : "page_local",
      sourceFile: source?.filePath ?? "", sourceLine: source?.line ?? 0, status: "active", usedOnPagesCount,
    };
  }));
  return { sections, theme: { ...read.theme, glassBlurPx: 0 } };
}

function pagesWith(file: string, index: AtlasIndex | null): number {
  // An entry that has the file in both lists counts once. No index, or no match in it, still gives
  // 1.
  return Math.max(1, index?.sections.filter(({ files, sharedSpineFiles }) => files.includes(file) || sharedSpineFiles.includes(file)).length ?? 1);
}

/** Runs in the page. */
function readSections(): unknown {
  const mostSections = 24;
  const textOf = (element: Element | null | undefined, length: number) => ((element as HTMLElement | null | undefined)?.innerText ?? "").trim().replace(/\s+/g, " ").slice(0, length);

  const brush = new OffscreenCanvas(1, 1).getContext("2d", { willReadFrequently: true });

  /** Painted, for a page may also write its colours as oklch() or the like. */
  function hexOf(color: string): string {
    if (!brush) return "";
    // The one pixel is used again for each colour; uncleared, the last one would show through a
    // transparent colour and pass for it.
    brush.clearRect(0, 0, 1, 1);
    brush.fillStyle = color;
    brush.fillRect(0, 0, 1, 1);
    const [red = 0, green = 0, blue = 0, alpha = 0] = brush.getImageData(0, 0, 1, 1).data;
    // Only full transparency counts as no colour; any other alpha is dropped. Red 10, green 0,
    // blue 255 gives "#0a00ff", the padding keeping two digits for each part.
    return alpha === 0 ? "" : `#${[red, green, blue].map((part) => part.toString(16).padStart(2, "0")).join("")}`;
  }

  function stacksOf(element: Element): string[] {
    // React ends this key with a random suffix, so it can only be found by its beginning.
    const key = Object.keys(element).find((name) => name.startsWith("__reactFiber$"));
    const instance = key ? (element as unknown as Record<string, { _debugStack?: { stack?: string } } | undefined>)[key] : undefined;
    return typeof instance?._debugStack?.stack === "string" ? [instance._debugStack.stack] : [];
  }

  const marked = [...document.querySelectorAll("header, footer, nav, section, article, form, main > *")];
  const outer = marked.filter((element) => {
    const { width, height } = element.getBoundingClientRect();
    // The search goes through `marked`, not `outer`: a block inside a marked one is left out even
    // if the one around it is itself too small to be listed.
    return width > 100 && height > 24 && !marked.some((other) => other !== element && other.contains(element) && other.tagName !== "MAIN");
  });
  const button = document.querySelector("button, a[class*=button], a[class*=btn]");
  const body = getComputedStyle(document.body);
  const first = outer.find((element) => hexOf(getComputedStyle(element).backgroundColor));
  const look = button ? getComputedStyle(button) : body;
  // An empty colour would fail the schema, so each chain ends in a fixed one. A body font of 20px
  // gives a scale of 1.25.
  return {
    theme: {
      surfaceHex: hexOf(body.backgroundColor) || "#ffffff",
      accentHex: hexOf(look.backgroundColor) || hexOf(look.color) || "#000000",
      cardHex: (first && hexOf(getComputedStyle(first).backgroundColor)) || hexOf(body.backgroundColor) || "#ffffff",
      radiusPx: Number.parseFloat(look.borderRadius) || 0,
      fontScale: (Number.parseFloat(body.fontSize) || 16) / 16,
    },
    sections: outer.slice(0, mostSections).map((element) => {
      const heading = element.querySelector("h1, h2, h3, h4, legend");
      const image = element.querySelector("img");
      // `src` is taken as the markup writes it, so "/tea.png" stays relative. Without a paragraph,
      // `subcopy` falls back on the text of the whole block.
      return {
        name: element.getAttribute("aria-label") || element.id || element.tagName.toLowerCase(),
        headline: textOf(heading, 120),
        subcopy: textOf(element.querySelector("p") ?? element, 160),
        stacks: stacksOf(element),
        image: image && { src: image.getAttribute("src") ?? "", alt: image.alt },
      };
    }),
  };
}
