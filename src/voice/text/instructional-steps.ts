import { oneLine } from "#common/text/one-line.ts";
import { mayBeEnglish } from "./english.ts";

const speechTags = /<\/?vyra_speak[^<>]*>/gi;
const mark = "(?:#{2,3}[ \\t]*)?\\*{0,2}";
const stepNumber = "\\d{1,2}[.)]\\s+";
const stepWord = "[Ss][Tt][Ee][Pp]\\s*\\d";
/** Within a line, only a letter that is no small one begins a step after its number: many scripts have but one kind. */
const beforeStep = new RegExp(
  `(?:^|\\s*\\n\\s*)(?=${mark}(?:${stepWord}|${stepNumber}\\S))`
  + `|(?:\\s{2,}|(?<=[.!?。！？][*"”)]{0,3})\\s+)(?=${mark}(?:${stepWord}|${stepNumber}[*"“„«]*(?!\\p{Ll})\\p{L}))`, "u",
);
const namedStep = new RegExp(`^${mark}step\\s*\\d`, "i");
/** "Step 1: Open it", and below that "Take a coin." or "- Take a coin." */
const openLineEnd = /(?<=[\p{L}\p{N})][*`_]{0,3})[ \t]*\n\s*(?:[-*•][ \t]+|(?=\p{Lu}))/gu;
const bullet = /\n\s*[-*•][ \t]+/g;
const numberedStep = new RegExp(`^${mark}${stepNumber}`);
const endsSentence = /[.!?…:;][^\p{L}\p{N}]*$/u;

export interface Walkthrough {
  intro: string;
  steps: string[];
}

/** Cuts a manual into the steps that are heard one at a time. */
export function extractInstructionalStepsFromText(text: string): Walkthrough {
  const [manual = ""] = text.replace(speechTags, "").split(/<vyra_action/i, 1);
  const label = mayBeEnglish(manual) ? (number: number) => `Step ${number}: ` : (number: number) => `${number}. `;
  const intro: string[] = [];
  const steps: string[] = [];
  for (const piece of manual.split(beforeStep).map((part) => part.trim()).filter(Boolean)) {
    const [prefix] = numberedStep.exec(piece) ?? [];
    const lastStep = steps.at(-1);
    // Below the next heading, many manuals begin with 1 again.
    if (prefix) steps.push(inOneLine(label(steps.length + 1) + piece.slice(prefix.length)));
    else if (namedStep.test(piece)) steps.push(inOneLine(piece));
    else if (lastStep === undefined) intro.push(piece);
    else steps[steps.length - 1] = inOneLine(`${lastStep}\n${piece}`);
  }
  return { intro: intro.join(" ").trim(), steps };
}

function inOneLine(text: string): string {
  return oneLine(text.replace(openLineEnd, ". ").replace(bullet, " "));
}

/** A step with what the studio says to it, unless the owner hears another language. */
export function withRemark(step: string, remark: string): string {
  // A short step alone doesn't tell the language; its label goes by the whole manual.
  if (!namedStep.test(step) || !mayBeEnglish(step)) return step;
  return `${step}${endsSentence.test(step) ? "" : "."} ${remark}`;
}
