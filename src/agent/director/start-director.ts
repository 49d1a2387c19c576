import { runInMainWindow } from "#platform/windows/main-window.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { keepDirectorReport } from "#projects/director/report/keep-report.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";

/** Lets the owner hear and read how the tests of his apps go. Gives back what ends that. */
export function startDirector(): () => void {
  const stops = [
    onWindowEvent("daravor-director-voice-callout", ({ text, isBlockerOrFinalVerdict }) => {
      const settings = loadSettings();
      if (settings.autoSpeak || botVoiceEngine.getStatus().isLiveSession) {
        botVoiceEngine.speakProjectDirectorCallout(text, settings, { isBlockerOrFinalVerdict });
      }
    }),
    runInMainWindow(keepDirectorReport),
  ];
  return () => stops.forEach((stop) => stop());
}
