import { foldBlankLines } from "#common/text/fold-blank-lines.ts";
import { saysNothing } from "#common/text/says-nothing.ts";
import { normalizePlanMarkdown } from "./normalize-plan-markdown.ts";
import { parseBlueprintMarkdown } from "./parse-blueprint.ts";

interface ExtractedPlanTag {
  title: string;
  planId?: string;
  changeSummary?: string;
  allowSectionRemovals?: boolean;
  markdown: string;
}

const attribute = /([\w-]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g;
/** An open tag with less behind it is a mention, or a plan that has only begun, unless a step stands there: small models forget the end. */
const shortestCutOffPlan = 240;
const writtenStep = /^(?:[-*•]|\d+[.)])[ \t]+\[[ x~]\][ \t]+\S.*\n/im;

/** Takes the plans out of a model's reply. */
export function extractPlanTags(text = ""): { cleanedText: string; extractedPlans: ExtractedPlanTag[] } {
  const extractedPlans: ExtractedPlanTag[] = [];
  // In backticks it is only spoken of.
  const opening = /(?<!`)<vyra_plan(?=[\s>])((?:"[^"]*"|'[^']*'|[^<>"'])*)>/gi;
  const closing = /<\/vyra_plan\s*>/gi;
  const rest: string[] = [];
  let end = 0;
  for (let open = opening.exec(text); open; open = opening.exec(text)) {
    const [, written = ""] = open;
    const start = opening.lastIndex;
    closing.lastIndex = start;
    const close = closing.exec(text);
    const isLongEnough = () => text.length - start >= shortestCutOffPlan || writtenStep.test(text.slice(start));
    const isCutOff = !close && extractedPlans.length === 0 && isLongEnough();
    if (!close && !isCutOff) break;
    const { title, id, planid, summary, changesummary, allowsectionremovals } = readAttributes(written);
    // Of a plan that breaks off, nobody has left out what is missing.
    const told = close ? { planId: id ?? planid, changeSummary: summary ?? changesummary, allowSectionRemovals: allowsectionremovals === "true" || undefined } : {};
    const markdown = normalizePlanMarkdown(text.slice(start, close?.index).trim());
    if (markdown.trim()) extractedPlans.push({ title: parseBlueprintMarkdown(markdown, title).title, ...told, markdown });
    rest.push(text.slice(end, open.index));
    end = close ? closing.lastIndex : text.length;
    opening.lastIndex = end;
  }
  if (end === 0) return { cleanedText: text, extractedPlans };
  return { cleanedText: foldBlankLines([...rest, text.slice(end)].join("")).trim(), extractedPlans };
}

function readAttributes(written: string): Partial<Record<string, string>> {
  const values = [...written.matchAll(attribute)].map(([, name = "", double, single]) => [name.toLowerCase(), (double ?? single ?? "").trim()]);
  return Object.fromEntries(values.filter(([, value = ""]) => value && !saysNothing(value)));
}
