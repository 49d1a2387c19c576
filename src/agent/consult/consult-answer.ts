import { firstCharacters } from "#common/text/first-characters.ts";
import { readPlanLines } from "#plans/blueprint/plan-lines.ts";

/** Begins the address of an answer that a model gave over its API, not in a page. */
export const apiScheme = "surgical-api://";
export const savedAnswerFile = "docs/web_ai_consult_latest.md";
/** Characters of an answer in the agent's context. */
const longestInline = 9000;
/** Of one that was saved nowhere, the model can't look up the rest. */
const longestUnsaved = 14_000;
const shortestBudget = 1200;
const shortestWindow = 900;
const mostHeadings = 18;
const longestHeading = 90;

interface ShownAnswer {
  provider: string;
  url: string;
  fullMarkdown: string;
  savedFilePath?: string | undefined;
  timedOut?: boolean;
  elapsedMs?: number;
  maxInlineChars?: number;
  /** Marks what the page has said as such. */
  asOutsideText?: (text: string) => string;
}

/** An answer as the model reads it: whole, or its start and end with the way to the rest. */
export function formatConsultAnswerInline(answer: ShownAnswer): string {
  const { savedFilePath = "", asOutsideText = (text) => text } = answer;
  const markdown = answer.fullMarkdown.trim();
  const provider = answer.provider.toUpperCase();
  const budget = Math.max(shortestBudget, answer.maxInlineChars ?? (savedFilePath ? longestInline : longestUnsaved));
  const header = headerOf(answer, provider, markdown);
  if (!markdown) {
    const advice = 'Call <vyra_action>{"tool":"read_page"}</vyra_action> or check if login/verification is required in the docked browser.';
    return `${header}\n⚠️ No visible Markdown answer was extracted yet. ${advice}`;
  }
  if (markdown.length <= budget) return [header, `--- FULL ${provider} RESPONSE ---`, asOutsideText(markdown)].join("\n\n");

  const index = indexOf(markdown);
  const indexTitle = savedFilePath ? `SAVED RESPONSE SECTION INDEX (${savedFilePath})` : "RESPONSE SECTION INDEX";
  const indexBlock = index && `--- 📑 ${indexTitle} ---\n${asOutsideText(index)}`;
  const window = Math.max(shortestWindow, budget - header.length - indexBlock.length - 380);
  const headLength = Math.floor(0.62 * window);
  const head = firstCharacters(markdown, headLength).trimEnd();
  // Half an emoji is no text.
  const tail = markdown.slice(-Math.max(300, window - headLength)).replace(/^[\uDC00-\uDFFF]/, "").trimStart();
  const omitted = Math.max(0, markdown.length - head.length - tail.length);
  const action = JSON.stringify({ tool: "read_code_range", filePath: savedFilePath, startLine: 1, endLine: 220 });
  const wayToRest = savedFilePath
    ? `saved in ${savedFilePath} — use <vyra_action>${action}</vyra_action> to inspect specific code/schema blocks`
    : "left out, and saved in no file; the owner reads the whole answer under Reviews";
  const marker = `... [✂️ ${omitted} middle chars ${wayToRest}] ...`;
  const title = `--- 📖 ${provider} RESPONSE (CONTEXT-BUDGETED WINDOW FOR 8K KV CACHE) ---`;
  return [header, indexBlock, title, asOutsideText(head), `\n${marker}\n`, asOutsideText(tail)].filter(Boolean).join("\n\n");
}

function headerOf({ url, savedFilePath, timedOut, elapsedMs }: ShownAnswer, provider: string, markdown: string): string {
  const state = timedOut ? "PARTIAL (TIMEOUT REACHED)" : "COMPLETE";
  const elapsed = elapsedMs ? `${(elapsedMs / 1000).toFixed(1)}s` : "N/A";
  const lines = [
    `[🤖 ${provider} ${url.startsWith(apiScheme) ? "API" : "WEB"} ARCHITECT CONSULTATION ${state} — ${markdown.length} chars, ${markdown.split("\n").length} lines in ${elapsed}]`,
    `• Source URL: ${url}`,
    savedFilePath && `• 💾 FULL UNEDITED MARKDOWN SAVED TO DISK: ${savedFilePath} (100% of code blocks, schemas & tables preserved)`,
  ];
  return lines.filter(Boolean).join("\n");
}

function indexOf(markdown: string): string {
  // In code, a "#" begins a remark.
  const headings = readPlanLines(markdown.split("\n")).flatMap((read, index) =>
    (read.kind === "heading" ? [`  - L${index + 1}: ${"#".repeat(read.level)} ${firstCharacters(read.text, longestHeading)}`] : []));
  return headings.slice(0, mostHeadings).join("\n");
}
