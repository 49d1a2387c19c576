import { asRead } from "../../text/as-read.ts";
import { phrasePattern } from "../../text/phrase-pattern.ts";
import { wordsIn } from "../../text/words-in.ts";
import { ordersIn } from "../owner/owners-speech.ts";

export type MutationApproval =
  | { requiresVoiceApproval: false }
  | { requiresVoiceApproval: true; matchedMutationPattern: string; spokenPromptForAoede: string };

const mutation = phrasePattern(
  "delete(?: \\w+)?", "remove (?:client|account|property|job|invoice|quote|card|user)", "void invoice",
  "cancel (?:account|subscription|plan)", "charge card", "refund(?: payment)?", "send invoice", "email (?:invoice|quote)",
  "pay now", "(?:wire|transfer) funds",
);
const approval = phrasePattern("approved?", "confirm(?:ed)?", "yes click it", "go ahead and (?:delete|send)");
/** "Confirm the appointment with Bob" approves nothing else: beside these words, an approval only names what it is about. */
const filler = "i we it this that the a an and my your for me you yes yep yeah sure ok okay please now then go ahead click press is s";

/** Whether a button that destroys something or moves money has to wait until the owner's words approve it. */
export function checkMutationVoiceApproval(buttonText: string, ownersWords: string): MutationApproval {
  const phrase = mutation.exec(asRead(buttonText))?.[0];
  if (!phrase || isApproved(phrase, buttonText, ownersWords)) return { requiresVoiceApproval: false };
  return {
    requiresVoiceApproval: true,
    matchedMutationPattern: phrase,
    spokenPromptForAoede: `I'm at the "${phrase}" confirmation button and highlighted it in amber for you—say "approve" or click it if you want me to execute this action.`,
  };
}

function isApproved(phrase: string, button: string, ownersWords: string): boolean {
  const names = /^delete/i.test(phrase) ? /\bdelete\b/i : /^send/i.test(phrase) ? /\bsend\s+invoice\b/i : null;
  const spoken = new Set([...wordsIn(asRead(button)), ...wordsIn(filler)]);
  return ordersIn(ownersWords).some((order) => {
    return names?.test(order) || (approval.test(order) && wordsIn(order.replace(approval, " ")).every((word) => spoken.has(word)));
  });
}
