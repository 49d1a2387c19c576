import { withinTag } from "#common/text/within-tag.ts";

const cardBlockStart = "[ACTIVE VISUAL IDE CARD CONTEXT]";
const cardRequestStart = /^User Request: /m;
const routePrefix = /^\[(?:ROUTE TO|TARGET:) [^\]\n]*\]\s*/;
/** The send path appends it, so nothing of the owner's follows. */
const attachedContext = /<attached_context_pills>[\s\S]*/i;
/** The studio's prompt to go on after a crash holds the one that was cut off. */
const resumedPrompt = /^\[CRASH RECOVERY [^]*?\n- Original Task: "([^]*)"\n- Last Completed Step/;
/** How the messages begin that the agent loop writes in the owner's role. */
const loopMessage =
  /^\[(?:VIRTUAL SCREEN OBSERVATION|FAST BATCH EXECUTED|⚠️ SYSTEM|⚡ SYSTEM|SYSTEM HARNESS|AUTOPILOT BATCH CONTINUATION)/;

/**
 * The owner's own words in a prompt, without what the studio attached: page text in there must
 * neither stop a mission nor change it. "" when none of it is the owner's.
 */
export function promptUserText(prompt: string): string {
  let text = prompt.trim();
  if (loopMessage.test(text)) return "";
  const [, cutOff] = resumedPrompt.exec(text) ?? [];
  if (cutOff !== undefined) return promptUserText(cutOff);
  if (text.startsWith(cardBlockStart)) {
    const request = cardRequestStart.exec(text);
    text = request ? text.slice(request.index + request[0].length) : "";
  }
  return text.replace(routePrefix, "").replace(attachedContext, "").trim();
}

/** Hands the model more along with a prompt, such as texts that others wrote. None of it counts as the owner's words. */
export function withAttachedContext(prompt: string, context: string): string {
  return context ? `${prompt}\n\n${withinTag("attached_context_pills", context)}` : prompt;
}
