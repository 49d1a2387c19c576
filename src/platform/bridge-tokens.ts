import { bridgeTokenHeader } from "#common/net/media-bridge.ts";
import { getShellBridge, getShellConnection } from "./shell/shell-bridge.ts";
import { observable, type Observable } from "./state/observable.ts";

interface BridgeTokens {
  token: string;
  mediaReadToken: string;
}

const noTokens: BridgeTokens = { token: "", mediaReadToken: "" };
const cached = observable(noTokens);
let request: Promise<BridgeTokens> | null = null;
let isFollowingHost = false;

/** What is known at the moment, for addresses that are made while something is drawn. Listening fetches it. */
export const bridgeTokens: Observable<BridgeTokens> = {
  getState: cached.getState,
  subscribe(listener) {
    void loadCachedBridgeTokens();
    return cached.subscribe(listener);
  },
};

/** Both are empty where no shell answers; then the next call asks again. */
export function loadCachedBridgeTokens(): Promise<BridgeTokens> {
  const known = cached.getState();
  return known.token && !request ? Promise.resolve(known) : askOnce();
}

function askOnce(): Promise<BridgeTokens> {
  request ??= askShell().finally(() => (request = null));
  return request;
}

/** Adds to a request's headers what the local bridge demands. */
export async function withLocalBridgeHeaders(headers: Record<string, string>): Promise<Record<string, string>> {
  const { token } = await loadCachedBridgeTokens();
  return token ? { ...headers, [bridgeTokenHeader]: token } : headers;
}

async function askShell(): Promise<BridgeTokens> {
  const answer = await getShellBridge()?.getBridgeAuthToken?.().catch(() => null);
  if (!answer?.ok || !answer.token) return noTokens;
  followHost();
  const { token, mediaReadToken } = answer;
  const known = cached.getState();
  if (token !== known.token || mediaReadToken !== known.mediaReadToken) cached.update({ token, mediaReadToken });
  return cached.getState();
}

/** A host that was started anew has other tokens. */
function followHost(): void {
  if (isFollowingHost) return;
  isFollowingHost = true;
  getShellConnection()?.status.subscribe((status) => {
    if (status === "connected") void askOnce();
  });
}
