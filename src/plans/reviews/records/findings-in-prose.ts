/*
 * Walks a reviewer's markdown once, line by line, and collects what it criticises. Headings set
 * the context, list items and table rows become findings, and lines that explain are added to the
 * newest finding while it is still open. That state lives in `findingsInProse` and changes with
 * each line, so the order of its checks matters. Rows of a table go through `findingInRow`, which
 * picks the cells by the words in the table's head.
 */
import { plainLine } from "#common/text/plain-line.ts";
import { cellsOf, linesOf, readPlanLines } from "../../blueprint/plan-lines.ts";

interface ProseFinding {
  /**
   * Filled from tables only; lists and sections leave it "".
   */
  severity: string;
  section: string;
  trap: string;
  why: string;
  fix: string;
}

/** Models like to write it bold, as a heading, in brackets, or with the verdict on the next line. */
export const verdictStart = /^[^\p{L}]*(?:(?:final|overall) )?VERDICT[*`\s]*(?:[:=–—-][*`\s]*|$)/iu;
/** The line under the heads of a table. */
export const tableDivider = /^\|[|\s:-]+$/;
/** Many write their headings so. */
const boldLine = /^\*\*(?!(?:fix|mitigation|remedy|solution|why)\b)([^*]+?):?\*\*:?$/i;
const listItem = /^(\s*)(?:[-*•]|\d+[.)])\s+(.*)/;
/**
 * The colon is required: "Fix: add a lock" explains a finding, while an item "Fix the lock order"
 * is a finding itself.
 */
const fixStart = /^(?:(?:concrete|proposed|recommended|suggested)\s+)?(?:fix|mitigation|recommendation|remedy|solution)\s*:\s*/i;
const whyStart = /^(?:consequence|impact|problem|reason|why(?: it breaks)?)\s*:\s*/i;
/** "2. ", "Issue 2: ", "Risk – " */
const headingLabel = /^[^\p{L}\p{N}]*(?:(?:(?:concern|finding|gap|issue|problem|risk|warning)\s+#?)?\d+\s*[.):–—-]?\s+|(?:concern|finding|gap|issue|problem|risk|warning)\s*[:–—-]\s+)?/iu;
const openBox = /^\[ \]\s+/;
const tickedBox = /^\[x\]\s/i;
/** They stand above findings and name none. */
const generalHeading = /^(?:concerns?|(?:critical |key |main )?(?:findings?|issues?|problems?)|details?|gaps?|recommendations?|review|risks?|warnings?)\b/i;
/**
 * `\b` knows ASCII letters only and would miss the end of "résumé", hence the lookahead at the
 * end.
 */
const praise = /^(?:conclusi[oó]n|fazit|fortalezas|next steps|overall|overview|points forts|positives?|praise|résumé|resumen|stärken|strengths?|summary|what (?:is good|works)|zusammenfassung)(?!\p{L})/iu;

/** What a reviewer who answers in his own form holds against the plan: lists, sections or tables, each with its fixes. */
export function findingsInProse(markdown: string): ProseFinding[] {
  const findings: ProseFinding[] = [];
  /** What is told next belongs to the last one. */
  let isOpen = false;
  /** It is a finding itself, or the section of those below it. */
  let heading = "";
  // Holds until the next heading, so lists and tables under "Strengths" give no findings.
  let isPraise = false;
  let columns: string[] = [];
  const add = (told: Partial<ProseFinding>) => {
    const finding = { severity: "", section: "", trap: "", why: "", fix: "", ...told };
    findings.push(finding);
    isOpen = true;
    // The same object that stands in the list, so `explain` can still fill it in.
    return finding;
  };
  const explain = (finding: ProseFinding, words: string) => {
    // A later fix replaces an earlier one, while reasons are joined with a space.
    if (fixStart.test(words)) finding.fix = words.replace(fixStart, "");
    else finding.why = [finding.why, words.replace(whyStart, "")].filter(Boolean).join(" ");
  };

  for (const read of readPlanLines(linesOf(markdown))) {
    const line = read.line.trim();
    // Skipped lines change no state: a finding stays open across blank lines and code.
    if (read.kind === "fence" || read.kind === "code" || !line || verdictStart.test(line)) continue;
    const headingText = read.kind === "heading" ? read.text : boldLine.exec(line)?.[1];
    if (headingText !== undefined) {
      const title = plainLine(headingText).replace(headingLabel, "");
      isPraise = praise.test(title);
      heading = generalHeading.test(title) || (read.kind === "heading" && read.level === 1) ? "" : title;
      isOpen = false;
      continue;
    }
    if (isPraise) continue;
    if (line.startsWith("|")) {
      const cells = cellsOf(line).map((cell) => plainLine(cell).replaceAll("\\|", "|"));
      // The first row names the columns, in lower case because the patterns in `findingInRow` are.
      if (columns.length === 0) columns = cells.map((cell) => cell.toLowerCase());
      else if (!tableDivider.test(line)) add(findingInRow(columns, cells));
      continue;
    }
    columns = [];
    const [, indent = "", item] = listItem.exec(read.line) ?? [];
    if (item !== undefined && tickedBox.test(item)) continue;
    const words = plainLine((item ?? line).replace(openBox, ""));
    const explains = fixStart.test(words) || whyStart.test(words) || indent.length > 1;
    const current = isOpen ? findings.at(-1) : undefined;
    // "## Token expiry", then "Sessions die early", gives a finding with the heading as trap and
    // the sentence as why; "Fix: refresh them" then fills its fix. Plain text after a list item is
    // dropped unless it starts like a fix or a reason.
    if (current && (explains || (item === undefined && current.trap === heading))) explain(current, words);
    else if (item !== undefined) add({ section: heading, trap: words });
    else if (heading && !current) explain(add({ trap: heading }), words);
  }
  // Filtered only at the end, so that a finding with a short trap still takes up its own
  // explanations.
  return findings.filter(({ trap }) => trap.length >= 8);
}

function findingInRow(columns: readonly string[], cells: readonly string[]): Partial<ProseFinding> {
  const place = (names: RegExp) => columns.findIndex((column) => names.test(column));
  // A column that was not found has index -1, which reads as "".
  const at = (index: number) => cells[index] ?? "";
  const [severity, section, fix] = [place(/sever|prio|level/), place(/section|where|area|location/), place(/fix|recommend|solution|action|mitigat/)];
  const named = place(/trap|issue|problem|finding|risk|gap|concern/);
  const rest = columns.findIndex((column, index) => ![severity, section, fix].includes(index) && /\p{L}{3}/u.test(column));
  return { severity: at(severity), section: at(section), fix: at(fix), trap: at(named >= 0 ? named : rest) };
}
