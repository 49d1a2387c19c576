/*
 * Narrows a chat's messages to those that belong to the work now active. One predicate first drops
 * messages by kind, then compares project, company and mission, and last the site, which is
 * inferred from the text when the message carries none. The order of the messages stays as it was.
 */
import { inferDomainScope } from "../ledger/domain-scope.ts";
import type { ChatMessage } from "../session/chat-types.ts";

export interface ContextFilter {
  messages: readonly ChatMessage[];
  activeMissionId?: string;
  activeDomainScope?: string;
  cancelledDomains?: readonly string[];
  activeProjectId?: string;
  activeCompanyEntityId?: string;
}

/** Keeps messages of other missions, projects, companies and cancelled sites out of what a model reads. */
export function filterInContextMessages({ messages, ...active }: ContextFilter): ChatMessage[] {
  const cancelled = (active.cancelledDomains ?? []).map((domain) => domain.toLowerCase());
  const activeDomain = active.activeDomainScope?.toLowerCase();
  // A difference counts only when both sides are set, so a missing id excludes nothing: "a"
  // against undefined passes, "a" against "b" does not.
  const isOther = (own: string | undefined, wanted: string | undefined) => Boolean(own && wanted && own !== wanted);
  return messages.filter((message) => {
    if (message.role === "system" || message.error || !message.content.trim()) return false;
    if (message.isRoutedReceipt || message.isColdReceipt) return false;
    if (isOther(message.projectId, active.activeProjectId)) return false;
    if (isOther(message.companyEntityId, active.activeCompanyEntityId)) return false;
    if (isOther(message.missionId, active.activeMissionId)) return false;
    const domain = messageDomain(message);
    return !cancelled.includes(domain) && !isOther(domain, activeDomain);
  });
}

/** The site that a message is about, in lower case; "" when none. */
function messageDomain({ missionDomainScope, content }: Pick<ChatMessage, "missionDomainScope" | "content">): string {
  return (missionDomainScope ?? inferDomainScope(content)).toLowerCase();
}
