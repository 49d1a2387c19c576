import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";

const yes = /^(?:yes|yep|yeah|ok(?:ay)?|approved?|i approve|go ahead|do it)(?:,? please)?[.!\s]*$/i;
const no = /^(?:no|nope|deny|denied|don['’]?t|do not|i do not approve|i don['’]?t approve)(?:,? please)?[.!\s]*$/i;

/**
 * The owner may answer in words what the approval card asks. False when he says something else. The words don't go into the
 * chat: beside the next prompt, a model would take them for a part of it.
 */
export function answerApproval(text: string): boolean {
  const { pendingApproval } = dockedBrowserAgent.getState();
  const isApproved = yes.test(text.trim());
  if (!pendingApproval || (!isApproved && !no.test(text.trim()))) return false;
  pendingApproval.resolve(isApproved);
  return true;
}
