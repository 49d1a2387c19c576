import { asRead } from "../../text/as-read.ts";
import { wordsIn } from "../../text/words-in.ts";
import { agreeing, asSaid, isQuestion, refusing, waiting } from "../owner/owners-speech.ts";

/** Each with the sign that stands for it below. */
const phrases = {
  not: "(?:(?:better|rather|certainly) )?(?:(?:dont|do not)(?: want(?: to)?)?|not|never(?! mind))",
  no: `no need|(?:leave|keep) (?:it|him|her|them)(?: alone)?|forget it|never mind|(?:that ?i?s )?(?:the )?wrong(?: one)?|i ?d rather not|i said no|skip|n|${refusing}|${waiting}`,
  /** Alone, these may only urge an agent that seems to stand still. */
  on: "carry on|continue|go on|go(?! ahead| for)",
  yes: "(?:fine|good|ok|okay|works) (?:by|for|with) me|looks good to me|that works|sure thing|be my guest|by all means|all good|allowed|y|i ?a?m sure|"
    // "Correct it" wants something changed.
    + `that ?i?s (?:correct|right)|${agreeing}|(?<!please )correct(?! (?:an?|it|please|that|the|them|these|this)(?: |$))|exactly|you can`,
  filler: "i|s|lets|let(?= s(?: |$))|is|its|thats|him|her|them|one|please|just|now|then|and|it|that|this|the|a|an|right(?! one)|yet|once|so|das|es|"
    + "thanks|thank you|bitte|danke|merci|por favor|gracias|grazie|obrigad[oa]",
};
const groups = Object.entries(phrases).map(([name, words]) => `(?<${name}>${words})`);
const phrase = new RegExp(`(?<= |^)(?:${groups.join("|")}|\\S+)(?= |$)`, "gu");

/**
 * What a message says to an approval card: true or false, or null where it isn't sure to be an answer. "Yes, but not that
 * one" is meant for the agent, and so is "Confirm the appointment with Bob" beside a card about deleting it. `headline` is what he reads first.
 */
export function readApprovalAnswer(text: string, description: string, headline = ""): boolean | null {
  const answer = readSigns(signsIn(text, description));
  if (answer !== null || headline === "") return answer;
  const signs = signsIn(text, `"${headline}"`);
  // "Cancel" beside "Cancel the table" may be meant for the task.
  return signs.startsWith("C") ? null : readSigns(signs);
}

function signsIn(text: string, description: string): string {
  if (text.length > 200 || /[?？]/.test(text) || isQuestion(text)) return "?";
  const { commands, words } = stepWords(description);
  const said = asSaid(text.replaceAll("👍", " yes ").replaceAll("👎", " no "));
  return [...said.matchAll(phrase)].map(({ 0: part, groups: { not, no, on, yes, filler } = {} }) => {
    if (not) return "!";
    if (commands.has(part) && part !== "no") return "C";
    // "Leave it" beside "Leave the group" may mean either.
    if (no) return commands.has(part.split(" ", 1)[0] ?? "") ? "?" : "N";
    if (on) return "G";
    if (yes) return "Y";
    return words.has(part) ? "W" : filler ? "" : "?";
  }).join("");
}

function readSigns(signs: string): boolean | null {
  if (/^(?:Y[YG]*|Y*C{1,2}[WYG]*)$/.test(signs)) return true;
  return /^(?:N+|N*![YCW]*|Y!)$/.test(signs) ? false : null;
}

/** The verbs that the card's step begins with, as "Delete" in `Click element "Delete client" on Clients`, and all its words. */
function stepWords(description: string): { commands: ReadonlySet<string>; words: ReadonlySet<string> } {
  const [line = ""] = asRead(description).split("\n", 1);
  // The page's title may name anything.
  const label = /"(.*)"/.exec(line.replace(/" on .*$/, '"'))?.[1] ?? "";
  const commands = [line, ...label.split(" · ")].flatMap((part) => wordsIn(part).slice(0, 1));
  return { commands: new Set(commands), words: new Set(wordsIn(label)) };
}
