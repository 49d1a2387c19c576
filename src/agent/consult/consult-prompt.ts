/*
 * Builds one text out of a request and the files that go with it, held to a character budget.
 * Files without a path or text and sensitive ones drop out first; the rest are scrubbed, given
 * shares of the room that the request leaves, cut in the middle where too long, and fenced. The
 * joined text is then cut to the budget and scrubbed once more. Nothing is kept between calls.
 */
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import type { ContextFile } from "#common/operations/context-file-operations.ts";
import { isSensitiveConsultFile } from "#common/projects/sensitive-files.ts";
import { fenceAround } from "#common/text/code-fence.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { middleCut } from "#common/text/middle-cut.ts";

/** Characters that a chat page still takes. */
export const longestConsultPrompt = 180_000;
const shortestBudget = 2000;
const leastOfFile = 600;
const verdictRule =
  "(Output Format Rule: Begin line 1 of your reply with exact tag `VERDICT: APPROVED`, `VERDICT: WARNINGS`, or `VERDICT: CRITICAL`, followed by your structured Markdown critique.)";

const fenceLanguages: readonly (readonly [RegExp, string])[] = [
  [/\.prisma$/, "prisma"], [/\.tsx$/, "tsx"], [/\.ts$/, "ts"], [/\.jsx$/, "jsx"], [/\.[cm]?js$/, "js"], [/\.sql$/, "sql"],
  [/\.json$/, "json"], [/\.py$/, "python"], [/\.rs$/, "rust"], [/\.css$/, "css"], [/\.html$/, "html"], [/\.md$/, "markdown"],
];

interface PromptParts {
  question?: string;
  prompt?: string;
  files?: readonly ContextFile[];
  wantsVerdict?: boolean;
  maxTotalChars?: number;
}

function fenceLanguageForPath(path: string): string {
  // The path is lowercased first, so "A.SQL" gets "sql"; an ending that isn't listed, such as
  // ".mts", gets "text".
  return fenceLanguages.find(([ending]) => ending.test(path.toLowerCase()))?.[1] ?? "text";
}

/** The question with its files, short enough for a chat and without anybody's secrets. */
export function buildConsultPrompt({ question, prompt, files = [], wantsVerdict = true, maxTotalChars = longestConsultPrompt }: PromptParts): string {
  const budget = Math.max(shortestBudget, maxTotalChars);
  const request = requestOf(question?.trim() ?? "", prompt?.trim() ?? "", wantsVerdict);
  const attached = files
    .filter(({ path, content }) => path.trim() && content.trim() && !isSensitiveConsultFile(path))
    // Of a key that is cut in two, nobody would know the second half.
    .map(({ path, content }) => ({ path, content: scrubSensitiveText(content.replaceAll("\r\n", "\n").trim()).scrubbedText }));
  const head = [request, "---", "### Attached Workspace Context Files"].filter(Boolean);
  const parts = attached.length > 0 ? [...head, ...blocksOf(attached, budget, head.join("\n\n").length)] : [request];
  // The shares are estimates with lower bounds, so the blocks can overrun; this cut enforces the
  // budget. The second scrub also covers the request and the paths, which the first one didn't
  // touch.
  return scrubSensitiveText(firstCharacters(parts.join("\n\n"), budget)).scrubbedText;
}

function requestOf(question: string, prompt: string, wantsVerdict: boolean): string {
  const text = question && prompt && question !== prompt ? `${question}\n\n${prompt}` : question || prompt;
  // A text that already speaks of "VERDICT:" keeps its own rule. With no text at all the rule
  // stands alone, and trim drops the blank lines before it.
  return !wantsVerdict || /VERDICT *:/i.test(text) ? text : `${text}\n\n${verdictRule}`.trim();
}

function blocksOf(files: readonly ContextFile[], budget: number, headLength: number): string[] {
  const allowances = shareOut(files, Math.max(1200, budget - headLength - 160 * files.length - 200));
  let left = Math.max(1200, budget - headLength - 120);
  const blocks: string[] = [];
  for (const file of files) {
    // Files are taken in the caller's order, so when room runs out the last ones are left out
    // whole.
    if (left <= 200) break;
    const allowance = Math.min(file.content.length, allowances.get(file) ?? leastOfFile, Math.max(leastOfFile, left - 140));
    const block = blockOf(file, allowance);
    blocks.push(block);
    // The 2 is the blank line that joins the parts.
    left -= block.length + 2;
  }
  return blocks;
}

/** Small files stay whole, and leave what they don't need to the larger ones. */
function shareOut(files: readonly ContextFile[], pool: number): ReadonlyMap<ContextFile, number> {
  // With a pool of 10,000 and files of 1000, 6000 and 9000, the first takes 1000 of its 3333; the
  // others get 4500 each.
  const shortestFirst = files.toSorted((one, other) => one.content.length - other.content.length);
  let left = pool;
  return new Map(shortestFirst.map((file, index) => {
    const share = Math.max(leastOfFile, Math.floor(left / (files.length - index)));
    const allowance = Math.min(file.content.length, share);
    left = Math.max(0, left - allowance);
    return [file, allowance];
  }));
}

function blockOf({ path, content }: ContextFile, allowance: number): string {
  const body = middleCut(content, {
    limit: allowance,
    head: Math.floor(0.85 * allowance),
    tail: Math.floor(0.13 * allowance),
    note: () => `\n/* ... [Truncated ${content.length - allowance} chars for prompt budget] ... */\n`,
  });
  const fence = fenceAround(body);
  return [`#### File: \`${path}\``, `${fence}${fenceLanguageForPath(path)}`, body, fence].join("\n");
}
