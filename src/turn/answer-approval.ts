import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { ownersMessage } from "./owners-message.ts";

const yes = /^(?:yes|yep|yeah|ok(?:ay)?|approved?|i approve|go ahead|do it)(?:,? please)?[.!\s]*$/i;
const no = /^(?:no|nope|deny|denied|don['’]?t|do not|i do not approve|i don['’]?t approve)(?:,? please)?[.!\s]*$/i;

/** The owner may answer in words what the approval card asks. False when he says something else. */
export function answerApproval(sessionId: string, text: string): boolean {
  const { pendingApproval } = dockedBrowserAgent.getState();
  const isApproved = yes.test(text.trim());
  if (!pendingApproval || (!isApproved && !no.test(text.trim()))) return false;
  chatStore.appendMessages(sessionId, ownersMessage("u", { text, attachments: [] }));
  pendingApproval.resolve(isApproved);
  return true;
}
