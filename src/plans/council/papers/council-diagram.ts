/*
 * Decides which reviewer diagrams may be drawn, and builds a Mermaid flowchart from the findings
 * when there is none. sanitizeCouncilDiagram unwraps the text and then either refuses it whole or
 * returns it without simple HTML tags. The fallback chart runs from the plan through section, trap
 * and fix to a last step, and passes its labels through node(), which keeps them from breaking the
 * syntax.
 */
import { oneLine } from "#common/text/one-line.ts";
import { shorten } from "#common/text/shorten.ts";
import type { CouncilFinding, CouncilRun } from "../council-types.ts";

const shortest = 18;
const longest = 4800;
/**
 * One match anywhere refuses the whole diagram; nothing is cut out to save the rest.
 */
const forbidden = /<script|<iframe|javascript:/i;
/**
 * A flowchart needs its direction as well: "flowchart TD" passes and a bare "flowchart" doesn't.
 */
const knownKinds = /^(?:(?:flowchart|graph)\s+(?:TD|TB|LR|RL|BT)|sequenceDiagram|stateDiagram(?:-v2)?|classDiagram|erDiagram)\b/i;
const htmlTags = /<\/?(?:b|i|br|div|span|strong|em)\b[^>]*>/gi;

/** A reviewer's diagram as it may be drawn; null for anything else. */
export function sanitizeCouncilDiagram(text: unknown): string | null {
  // Twice the limit leaves room for fences and escapes, which go before the exact length is
  // measured.
  if (typeof text !== "string" || text.length > 2 * longest) return null;
  // Escaped line breaks are turned into real ones first; otherwise a literal "\n" would remain
  // between the opening fence and the diagram, and the kind would not stand at the start.
  const diagram = text.replaceAll("\\n", "\n").trim().replace(/^```(?:mermaid)?\s*/i, "").replace(/\s*```$/, "").trim();
  if (diagram.length < shortest || diagram.length > longest || forbidden.test(diagram) || !knownKinds.test(diagram)) return null;
  return diagram.replace(htmlTags, " ");
}

const green = { fill: "#064e3b", stroke: "#34d399", color: "#d1fae5" };
const grey = { fill: "#1e293b", stroke: "#94a3b8", color: "#e2e8f0" };
const severityLooks: Record<CouncilFinding["severity"], typeof green> = {
  critical: { fill: "#4c0519", stroke: "#fb7185", color: "#ffe4e6" },
  high: { fill: "#451a03", stroke: "#fbbf24", color: "#fef3c7" },
  medium: grey,
  low: grey,
};

/** Stands in where no reviewer drew anything that can be shown. */
export function buildFallbackFindingsFlowchart(
  planTitle: string, findings: readonly CouncilFinding[], verdict: CouncilRun["verdict"],
): string {
  const lines = ["flowchart TD", `  ${node("PLAN", `Plan: ${planTitle.trim() || "Reviewed Plan"}`, 42)}`];
  if (findings.length === 0) {
    return [
      ...lines,
      `  PLAN --> ${node("GATE", "Architecture & Security Audit")}`,
      `  GATE --> ${node("PASS", "APPROVED · Zero Blocking Traps")}`,
      look("PASS", { ...green, color: "#ecfdf5" }),
    ].join("\n");
  }
  // Further findings are left out of the picture but stay in the review's text.
  const shown = findings.slice(0, 5);
  shown.forEach(({ severity, sectionRef, trap, concreteFix }, index) => {
    // The first finding gets S1, T1 and F1, and the links to READY below rebuild the same F ids.
    const [section, flaw, fix] = ["S", "T", "F"].map((letter) => letter + (index + 1)) as [string, string, string];
    lines.push(
      `  PLAN --> ${node(section, sectionRef, 36)}`,
      `  ${section} --> ${node(flaw, `[${severity.toUpperCase()}] ${trap}`, 44)}`,
      `  ${flaw} --> ${node(fix, `Fix: ${concreteFix}`, 44)}`,
      look(flaw, severityLooks[severity]),
      look(fix, green),
    );
  });
  return [
    ...lines,
    `  ${node("READY", verdict === "CRITICAL" ? "Resolve Critical Traps Before Build" : "Apply Selected Fixes & Re-Verify")}`,
    ...shown.map((_, index) => `  F${index + 1} --> READY`),
    look("PLAN", { fill: "#1c1917", stroke: "#fde68a", color: "#fef3c7" }),
    look("READY", { fill: "#172554", stroke: "#60a5fa", color: "#dbeafe" }),
  ].join("\n");
}

/**
 * Without a limit of its own, a label is measured against its own length.
 */
function node(id: string, label: string, most = label.length): string {
  // Inside the quotes these would end the label, or begin a tag.
  const safe = shorten(oneLine(label), most).replaceAll('"', "'").replace(/[<>`\\]/g, " ");
  // An empty label is drawn as a dash, so the box has something in it.
  return `${id}["${safe || "–"}"]`;
}

/**
 * The id must be one that a node() line of the same chart has used.
 */
function look(id: string, { fill, stroke, color }: typeof green): string {
  return `  style ${id} fill:${fill},stroke:${stroke},color:${color}`;
}
