import { asRead } from "../../text/as-read.ts";
import { phrasePattern } from "../../text/phrase-pattern.ts";
import { denying } from "../owners-speech.ts";

export type MutationApproval =
  | { requiresVoiceApproval: false }
  | { requiresVoiceApproval: true; matchedMutationPattern: string; spokenPromptForAoede: string };

const mutation = phrasePattern(
  "delete(?: \\w+)?", "remove (?:client|account|property|job|invoice|quote|card|user)", "void invoice",
  "cancel (?:account|subscription|plan)", "charge card", "refund(?: payment)?", "send invoice", "email (?:invoice|quote)",
  "pay now", "(?:wire|transfer) funds",
);
const approval = ["approved?", "confirm(?:ed)?", "yes click it", "go ahead and (?:delete|send)"];
const anyApproval = phrasePattern(...approval);
const deleteApproval = phrasePattern(...approval, "delete");
const invoiceApproval = phrasePattern(...approval, "send invoice");
const negation = phrasePattern(
  "not", "never", "without", "cannot", "stop", "avoid", "refrain", "nobody", "no one", "until", "unless",
  "(?:do|does|did|ca|wo|is|are|was|were|have|has|had|should|must|would|could)n't",
);

/** In these languages, a verb may stand before what denies it. */
const foreignNegation = new RegExp(`(?<![\\p{L}\\p{N}-])(?:no (?=elimin|borr|suprim)|${denying})(?![\\p{L}\\p{N}-])`, "iu");

/** "I do not approve" approves nothing, nor does "until Ana has approved": in each sentence, only what stands before such a word counts. */
export function ordersIn(ownersWords: string): string[] {
  return ownersWords.split(/[.!?;\r\n]+/).filter((sentence) => !foreignNegation.test(sentence)).map((sentence) => sentence.split(negation, 1)[0] ?? "");
}

/** Whether a button that destroys something or moves money has to wait until the owner's words approve it. */
export function checkMutationVoiceApproval(buttonText: string, ownersWords: string): MutationApproval {
  const phrase = mutation.exec(asRead(buttonText))?.[0];
  if (!phrase || isApproved(phrase, ownersWords)) return { requiresVoiceApproval: false };
  return {
    requiresVoiceApproval: true,
    matchedMutationPattern: phrase,
    spokenPromptForAoede: `I'm at the "${phrase}" confirmation button and highlighted it in amber for you—say "approve" or click it if you want me to execute this action.`,
  };
}

function isApproved(phrase: string, ownersWords: string): boolean {
  const approves = /^delete/i.test(phrase) ? deleteApproval : /^send/i.test(phrase) ? invoiceApproval : anyApproval;
  return ordersIn(ownersWords).some((order) => approves.test(order));
}
