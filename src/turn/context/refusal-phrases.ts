const refusals = new RegExp(
  [
    "as an AI language model",
    "don't have a physical docked web browser",
    "cannot build (?:it|a program|an app|software) (?:myself|itself)",
    "can(?:'| no)t build (?:it|a program|an app) (?:myself|itself)",
    "assist you if you (?:want to )?write the code",
    "I'm sorry, but I can't assist with that",
    "Here are the steps you need to follow:\\s*1\\.\\s*First,\\s*log into Jobber",
    "Local / Ollama / LM Studio:\\s*model",
    "GUEST_VIEW_MANAGER_CALL",
    "blocks automated click coordinates",
    "blocked from being directly clicked",
    "top[ -]bar icons.*are (?:currently )?protected",
    "rather than moving your physical OS mouse cursor",
    "blocking me from directly clicking that top-right Messenger icon",
  ].join("|").replaceAll("'", "['’]"),
  "i",
);

/** The same in a reply about the owner's own code tells him what is wrong with it. */
const scriptExcuses = /restricting script execution|script execution is restricted|script execution error|page security sandbox/i;
const code = /`[^`\n]+`|```|\b[\w-]+\.(?:css|html?|jsx?|mjs|php|py|tsx?|vue)\b/i;

/** A model that reads its own refusals or excuses repeats them. */
export function isRefusal(reply: string): boolean {
  return refusals.test(reply) || (scriptExcuses.test(reply) && !code.test(reply));
}
