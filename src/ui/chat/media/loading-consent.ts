import { useEffect, useMemo, useState } from "react";
import { z } from "zod";
import { carriesData, isKnownAddress, wordsSentBy } from "#agent/browser/actions/guards/carried-data.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { isLocalDevUrl } from "#common/net/local-server.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { namesSite } from "#conversation/limits/lease-origins.ts";
import { getOwnNames } from "#conversation/limits/own-names.ts";
import { getUntrustedInputTaint } from "#conversation/limits/untrusted-data.ts";
import { getWordOrigins } from "#conversation/limits/word-origins.ts";
import { getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { getOwnersChat } from "#conversation/session/session-prompts.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";

/** Their sites have been told already: what was shown once is there again after a restart. */
const loadedAddresses = storedRecord<string[]>({ key: "daravor_loaded_media_v1", schema: z.array(z.string()), initial: [] });
const mostKept = 200;

/**
 * A page that misled the model can have it write what was said here into the address of a picture. So what a reply shows
 * from elsewhere loads by itself only where its address tells nothing; else the owner's click loads it. `alwaysAsks`
 * is for texts from another place than the chat on screen: nobody knows what they could tell.
 */
export function useLoadingConsent(outside: URL | null, alwaysAsks = false): { isHeld: boolean; load: () => void } {
  const address = outside?.href ?? "";
  const isFree = useMemo(
    () => !address || loadedAddresses.getState().includes(address) || (!alwaysAsks && isHarmless(address)),
    [address, alwaysAsks],
  );
  const [wanted, setWanted] = useState("");
  const isHeld = !isFree && wanted !== address;
  useEffect(() => {
    if (!address || isHeld || loadedAddresses.getState().includes(address)) return;
    loadedAddresses.update((known) => [...known, address].slice(-mostKept));
  }, [address, isHeld]);
  return { isHeld, load: () => setWanted(address) };
}

/** Nobody is asked before a picture loads. So its address may tell as little as after a suspicion, whatever the owner wants done. */
const asClosely = { hasSuspectInput: true, errand: "look", ownersTask: "" } as const;

/** The owner named the site, or a page led to this very address. */
function isHarmless(address: string): boolean {
  const sessionId = getCurrentChatSessionId();
  if (getUntrustedInputTaint(sessionId).suspectedPromptInjection) return false;
  const ownersChat = getOwnersChat(sessionId);
  const knownAddresses = dockedBrowserAgent.discoveredPageHrefs;
  const isKnown = isKnownAddress(address, { knownAddresses });
  const ownNames = getOwnNames(sessionId);
  if (!isKnown && wordsIn(wordsSentBy(address)).some((word) => ownNames.has(word))) return false;
  const isExpected = isLocalDevUrl(address) || namesSite(ownersChat, address) || isKnown;
  return isExpected && !carriesData(address, { ownersChat, knownAddresses, wordOrigins: getWordOrigins(sessionId), ...asClosely });
}
