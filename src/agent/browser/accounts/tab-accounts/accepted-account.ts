import { checksumOf } from "#common/text/checksum.ts";
import type { AgentTab, DockedBrowserAgent } from "../../core/contract.ts";
import { normalizeAccountEmail } from "../account-email.ts";

/** The owner is content with the account that a tab shows, until he names one in a later request. */
export function acceptAccountOf({ signedInAccount }: AgentTab, { lastUserPromptText }: DockedBrowserAgent): Required<AgentTab>["accepted"] {
  return { account: normalizeAccountEmail(signedInAccount), request: checksumOf(lastUserPromptText) };
}

/** The account that he was content with there; null where another is meant by now. */
export function findAcceptedAccount({ accepted }: AgentTab, { lastUserPromptText }: DockedBrowserAgent, isAccountNamed: boolean): string | null {
  return accepted && (!isAccountNamed || accepted.request === checksumOf(lastUserPromptText)) ? accepted.account : null;
}
