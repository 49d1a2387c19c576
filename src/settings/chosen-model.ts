import type { AppSettings, ProviderId } from "./app-settings.ts";

export interface ModelChoice {
  provider: ProviderId;
  model: string;
}

export function chosenModel({ activeProvider, activeModel }: AppSettings): ModelChoice {
  return { provider: activeProvider, model: activeModel };
}
