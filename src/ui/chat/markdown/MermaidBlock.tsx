/*
 * Shows the source of a diagram until its picture is ready, and keeps showing it when drawing
 * fails. An effect asks for the picture, tries once more with repaired code, and stores the result
 * with the code it belongs to.
 */
import { useEffect, useState, type CSSProperties } from "react";
import { drawnDiagram, renderDiagram, type DiagramLook } from "../../kit/diagram-renderer.ts";
import { scrollsByKeyboard } from "./scrolls-by-keyboard.ts";

/** Made smaller than this, its letters can't be read: it rather scrolls sideways. */
const smallestScale = 0.7;

/** A diagram, or its text while it is being drawn and when it can't be. */
export function MermaidBlock({ code, look = "chat" }: { code: string; look?: DiagramLook }) {
  // A diagram that was drawn before appears at once, without its source flashing up first.
  const [picture, setPicture] = useState({ code, svg: drawnDiagram(code, look) });

  useEffect(() => {
    // Cleared when code or look change or the block goes away, so that a late result can't replace
    // a newer one.
    let isWanted = true;
    renderDiagram(code, look).catch(() => renderRepaired(code, look)).then(
      (svg) => isWanted && setPicture({ code, svg }),
      () => {},
    );
    return () => void (isWanted = false);
  }, [code, look]);

  // Compares the code only: after a change of look alone, the old picture stays until the new one
  // arrives.
  if (picture.code !== code || picture.svg === undefined) {
    return (
      <pre {...scrollsByKeyboard} className="overflow-x-auto rounded-control border border-line bg-window px-3 py-2.5 font-mono text-code -outline-offset-2">
        {code}
      </pre>
    );
  }
  return (
    <figure
      {...scrollsByKeyboard}
      aria-label="Diagram"
      style={{ "--least-width": `${widthOf(picture.svg) * smallestScale}px` } as CSSProperties}
      className="flex justify-center-safe overflow-x-auto rounded-control border border-line p-3 -outline-offset-2 [&>svg]:h-auto [&>svg]:max-w-full [&>svg]:min-w-(--least-width)"
      dangerouslySetInnerHTML={{ __html: picture.svg }}
    />
  );
}

/** Models write labels that Mermaid stumbles over. */
async function renderRepaired(code: string, look: DiagramLook): Promise<string> {
  const { sanitizeMermaidDiagram } = await import("#plans/blueprint/mermaid-hygiene.ts");
  return renderDiagram(sanitizeMermaidDiagram(code).sanitized, look);
}

function widthOf(svg: string): number {
  // Takes the third number of the view box: "0 0 1000 400" gives 1000, and so a least width of
  // 700px. Without a match it is 0, which sets no lower limit.
  return Number(/ viewBox="\S+ \S+ ([\d.]+)/.exec(svg)?.[1] ?? 0);
}
