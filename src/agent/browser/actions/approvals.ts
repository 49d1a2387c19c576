/*
 * Queues requests for the owner's approval and settles each as a promise of yes or no. A new
 * request joins `waiting`, and the head of that list is what the agent shows as `pendingApproval`.
 * An answer or an abort ends in `close`, which takes the request out, brings up the next and
 * resolves the promise. The owner's answers are also written to the audit record with the quoted
 * typed text left out, whereas an abort resolves to false without a record.
 */
import { cardOfText, type ApprovalCard } from "#common/guards/approvals/approval-card.ts";
import { parseAddress } from "#common/net/address.ts";
import { visibleText } from "#common/text/visible-text.ts";
import { browserToolFacts } from "#common/tools/browser-tools.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { windowFlashAttention } from "#platform/windows/window-attention.ts";
import type { ActionFields, PendingApproval, WritableAgent } from "../core/contract.ts";
import { wantedAddress } from "./guards/wanted-address.ts";
import { actsOnPage } from "./press/press-of-step.ts";

/** Shows the owner one request after the other. A request whose step has ended is denied and goes. */
export function makeApprovals(agent: WritableAgent<ActionFields>) {
  const waiting: PendingApproval[] = [];
  const showNext = () => {
    // An empty list gives null, which takes the card away and passes false for the flashing.
    const [next = null] = waiting;
    // The time starts when a request reaches the front. If B is queued while A is shown, A keeps
    // its time, and B gets its own once A is closed.
    if (next && next !== agent.pendingApproval) next.shownAt = Date.now();
    agent.pendingApproval = next;
    windowFlashAttention(agent.pendingApproval !== null, "approval");
    agent.emit();
  };

  return async function requestApproval(
    action: AgentAction, description: string, signal: AbortSignal, { isAboutPage = Object.hasOwn(browserToolFacts, action.tool), reason = "", site = siteOf(action, agent.currentUrl), chat = "", card = cardOfText(description, reason), isNotedElsewhere = false } = {},
  ): Promise<boolean> {
    if (isAboutPage) await agent.ensureScreenVisible({ isUrgent: true });
    // The signal may have aborted during the wait above. A listener added after that would not
    // fire, and the request would stay in the list with nobody to drop it.
    if (signal.aborted) return false;
    return new Promise((resolve) => {
      // Must run once per request: for one that is already gone, `indexOf` gives -1 and `splice`
      // would take out the last one waiting. `answer` checks for that, and the abort listener is
      // removed here.
      const close = (isApproved: boolean) => {
        waiting.splice(waiting.indexOf(request), 1);
        signal.removeEventListener("abort", drop);
        showNext();
        resolve(isApproved);
      };
      const drop = () => close(false);
      const answer = (isApproved: boolean) => {
        // A second answer, or one after the abort, changes nothing and leaves no second record.
        if (!waiting.includes(request)) return;
        // For another window's step, that one writes it down.
        if (!isNotedElsewhere) noteAnswer(agent, action, description, isApproved);
        close(isApproved);
      };
      // The owner sees the texts after `visibleText`, while the audit record is made from the
      // description as it was passed in.
      const request: PendingApproval = {
        id: `apr_${Date.now()}`, action, description: visibleText(description), reason: visibleText(reason), card: visibleCard(card), site, chat,
        shownAt: 0, resolve: answer,
      };
      signal.addEventListener("abort", drop);
      waiting.push(request);
      showNext();
    });
  };
}

function visibleCard({ headline, facts, why, content, ...rest }: ApprovalCard): ApprovalCard {
  return { headline: visibleText(headline), facts: facts.map(visibleText), why: visibleText(why), content: visibleText(content), ...rest };
}

/** What the owner has answered can't be taken out of the record any more. */
export function noteAnswer(agent: Pick<WritableAgent, "recordAuditChainReceipt">, action: AgentAction, description: string, isApproved: boolean): void {
  agent.recordAuditChainReceipt({
    category: "human_approval",
    action: action.tool || "unknown",
    target: actionText(action, "target", "url", "filePath"),
    outcome: isApproved ? "approved" : "denied",
    actor: "human_approved",
    metadataSummary: withoutTypedText(action, description),
  });
}

function siteOf(action: AgentAction, currentUrl: string): string {
  // A sign-in may name another page than the one in front.
  const address = actsOnPage(action) && parseAddress(wantedAddress(action) || currentUrl);
  // Empty as well for an action that isn't on the page, or an address that can't be parsed.
  return address ? address.host : "";
}

/** For what is stored in the clear: the typed text may be a password. */
export function withoutTypedText(action: AgentAction, description: string): string {
  // Only the text in its quotes is replaced: with "abc" typed, `Type "abc" into "Name"` becomes
  // `Type "…" into "Name"`, and an abc without quotes would stay.
  const typed = actionText(action, "text");
  return typed ? description.replaceAll(`"${typed}"`, '"…"') : description;
}
