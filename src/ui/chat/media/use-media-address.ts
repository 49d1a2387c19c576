import { useState } from "react";
import { getUntrustedInputTaint } from "#conversation/limits/untrusted-data.ts";
import { getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { readBridgeAddress } from "#platform/bridge-address.ts";
import { bridgeTokens } from "#platform/bridge-tokens.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { outsideHostOf, playableAddress } from "./media-address.ts";
import type { MediaType } from "./media-type.ts";

type MediaAddress =
  | { state: "ready"; address: string }
  /** The bridge's token is on its way. */
  | { state: "waiting" }
  /** A page may have misled the model: only the owner's click tells the host anything. */
  | { state: "held"; host: string; load: () => void }
  | { state: "refused" };

/** The address to load for what a reply names as its source. */
export function useMediaAddress(type: MediaType, source: string, title?: string): MediaAddress {
  // Another one after the host was started anew: then the address changes with it.
  const token = useServiceState(bridgeTokens, ({ mediaReadToken }) => mediaReadToken);
  const [isHeld, setIsHeld] = useState(isInjectionSuspected);
  const address = playableAddress(type, source, title);
  if (!address) return { state: "refused" };
  const host = outsideHostOf(address);
  if (isHeld && host) return { state: "held", host, load: () => setIsHeld(false) };
  if (token || !readBridgeAddress(address)) return { state: "ready", address };
  return { state: getShellBridge()?.getBridgeAuthToken ? "waiting" : "refused" };
}

function isInjectionSuspected(): boolean {
  return getUntrustedInputTaint(getCurrentChatSessionId()).suspectedPromptInjection;
}
