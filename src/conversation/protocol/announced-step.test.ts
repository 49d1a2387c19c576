import { expect, it } from "vitest";
import { announcesStep } from "./announced-step.ts";

it.each<[reply: string, beforeActing: boolean, afterActing: boolean]>([
  ["I will now look up the opening hours for you.", true, true],
  ["The folder is there.\n\nNow I'll run the script:", true, true],
  ["Ich öffne jetzt die Seite.", true, true],
  ["Ich werde mir das Projekt ansehen.", true, true],
  ["Ich schaue mir das an!", true, true],
  ["Ich sehe drei offene Rechnungen.", false, false],
  ["The form is open. Next, I fill in the address.", false, true],
  ["Running the tests...", false, true],
  ["It opens at 9.", false, false],
  ["I'll look at it once you have signed in.", false, false],
  ["Tell me which of the two, and I'll check the price.", false, false],
  ['The plan is ready. Press "Proceed & Execute", then I\'ll build it.', false, false],
  ["I send the form and then I'll check the list.", true, true],
  ["It costs $4. Let me know if I should check others.", false, false],
  ["Got it, I'll keep that in mind.", false, false],
  ["Shall I open the page?", false, false],
  ["I will check each of them:\n\n- Ann: paid\n- Bob: open", false, false],
])("hears in %j whether a step is still to come", (reply, beforeActing, afterActing) => {
  expect([announcesStep(reply, false), announcesStep(reply, true)]).toEqual([beforeActing, afterActing]);
});
