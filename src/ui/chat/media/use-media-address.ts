import { readBridgeAddress } from "#platform/bridge-address.ts";
import { bridgeTokens } from "#platform/bridge-tokens.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { useLoadingConsent } from "./loading-consent.ts";
import { outsideAddressOf, playableAddress } from "./media-address.ts";
import type { MediaType } from "./media-type.ts";

type MediaAddress =
  | { state: "ready"; address: string }
  /** The bridge's token is on its way. */
  | { state: "waiting" }
  /** Only the owner's click tells the host anything. */
  | { state: "held"; host: string; load: () => void }
  | { state: "refused" };

/** The address to load for what a reply names as its source. What a click opens anyway needs no other one. */
export function useMediaAddress(type: MediaType, source: string, title?: string, isOpenedByClick = false): MediaAddress {
  // Another one after the host was started anew: then the address changes with it.
  const token = useServiceState(bridgeTokens, ({ mediaReadToken }) => mediaReadToken);
  const address = playableAddress(type, source, title);
  const outside = address && !isOpenedByClick ? outsideAddressOf(address) : null;
  const { isHeld, load } = useLoadingConsent(outside);
  if (!address) return { state: "refused" };
  if (isHeld && outside) return { state: "held", host: outside.host, load };
  if (token || !readBridgeAddress(address)) return { state: "ready", address };
  return { state: getShellBridge()?.getBridgeAuthToken ? "waiting" : "refused" };
}
