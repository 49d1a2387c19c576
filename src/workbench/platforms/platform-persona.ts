// Not built yet.
import type { AppSettings } from "#settings/app-settings.ts";

/** How a docked platform shows up in the chat. */
export interface PlatformPersona {
  /** "unified_bot": it shares the studio's chat. */
  chatMode: string;
  win32RelayAutoSubmit: boolean;
}

export interface TaskStartConfirmation {
  platformId: string;
  platformName: string;
  promptText: string;
  transport: string;
  settings: AppSettings;
}

export const platformPersonaStore = {
  getPersona: (_platformId: string): PlatformPersona => ({ chatMode: "separate", win32RelayAutoSubmit: false }),
};

export const platformVoiceAnnouncer = {
  speakTaskStartConfirmation: (_confirmation: TaskStartConfirmation) => Promise.resolve(false),
};
