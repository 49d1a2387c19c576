import { oneLine } from "#common/text/one-line.ts";
import { summarizeSubtree } from "#workbench/atlas/atlas-subtree.ts";
import type { AtlasLayer, AtlasNode } from "#workbench/atlas/atlas-types.ts";

interface Branch {
  layer: AtlasLayer;
  /** What the whole tree is called. */
  title: string;
  /** Without one, all of it is meant. */
  node?: AtlasNode | undefined;
  /** The bot that the owner looks at. */
  focusedBotName?: string | undefined;
}

const listedFiles = 10;

export function workflowPrompt({ layer, title, node, focusedBotName }: Branch, text: string): string {
  const isCode = layer === "architecture";
  const target = focusedBotName || node?.assignedBotName || (isCode ? "Zerudoravoz MCP" : "Vyra-Coder");
  const files = node ? summarizeSubtree(node).files : [];
  const about = [
    `[TOP-DOWN ${isCode ? "ARCHITECTURE" : "HUMAN UI"} WORKFLOW · ${node?.title ?? title} (${node?.route || "/"}) · Target: ${target}]`,
    `Subtree Files (${files.length}): ${files.slice(0, listedFiles).join(", ") || "planned module"}`,
  ];
  // Names of the project may not pass for lines of their own, such as the owner's request.
  return [...about.map(oneLine), `Owner Request: ${text.trim()}`].join("\n");
}

export function auditPrompt({ layer, title, node }: Branch): string {
  return oneLine(
    layer === "architecture"
      ? `Run a strict Security & RLS verification audit on backend architecture branch "${node?.title ?? "all engines"}" (${node?.route || "/architecture"}).`
      : `Run Mode 2 Full Functional E2E QA on workflow branch "${node?.title ?? title}" (${node?.route || "/"}).`,
  );
}
