import type { InitializeConfig } from "mermaid";
import { withoutLoads } from "./without-loads.ts";

/** What stands in a diagram comes from a model: no scripts, and no links to anything but web pages. */
const look: InitializeConfig = {
  startOnLoad: false,
  securityLevel: "strict",
  theme: "dark",
  darkMode: true,
  fontFamily: '"Inter Variable", sans-serif',
  themeVariables: {
    darkMode: true,
    background: "#0A0A0D",
    primaryColor: "#18181E",
    primaryBorderColor: "#3F3F46",
    primaryTextColor: "#F4F4F6",
    lineColor: "#71717A",
    // The dark theme gives these colours of its own.
    mainBkg: "#18181E",
    nodeBorder: "#3F3F46",
    clusterBkg: "#111116",
    noteBkgColor: "#27272A",
    noteBorderColor: "#3F3F46",
    noteTextColor: "#F4F4F6",
  },
};

const mostKept = 60;
const drawn = new Map<string, string>();

/** The picture of a Mermaid text that was drawn before, so that a chat that opens again doesn't jump. */
export function drawnDiagram(text: string): string | undefined {
  return drawn.get(text);
}

/** Draws a Mermaid text as SVG markup; fails when the text is no diagram. */
export async function renderDiagram(text: string): Promise<string> {
  const known = drawn.get(text);
  if (known !== undefined) return known;
  const { render } = await import("mermaid");
  const id = `vyra_mmd_${Math.random().toString(36).slice(2, 9).padEnd(7, "0")}`;
  const { svg: written } = await render(id, text, { config: look });
  const svg = withoutLoads(written);
  if (drawn.size >= mostKept) drawn.clear();
  drawn.set(text, svg);
  return svg;
}
