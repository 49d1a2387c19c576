import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { linesOf, readPlanLines } from "./plan-lines.ts";

/** A level-2 heading of a plan with all that stands under it. */
export interface BlueprintSection {
  rawHeadingLine: string;
  cleanTitle: string;
  normalizedKey: string;
  /** What the section is for, which stays when a model renames it. */
  semanticSlot: string;
  body: string;
}

export interface BlueprintSectionSplit {
  h1Line: string;
  /** What stands before the first section. */
  preamble: string;
  sections: BlueprintSection[];
}

/** How the studio itself names the sections that it writes. */
export const diagramHeading = "1. System Architecture & Data-Flow Map";
export const checklistHeading = "Phased Execution Checklist";

const slots = Object.entries({
  slot_executive_summary: ["executive summary", "architectural scope", "core objective"],
  slot_visual_architecture_map: ["mermaid", "data flow map", "visual map", "system architecture and data flow", "workflow map"],
  slot_file_structure: ["module and file structure", "file structure", "files to modify"],
  slot_execution_checklist: ["phased execution checklist", "execution checklist", "implementation checklist"],
  slot_security_verification: ["security permissions and verification", "verification plan", "security and verification"],
}).map(([slot, phrases]) => ({ slot, pattern: phrasePattern(...phrases) }));

const rule = /^\s*-{3,}\s*$/;

export function splitBlueprintSections(markdown: string): BlueprintSectionSplit {
  const lines = readPlanLines(linesOf(markdown.trimEnd()));
  // Code that was never closed would swallow what comes to stand behind it.
  if (lines.filter(({ kind }) => kind === "fence").length % 2 === 1) lines.push({ line: "```", kind: "fence" });
  let h1Line = "";
  const preamble: string[] = [];
  const found: { heading: string; body: string[] }[] = [];
  for (const read of lines) {
    const { line } = read;
    const level = read.kind === "heading" ? read.level : 0;
    if (level === 2) found.push({ heading: line.trim(), body: [] });
    else if (level === 1 && !h1Line && found.length === 0) h1Line = line.trim();
    else (found.at(-1)?.body ?? preamble).push(line);
  }
  while (preamble[0] !== undefined && isBlankOrRule(preamble[0])) preamble.shift();
  return { h1Line, preamble: bodyOf(preamble), sections: found.map(({ heading, body }) => sectionOf(heading, bodyOf(body))) };
}

/** Small models leave the second level out: "### Phase 1" begins a section of their plans. */
export function liftSections(markdown: string): { markdown: string; isLifted: boolean } {
  const levels = headingLevelsIn(markdown);
  const isLifted = levels.has(3) && !levels.has(2);
  return { markdown: isLifted ? raiseHeadings(markdown) : markdown, isLifted };
}

/** What is written for such a plan, as it stands in the lifted one. */
export function raiseHeadings(markdown: string): string {
  if (headingLevelsIn(markdown).has(2)) return markdown;
  return readPlanLines(linesOf(markdown)).map((read) => (read.kind === "heading" && read.level > 2 ? read.line.replace("#", "") : read.line)).join("\n");
}

export function lowerSections(markdown: string): string {
  return readPlanLines(linesOf(markdown)).map((read) => (read.kind === "heading" && read.level > 1 ? read.line.replace("#", "##") : read.line)).join("\n");
}

function headingLevelsIn(markdown: string): Set<number> {
  return new Set(readPlanLines(linesOf(markdown)).map((read) => (read.kind === "heading" ? read.level : 0)));
}

/** "" when the text has no level-1 heading. */
export function titleOf({ h1Line }: BlueprintSectionSplit): string {
  return h1Line.replace(/^#\s+/, "").replace(/[*`]/g, "").trim();
}

/** A section by its heading, with or without the marks before it. */
export function sectionOf(heading: string, body: string): BlueprintSection {
  const cleanTitle = heading.replace(/^\s*#+\s*/, "").trim();
  return {
    rawHeadingLine: `## ${cleanTitle}`,
    cleanTitle,
    normalizedKey: normalizeSectionKey(cleanTitle),
    semanticSlot: classifySectionSlot(cleanTitle),
    body,
  };
}

export function joinBlueprintSections({ h1Line, preamble, sections }: BlueprintSectionSplit): string {
  return [h1Line, preamble, ...sections.flatMap(({ rawHeadingLine, body }) => [rawHeadingLine, body])].filter(Boolean).join("\n\n");
}

/** Whether two headings are names of one section. "Backend file structure" and "Frontend file structure" aren't. */
export function haveSamePurpose(a: BlueprintSection, b: BlueprintSection): boolean {
  if (a.semanticSlot !== b.semanticSlot || a.semanticSlot.startsWith("custom:")) return false;
  const subject = subjectOf(a);
  const other = subjectOf(b);
  return !subject || !other || subject === other;
}

/** "phase 2" of "Phase 2 Execution Checklist (new)". */
function subjectOf({ cleanTitle, semanticSlot }: BlueprintSection): string {
  const pattern = slots.find(({ slot }) => slot === semanticSlot)?.pattern;
  if (!pattern) return "";
  const others = normalizeSectionKey(cleanTitle.replace(/\([^)]*\)/g, " ")).split(pattern).join(" ");
  return wordsIn(others.replace(/\b(?:and|the|map|diagram)\b/g, " ")).join(" ");
}

export function classifySectionSlot(heading: string): string {
  const key = normalizeSectionKey(heading);
  return slots.find(({ pattern }) => pattern.test(key))?.slot ?? `custom:${key}`;
}

/** The words of a heading. Its number is left out: sections that move get another one. But "3 May" is no third section. */
function normalizeSectionKey(heading: string): string {
  const title = heading.replace(/^[#\s]*(?:\d{1,2}(?:(?:\.\d{1,2})+[.):]?|[.):])\s+)?/, "");
  return wordsIn(title.replaceAll("&", " and ")).join(" ");
}

function bodyOf(lines: readonly string[]): string {
  const first = lines.findIndex((line) => line.trim());
  const last = lines.findLastIndex((line) => !isBlankOrRule(line));
  return first < 0 ? "" : lines.slice(first, last + 1).join("\n");
}

function isBlankOrRule(line: string): boolean {
  return !line.trim() || rule.test(line);
}
