import { isLocalServerUrl } from "#common/net/local-server.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { normalizeAccountEmail } from "../../accounts/account-email.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { pressesButton } from "../press/press-of-step.ts";
import type { Objection, StepFacts } from "./step-guards.ts";

/** What the owner is told before something leaves from an account that isn't the one meant; "" for any other step. */
export function wrongAccountOf(action: AgentAction, { tab, currentUrl, companyId, unknownAccount = "" }: Pick<StepFacts, "tab" | "currentUrl" | "companyId" | "unknownAccount">): string {
  // Some pages also act on keys that press no button.
  const canSend = pressesButton(action) || action.tool === "press_key";
  if (!canSend || !tab || isLocalServerUrl(currentUrl)) return "";
  // Few pages show who is signed in there, but each company has sign-ins of its own.
  if (tab.companyEntityId && companyId && tab.companyEntityId !== companyId) {
    return `⚠️ This page is open with the sign-ins of ${escapeOutsideText(tab.companyName ?? "") || "another company"}, and the task isn't for that company.`;
  }
  const { signedInAccount = "", matchedWrongCompany } = tab;
  const signedIn = normalizeAccountEmail(signedInAccount);
  const isOther = unknownAccount !== "" && signedIn !== "" && signedIn !== unknownAccount;
  if (tab.accountMatchStatus !== "mismatch" && !isOther) return "";
  const expectedAccount = isOther ? unknownAccount : (tab.expectedAccount ?? "");
  if (matchedWrongCompany) return `⚠️ This page seems to be signed in for ${matchedWrongCompany}.`;
  return `⚠️ This page is signed in as ${escapeOutsideText(signedInAccount) || "somebody else"}${expectedAccount && `, not as ${expectedAccount}`}.`;
}

/** Whatever its button is called, a letter would come from somebody else. Where the page can be held, what it sends tells more. */
export function checkAccount(action: AgentAction, facts: StepFacts): Objection | null {
  const canSend = !facts.holdsSending && pressesButton(action) && facts.element.use !== "link";
  // The question names the account.
  return canSend && wrongAccountOf(action, facts) ? { kind: "ask" } : null;
}
