/*
 * Turns the owner's instruction and the page element he pointed at into one contract, as a payload
 * of data and as a prompt of lines. The payload is built first, with its lists already cut and its
 * fallbacks filled in, and the prompt takes its source, tokens, errors and instruction from there,
 * so that the two agree. Missing parts leave their lines out of the prompt, but stay in the
 * payload as null, an empty list or a default.
 */
import { oneLine } from "#common/text/one-line.ts";
import { findTargetEngine } from "./target-engines.ts";

interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** What the owner has pointed at last, as far as it is known. */
export interface VisualSelection {
  selector: string;
  route?: string;
  url?: string;
  /** "<source file>:<line>" */
  nodeId?: string;
  tagName?: string;
  textSnippet?: string;
  filePath?: string;
  line?: number;
  componentName?: string;
  sectionTitle?: string;
  /** Such as "accent:#fde68a" or "radius:8px". */
  themeGuideTokens?: readonly string[];
  boundingBox?: Box;
  computedStyles?: Readonly<Record<string, string>>;
  updatedAt?: number;
}

export interface VisualTask {
  instruction: string;
  consoleErrors?: readonly string[] | undefined;
  /** Those of the selection when left out. */
  themeTokens?: readonly string[] | undefined;
  sectionTitle?: string | undefined;
  files?: readonly string[] | undefined;
}

interface TaskWithSelection extends VisualTask {
  engine?: string | undefined;
  selection?: VisualSelection | null | undefined;
}

/**
 * The first three limit the entries of a list, the others the characters of one text. The payload
 * may hold 160 characters of an element's text, while the prompt shows 140.
 */
const most = { tokens: 12, errors: 8, files: 12, text: 160, shownText: 140, shownError: 200 };

/** The owner's wish with what a coding program needs to find the place in the code: as data, and as a text for any model. */
export function buildVisualToCodeContract(task: TaskWithSelection) {
  const { selection, sectionTitle, themeTokens, consoleErrors = [], files = [] } = task;
  const { id: engine, label: engineLabel } = findTargetEngine(task.engine);
  // An empty title counts as none, so the selection's is tried next. When both are empty, payload
  // and prompt each fill in words of their own.
  const title = sectionTitle || selection?.sectionTitle;
  const structuredPayload = {
    protocol: "quendrel.visual_to_code.v1",
    targetEngine: engine,
    sectionTitle: title || "Active Workspace",
    sourceLocation: sourceOf(selection) || files[0] || "active section",
    domNode: selection ? domNodeOf(selection) : null,
    themeGuideTokens: (themeTokens ?? selection?.themeGuideTokens ?? []).slice(0, most.tokens),
    liveConsoleErrors: consoleErrors.slice(0, most.errors),
    candidateFiles: files.slice(0, most.files),
    instruction: task.instruction.trim(),
  } as const;

  // These lists are already cut, so the number in the heading of the errors is that of the lines
  // below it: ten errors give "(8)" and eight lines.
  const { sourceLocation, themeGuideTokens, liveConsoleErrors, instruction } = structuredPayload;
  const about = [
    `[QUENDREL VISUAL-TO-CODE CONTRACT · Target: ${engineLabel}]`,
    `Section: ${title || "Active View"}`,
    `Source: ${sourceLocation}`,
    ...(selection ? describeElement(selection) : []),
    ...(themeGuideTokens.length > 0 ? [`THEME_GUIDE Tokens: ${themeGuideTokens.join(", ")}`] : []),
    ...(liveConsoleErrors.length > 0 ? [`Live Console/Runtime Faults (${liveConsoleErrors.length}):`] : []),
  ];
  // The instruction comes last and isn't put on one line, so line breaks within it stay.
  const compiledPrompt = [
    // What a page says, or a file's name, may not pass for a line of its own, such as the instruction.
    ...about.map(oneLine),
    ...liveConsoleErrors.map((error) => `  - ${oneLine(error).slice(0, most.shownError)}`),
    `Instruction: ${instruction}`,
  ].join("\n");
  return { engine, engineLabel, structuredPayload, compiledPrompt };
}

function sourceOf(selection: VisualSelection | null | undefined): string {
  const { filePath, line, componentName = "" } = selection ?? {};
  return filePath ? `${filePath}${line ? `:${line}` : ""}` : componentName;
}

/**
 * Unknown values become null instead of undefined, because JSON would drop an undefined key and
 * the reader couldn't tell that it was asked for.
 */
function domNodeOf({ nodeId, selector, tagName, textSnippet = "", boundingBox, computedStyles }: VisualSelection) {
  return {
    nodeId: nodeId ?? null, selector, tagName: tagName ?? null, textSnippet: textSnippet.slice(0, most.text),
    boundingBox: boundingBox ?? null, computedStyles: computedStyles ?? null,
  };
}

function describeElement({ tagName, selector, nodeId, textSnippet, boundingBox: box }: VisualSelection): string[] {
  // Without a box this stays undefined, and the line for it is left out below. Fractions are
  // rounded: x=1.4 and y=2.6 become x=1 and y=3.
  const size = box && `x=${Math.round(box.x)} y=${Math.round(box.y)} w=${Math.round(box.width)} h=${Math.round(box.height)}`;
  return [
    `Element: <${tagName || "node"}> selector="${selector}"${nodeId ? ` data-quendrel-source="${nodeId}"` : ""}`,
    ...(textSnippet ? [`Text: "${oneLine(textSnippet).slice(0, most.shownText)}"`] : []),
    ...(size ? [`Box: ${size}`] : []),
  ];
}
