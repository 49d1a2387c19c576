import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { humanControlHandoff } from "#agent/browser/handoff/human-control-handoff.ts";
import { isContinueWord } from "#conversation/ledger/prompt-intents.ts";
import { getRunningTurn } from "./turn-slot.ts";

/** "OK, done", "I'm signed in now", "Your turn"; and what the owner says behind it, as in "Done. Now open the invoices". */
const through = new RegExp(
  "^(?:(?:ok|okay|yes|so|alright|all|and|now|there|it['’]?s)[,.! ]+){0,3}"
    + "(?:(?:i['’]?m |i am )?(?:done|ready|finished|through|signed in|logged in)|(?:i['’]?m|i am) in|i (?:have )?(?:signed|logged) in|your turn|over to you|(?:you can )?take over(?: again)?|you can (?:go on|continue)|(?:hand|give) (?:it|the browser) back)"
    + "(?:[,.! ]+(?:now|again|please|thanks|go on|continue)(?!\\p{L})){0,2}(?: as [^\\s.!?]+)?(?:[^\\p{L}\\p{N}?]*$|[,.!;:]+ (?<more>.*))",
  "ius",
);

/**
 * Who has the browser may say that he is through, instead of pressing the button for it. True where that is all he says, and a task of the
 * chat has waited for it: as a prompt, the words would wait for the task in their turn.
 */
export function handBackBrowser(sessionId: string, text: string): boolean {
  if (dockedBrowserAgent.controlMode !== "user") return false;
  const said = through.exec(text.trim());
  const running = getRunningTurn();
  if (!(said || isContinueWord(text)) || (running && running.sessionId !== sessionId)) return false;
  humanControlHandoff.handBackToAgent();
  return running !== null && !said?.groups?.["more"];
}
