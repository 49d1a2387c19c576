import { useEffect, useState } from "react";
import { sanitizeMermaidDiagram } from "#plans/blueprint/mermaid-hygiene.ts";
import { drawnDiagram, renderDiagram, type DiagramLook } from "../../kit/diagram-renderer.ts";

/** A diagram, or its text while it is being drawn and when it can't be. */
export function MermaidBlock({ code, look = "chat" }: { code: string; look?: DiagramLook }) {
  const [picture, setPicture] = useState({ code, svg: drawnDiagram(code, look) });

  useEffect(() => {
    let isWanted = true;
    // Models write labels that Mermaid stumbles over.
    renderDiagram(code, look).catch(() => renderDiagram(sanitizeMermaidDiagram(code).sanitized, look)).then(
      (svg) => isWanted && setPicture({ code, svg }),
      () => {},
    );
    return () => void (isWanted = false);
  }, [code, look]);

  if (picture.code !== code || picture.svg === undefined) {
    return (
      <pre className="overflow-x-auto rounded-control border border-line bg-window px-3 py-2.5 font-mono text-code -outline-offset-2">
        {code}
      </pre>
    );
  }
  return (
    <figure
      aria-label="Diagram"
      className="flex justify-center overflow-x-auto rounded-control border border-line p-3 [&>svg]:h-auto [&>svg]:max-w-full"
      dangerouslySetInnerHTML={{ __html: picture.svg }}
    />
  );
}
