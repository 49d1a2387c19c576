import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { getMissionLedger } from "#conversation/ledger/mission-ledger.ts";
import { recallColdContext, type ColdRecallResult } from "#conversation/memory/cold-recall.ts";
import { chatFact } from "#conversation/session/chat-fact.ts";

const recalled = chatFact<ColdRecallResult | undefined>(undefined);

/** Looks up what the chat's archive knows of a prompt, for the requests that follow. */
export async function recallMemory(sessionId: string, userPrompt: string): Promise<void> {
  const { cancelledDomains, missionDomainScope } = getMissionLedger(sessionId);
  const result = await recallColdContext({
    sessionId,
    companyEntityId: dockedBrowserAgent.getState().activeCompanyEntityId,
    userPrompt,
    cancelledDomains,
    activeDomainScope: missionDomainScope,
  });
  recalled.set(sessionId, result);
}

/** The old messages themselves go with the first request only. */
export function recalledMemoryBlock(sessionId: string, isContinuation: boolean): string {
  const { capsuleIndexBlock = "", ephemeralRecallBlock = "" } = recalled.get(sessionId) ?? {};
  return [capsuleIndexBlock, isContinuation ? "" : ephemeralRecallBlock].filter(Boolean).join("\n\n");
}
