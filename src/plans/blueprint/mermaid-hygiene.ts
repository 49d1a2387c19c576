import type { PlanUpdateReceipt } from "#common/plans/plan-record.ts";
import { typedAmount } from "#common/text/typed-number.ts";

interface MermaidSanitizeResult {
  valid: boolean;
  /** The repaired text without its fence. */
  sanitized: string;
  wasModified: boolean;
  /** Why it is not valid. */
  reason?: string;
}

export type MermaidStatus = NonNullable<PlanUpdateReceipt["mermaidStatus"]>;

/** What a diagram that Mermaid knows begins with. It takes no other case. */
const header =
  /^(?:flowchart|graph|swimlane|sequenceDiagram|classDiagram|stateDiagram|erDiagram|journey|gantt|pie|quadrantChart|requirement|gitGraph|C4[A-Z]|mindmap|timeline|zenuml|sankey|xychart|block|packet|architecture|kanban|radar|treemap|treeView|venn|ishikawa|wardley|usecase|eventmodeling)/;

const fenced = /^([ \t]*)```mermaid[^\n]*\n([\s\S]*?)^[ \t]*```[ \t]*$/gim;

/** A quoted text, which is passed over, or an id with the label behind it. */
const labels = {
  risky: /[()&/$:]/,
  drawn: /[()&/:]/,
  pattern: /"[^"]*"|(?<![\p{L}\w.-])([\p{L}\w.-]+)(?:\[(?![([/\\"])([^[\]]*)\]|\{(?![{"])([^{}]*)\})/gu,
};

/** The same in a flowchart, where a label may hold what Mermaid takes for another shape. */
const flowchartLabels =
  /"[^"]*"|(?<edge>\|(?!\s*")([^|]*)\|)|(?<![\p{L}\w.-])([\p{L}\w.-]+)(?:\[(?![([/\\"])((?:[^[\]]|\[[^[\]]*\])*)\]|\{(?![{"])([^{}]*)\}|\((?![(["])((?:[^()]|\([^()]*\))*)\))/gu;
/** Circles, databases and the like have two signs on each side: "db[(Orders (main))]". */
const outlinedLabels = /"[^"]*"|(?<=[\p{L}\w])(\(\[|\[[(/]|\(\(|\[\[|\{\{)(?!\s*["(])(.{1,200}?)(\]\)|[)/]\]|\)\)|\]\]|\}\})(?=[\s;:&<=~-]|$)/gu;
const takenForShape = /[()[\]{}|"]/;
const link = "(?:-{2,9}[>xo]?|={2,9}>?|-\\.{1,9}->?|&)";
/** Mermaid's word for the end of a subgraph. */
const nodeCalledEnd = new RegExp(`(^\\s*(?=end\\s*(?:[[({]|${link}))|${link}\\s*(?:\\|[^|]*\\|\\s*)?)end(?![\\w.-])`, "g");
const bareTitle = /^(\s*subgraph\s+)(?=[^"[\]]*$)(.*(?:[()&/$:{}|]|\bend\b).*)$/;

/** The text of a plan's first diagram. */
export function firstMermaidDiagram(markdown: string): string | undefined {
  return markdown.replaceAll("\r\n", "\n").matchAll(fenced).next().value?.[2]?.trim();
}

/** The text with another first diagram. */
export function writeMermaidDiagram(markdown: string, diagram: string): string {
  const [first = ""] = markdown.match(fenced) ?? [];
  const written = `\`\`\`mermaid\n${withoutFence(diagram)}\n\`\`\``;
  return first ? markdown.replace(first, () => written) : [markdown, written].filter(Boolean).join("\n\n");
}

/** Repairs what models get wrong in a diagram most often, and tells whether it can be drawn. */
export function sanitizeMermaidDiagram(diagram: string): MermaidSanitizeResult {
  const text = withoutFence(diagram);
  const refused = (reason: string, sanitized = text) => ({ valid: false, sanitized, wasModified: sanitized !== text, reason });
  if (!text) return refused("Empty Mermaid diagram");

  // Settings may stand before the diagram, between two rules or in braces.
  const [settings = ""] = /^(?:---\n[\s\S]*?\n---\n)?(?:\s*%%\{[\s\S]*?\}%%)?/.exec(text) ?? [];
  const lines = text.slice(settings.length).split("\n");
  const top = lines.findIndex(isDrawn);
  const written = lines[top]?.trim() ?? "";
  const lowered = written.charAt(0).toLowerCase() + written.slice(1);
  // "Graph TD"
  const first = !header.test(written) && header.test(lowered) ? lowered : written;
  if (first !== written) lines[top] = first;
  if (!header.test(first)) return refused(`Unsupported or missing Mermaid header: "${first.slice(0, 40)}"`);

  const repair = (first.startsWith("sequence") && withoutBreaks) || (first.startsWith("pie") && asSlice);
  const repaired = /^(?:flowchart|graph)/.test(first) ? repairFlowchart(lines) : lines.map((line) => quoteLabels(repair ? repair(line) : line, labels.risky));
  const sanitized = (settings + repaired.join("\n")).trim();
  const drawn = repaired.filter(isDrawn);
  if (drawn.length < 2) return refused("Mermaid diagram has no body nodes or edges", sanitized);
  const unbalanced = drawn.find((line) => line.split('"').length % 2 === 0);
  if (unbalanced) return refused(`Unbalanced quote in Mermaid line: ${unbalanced.trim().slice(0, 60)}`, sanitized);
  return { valid: true, sanitized, wasModified: sanitized !== text };
}

/** Repairs the diagrams of a plan. In place of one that can't be drawn stands the last one that could. */
export function reconcileMermaidBlocks(markdown: string, priorDiagram?: string): { markdown: string; mermaidStatus: MermaidStatus } {
  const prior = priorDiagram === undefined ? undefined : sanitizeMermaidDiagram(priorDiagram);
  const text = markdown.replaceAll("\r\n", "\n");
  // Where it still stands, the broken one is another diagram.
  const fallback = prior?.valid && !text.includes(prior.sanitized) ? prior.sanitized : undefined;
  let mermaidStatus: MermaidStatus = "unchanged";
  const reconciled = text.replace(fenced, (fence, indent: string, content: string) => {
    const result = sanitizeMermaidDiagram(content.replaceAll(`\n${indent}`, "\n"));
    if (!result.valid && fallback === undefined) return fence;
    if (!result.valid) mermaidStatus = "recovered_prior_valid";
    else if (!prior?.valid || result.sanitized !== prior.sanitized) mermaidStatus = result.wasModified ? "sanitized" : "updated";
    const diagram = result.valid ? result.sanitized : fallback;
    return `\`\`\`mermaid\n${diagram}\n\`\`\``.replace(/^(?=.)/gm, indent);
  });
  return { markdown: reconciled, mermaidStatus };
}

/** Puts labels into quotes that Mermaid would stumble over. */
export function quoteRiskyMermaidLabels(diagram: string): string {
  return withoutFence(diagram)
    .split("\n")
    .map((line) => quoteLabels(line, labels.drawn))
    .join("\n");
}

function withoutFence(diagram: string): string {
  const text = diagram.replaceAll("\r\n", "\n").trim();
  const content = text.replace(/^```(?:mermaid)?[ \t]*\n/i, "");
  return content === text ? text : content.replace(/```$/, "").trim();
}

function isDrawn(line: string): boolean {
  return line.trim() !== "" && !line.trim().startsWith("%%");
}

function repairFlowchart(lines: readonly string[]): string[] {
  let open = 0;
  const repaired = lines.map((line) => {
    if (/^\s*subgraph(?:\s|$)/.test(line)) {
      open++;
      return line
        .replace(bareTitle, (_, word: string, title: string) => word + quoted(title))
        .replace(/^([^[]*)\[(?!\s*")([^\]]*)\]/, (found, before: string, text: string) => (labels.risky.test(text) ? `${before}[${quoted(text)}]` : found));
    }
    // Ids may begin with these letters, too.
    if (/^\s*end\s*;?\s*$/.test(line)) {
      open = Math.max(0, open - 1);
      return line;
    }
    return isDrawn(line) ? quoteFlowchartLabels(line.replace(/\s%%[^"%]*$/, "").replace(nodeCalledEnd, "$1End")) : line;
  });
  return [...repaired, ...Array<string>(open).fill("  end")];
}

function quoteLabels(line: string, risky: RegExp): string {
  if (!isDrawn(line)) return line;
  return line.replace(labels.pattern, (found: string, id?: string, inSquares?: string, inCurls?: string) => {
    const text = inSquares ?? inCurls;
    if (id === undefined || text === undefined || !risky.test(text)) return found;
    return inSquares === undefined ? `${id}{${quoted(text)}}` : `${id}[${quoted(text)}]`;
  });
}

/** A semicolon ends a message, unless it belongs to a sign such as "#35;". */
function withoutBreaks(line: string): string {
  const start = line.indexOf(":") + 1;
  const message = line.slice(start);
  const holdsOthers = /-[->x)]/.test(message);
  return start === 0 || holdsOthers ? line : line.slice(0, start) + message.replace(/(#\w{1,9})?;(?=\s+\S)/g, (found, sign?: string) => (sign ? found : ","));
}

/** "Hotel: 1,200 €" of a pie is "Hotel" : 1200. */
function asSlice(line: string): string {
  const [, indent = "", name = "", amount = ""] = /^(\s*)(?!\s|%%|(?:pie|title|accTitle|accDescr)\b)"?([^":]+)"?\s*:\s*([^:]*\d[^:]*)$/.exec(line) ?? [];
  const isWhole = /^\s*"[^"]+"\s*:\s*\d+(?:\.\d+)?\s*$/.test(line);
  const size = typedAmount(amount);
  return name && !isWhole && size > 0 ? `${indent}"${name.trim()}" : ${size}` : line;
}

function quoteFlowchartLabels(line: string): string {
  const outlined = line.replace(outlinedLabels, (found, open?: string, text = "", close = "") => (open && takenForShape.test(text) ? open + quoted(text) + close : found));
  return outlined.replace(flowchartLabels, (found: string, edge?: string, onEdge = "", id = "", inSquares?: string, inCurls?: string, inRound?: string) => {
    if (edge !== undefined) return takenForShape.test(onEdge) ? `|${quoted(onEdge)}|` : found;
    if (inRound !== undefined) return takenForShape.test(inRound) ? `${id}(${quoted(inRound)})` : found;
    const text = inSquares ?? inCurls ?? "";
    if (!labels.risky.test(text) && !takenForShape.test(text)) return found;
    return inSquares === undefined ? `${id}{${quoted(text)}}` : `${id}[${quoted(text)}]`;
  });
}

function quoted(label: string): string {
  return `"${label.replaceAll('"', "'").trim()}"`;
}
