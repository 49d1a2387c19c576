import { useEffect, useMemo, useState } from "react";
import { z } from "zod";
import { isKnownAddress } from "#agent/browser/actions/guards/known-address.ts";
import { wordsSentBy } from "#agent/browser/actions/guards/told-words.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { isLocalDevUrl } from "#common/net/local-server.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { namesSite, originKeyOf } from "#conversation/limits/lease-origins.ts";
import { getUntrustedInputTaint } from "#conversation/limits/untrusted-data.ts";
import { getWordOrigins } from "#conversation/limits/word-origins.ts";
import { getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { getOthersWords, getOwnersChat } from "#conversation/session/session-prompts.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";

/** Their sites have been told already: what was shown once is there again after a restart. */
const loadedAddresses = storedRecord<string[]>({ key: "daravor_loaded_media_v1", schema: entriesOf(z.string()), initial: [] });
const mostKept = 200;
const pictureEnding = /\.(?:avif|gif|jpe?g|png|svg|webp)(?=\s*$)/i;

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

/** A page led to this very address, or its site is one that the owner has named, and hears nothing but its own words. */
function isHarmless(address: string): boolean {
  const sessionId = getCurrentChatSessionId();
  if (getUntrustedInputTaint(sessionId).suspectedPromptInjection) return false;
  if (isLocalDevUrl(address) || isKnownAddress(address, { knownAddresses: dockedBrowserAgent.discoveredPageHrefs })) return true;
  const ownersChat = getOwnersChat(sessionId);
  // A letter that he has pasted names no site for him.
  const ownWords = getOthersWords(sessionId).reduce((text, words) => text.replaceAll(words, " "), ownersChat);
  if (!namesSite(ownWords, address)) return false;
  // The model also knows his notes, and what he has said here, and can write it in any disguise.
  const there = getWordOrigins(sessionId).bySite.get(originKeyOf(address));
  return wordsIn(wordsSentBy(address).replace(pictureEnding, "")).every((word) => there?.has(word));
}
