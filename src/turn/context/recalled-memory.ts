import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { getMissionLedger } from "#conversation/ledger/mission-ledger.ts";
import { findArchivedFiles, recallColdContext, type ColdRecallResult } from "#conversation/memory/cold-recall.ts";
import { chatFact } from "#conversation/session/chat-fact.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";

const recalled = chatFact<ColdRecallResult | undefined>(undefined);
/** The earlier messages whose files the prompt names, or else speaks of. */
export const recalledFiles = chatFact<readonly ChatMessage[]>([], { mostChats: 3 });

/** Looks up what the chat's archive knows of a prompt, for the requests that follow. */
export async function recallMemory(sessionId: string, userPrompt: string): Promise<void> {
  const { cancelledDomains, missionDomainScope } = getMissionLedger(sessionId);
  const companyEntityId = dockedBrowserAgent.getState().activeCompanyEntityId;
  const [result, files] = await Promise.all([
    recallColdContext({ sessionId, companyEntityId, userPrompt, cancelledDomains, activeDomainScope: missionDomainScope }),
    findArchivedFiles(sessionId, userPrompt),
  ]);
  recalled.set(sessionId, result);
  recalledFiles.set(sessionId, files.length === 0 && result.withDocument ? [result.withDocument] : files);
}

/** The old messages themselves go with the first request only. */
export function recalledMemoryBlock(sessionId: string, isContinuation: boolean): string {
  const { capsuleIndexBlock = "", ephemeralRecallBlock = "" } = recalled.get(sessionId) ?? {};
  return [capsuleIndexBlock, isContinuation ? "" : ephemeralRecallBlock].filter(Boolean).join("\n\n");
}
