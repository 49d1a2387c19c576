/*
 * Tells which lines of a field vanish when a step types into it. It first rules out the steps that
 * add text or replace just a named part, then compares the field's old lines with the new text.
 * The result is a sentence to append, starting with a line break, or "" if nothing is lost.
 */
import { middleCut } from "#common/text/middle-cut.ts";
import { saysNothing } from "#common/text/says-nothing.ts";
import { actionFlag, actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { StepFacts } from "../guards/step-guards.ts";

const longestGone = { head: 700, tail: 300 };

/** What is lost in a field by a text that is written there: the new one alone looks like an addition. */
export function describeReplaced(action: AgentAction, { element: { holds }, typedText, pasted }: StepFacts): string {
  const clearsAll = actionFlag(action, "clearFirst");
  const replaced = actionText(action, "replaces");
  // An explicit false for clearFirst adds to the text. If the flag is left out, typing at the
  // cursor adds as well, but not in a one-line field, whose content counts as replaced. A true
  // flag outweighs the cursor.
  const isAdded = clearsAll === false || (action.isAtCursor === true && !clearsAll && !holds?.isOneLine);
  if (action.tool !== "type" || !holds || isAdded || (replaced && !saysNothing(replaced))) return "";
  // An empty typed text falls back to the pasted one. If both are empty, each filled line of the
  // field counts as gone.
  const text = typedText || (pasted?.text ?? "");
  // A line is kept if it stands anywhere in the new text, even within a longer line or in another
  // order. Blank lines and outer spaces don't count, so a mere change of indentation reports no
  // loss.
  const gone = holds.text.split("\n").map((line) => line.trim()).filter((line) => line && !text.includes(line));
  if (gone.length === 0) return "";
  if (gone.length === 1) return `\nUntil then, ${JSON.stringify(middleCut(gone.join(""), longestGone))} stands in the field, in place of which that comes.`;
  // The exception for a quoted mail and a signature is told just for fields of several lines that
  // aren't expressly cleared.
  const stays = clearsAll || holds.isOneLine ? "" : ", but for a quoted mail and a signature";
  // The number counts all lost lines, even where the quotation is cut in its middle.
  return `\nThat takes the place of what stands in the field until then. So ${gone.length} lines will be gone${stays}: ${JSON.stringify(middleCut(gone.join("\n"), longestGone))}`;
}
