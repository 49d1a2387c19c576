import { type BlueprintSection, type BlueprintSectionSplit, sectionOf } from "../blueprint-sections.ts";
import { linesOf, readPlanLines } from "../plan-lines.ts";
import { withBoxesOfSteps } from "./boxes-of-steps.ts";
import { shortNamesOf } from "./merge-sections.ts";

/** A smaller heading within a section, with all that stands under it. */
interface Subsection {
  section: BlueprintSection;
  names: string[];
  start: number;
  end: number;
}

/** Writes the text under the smaller heading of that name, such as "### Phase 2" of a checklist. False where there is none, or several. */
export function writeSubsection({ sections }: BlueprintSectionSplit, { normalizedKey: name, body }: BlueprintSection, allowRemovals: boolean): boolean {
  const all = sections.flatMap(subsectionsOf);
  const called = [all.filter(({ names }) => names[0] === name), all.filter(({ names }) => names.includes(name))].find(({ length }) => length > 0) ?? [];
  const [meant] = called;
  if (!meant || called.length > 1) return false;
  const { section, start, end } = meant;
  const lines = linesOf(section.body);
  const [heading = "", ...before] = lines.slice(start, end);
  // Models like to begin the text with its heading.
  const text = body.replace(/^#{3,}\s+(.*)\n*/, (line, title: string) => (sectionOf(title, "").normalizedKey === name ? "" : line));
  if (!text && !allowRemovals) return true;
  const written = text ? [heading, "", withBoxesOfSteps(before.join("\n"), text), ""] : [];
  section.body = [...lines.slice(0, start), ...written, ...lines.slice(end)].join("\n").trim();
  return true;
}

function subsectionsOf(section: BlueprintSection): Subsection[] {
  const lines = readPlanLines(linesOf(section.body));
  return lines.flatMap((read, start) => {
    if (read.kind !== "heading" || read.level < 3) return [];
    const next = lines.findIndex((other, index) => index > start && other.kind === "heading" && other.level <= read.level);
    const titled = sectionOf(read.text, "");
    return [{ section, names: [titled.normalizedKey, ...shortNamesOf(titled)], start, end: next < 0 ? lines.length : next }];
  });
}
