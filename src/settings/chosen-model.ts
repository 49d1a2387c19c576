import type { AppSettings, ProviderId } from "./app-settings.ts";

export interface ModelChoice {
  provider: ProviderId;
  model: string;
}

export function chosenModel({ activeProvider, activeModel }: AppSettings): ModelChoice {
  return { provider: activeProvider, model: activeModel };
}

/** Nothing that the owner works on may reach a model outside. */
export function isLocalOnly({ strictLocalOnlyMode, privacyModeLocalOnly }: Pick<AppSettings, "strictLocalOnlyMode" | "privacyModeLocalOnly">): boolean {
  return Boolean(strictLocalOnlyMode || privacyModeLocalOnly);
}

/** The model of a task that has begun with another: once the owner wants a local one, nothing more of the task may go into the cloud. */
export function modelFromNowOn(begunWith: ModelChoice, settings: AppSettings): ModelChoice {
  return isLocalOnly(settings) || settings.activeProvider === "local" ? chosenModel(settings) : begunWith;
}
