import type { InitializeConfig } from "mermaid";
import { withoutLoads } from "./without-loads.ts";

/** What stands in a diagram comes from a model: no scripts, and no links to anything but web pages. */
const safely: InitializeConfig = { startOnLoad: false, securityLevel: "strict", suppressErrorRendering: true };

const chatLook: InitializeConfig = {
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

const planLook: InitializeConfig = {
  theme: "base",
  fontFamily: 'system-ui, "Segoe UI", sans-serif',
  themeVariables: {
    darkMode: true,
    background: "#09090D",
    primaryColor: "#171723",
    primaryTextColor: "#F4F4F6",
    primaryBorderColor: "#FDE68A",
    lineColor: "#71717A",
    secondaryColor: "#12121C",
    tertiaryColor: "#0E0E16",
    noteBkgColor: "#1C1917",
    noteTextColor: "#FDE68A",
    noteBorderColor: "#F59E0B",
  },
};

const looks = { chat: chatLook, plan: planLook };
export type DiagramLook = keyof typeof looks;

const mostKept = 60;
const drawn = new Map<string, string>();

/** The picture of a Mermaid text that was drawn before, so that a chat that opens again doesn't jump. */
export function drawnDiagram(text: string, look: DiagramLook = "chat"): string | undefined {
  return drawn.get(`${look}\n${text}`);
}

/** Draws a Mermaid text as SVG markup; fails when the text is no diagram. */
export async function renderDiagram(text: string, look: DiagramLook = "chat"): Promise<string> {
  const known = drawnDiagram(text, look);
  if (known !== undefined) return known;
  const { render } = await import("mermaid");
  const id = `vyra_mmd_${Math.random().toString(36).slice(2, 9).padEnd(7, "0")}`;
  const { svg: written } = await render(id, text, { config: { ...safely, ...looks[look] } });
  // As one picture, it would keep its words from those who can't see it.
  const svg = withoutLoads(written).replace(' role="img"', ' role="group"');
  if (drawn.size >= mostKept) drawn.clear();
  drawn.set(`${look}\n${text}`, svg);
  return svg;
}
