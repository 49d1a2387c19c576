import { answersElsewhere } from "#models/home-base/answers-elsewhere.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { isCloudGatewayConnected } from "#settings/brand-config.ts";

/** No model can be reached before the owner has chosen a provider and given its key. */
export function needsProviderKey({ activeProvider, providers, isAwaitingSecrets }: AppSettings): boolean {
  if (activeProvider === "local" || answersElsewhere.getState()) return false;
  if (activeProvider === "gemini") return !isCloudGatewayConnected();
  return !isAwaitingSecrets && providers[activeProvider].apiKey.trim() === "";
}
