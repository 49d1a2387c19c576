import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { runInOwnersMainWindow } from "#platform/windows/owners-main-window.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { directorRecords, getOrCreateDirectorProjectRecord } from "#projects/director/report/director-records.ts";
import { keepDirectorReport } from "#projects/director/report/keep-report.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { dockedBrowserAgent as agent } from "../browser/core/docked-browser-agent.ts";
import { changeProjectInfo } from "../ide-bridge/bridge-state.ts";
import { blockLiveServer } from "./release/live-server-block.ts";

/** Lets the owner hear and read how the tests of his apps go. Gives back what ends that. */
export function startDirector(): () => void {
  const stops = [
    onWindowEvent("daravor-director-voice-callout", ({ text, isBlockerOrFinalVerdict }) => {
      const settings = loadSettings();
      if (settings.autoSpeak || botVoiceEngine.getStatus().isLiveSession) {
        botVoiceEngine.speakProjectDirectorCallout(text, settings, { isBlockerOrFinalVerdict });
      }
    }),
    runInOwnersMainWindow(keepDirectorReport),
    directorRecords.subscribe(followReleaseMode),
    // A host that has started anew lets every page through.
    getShellBridge()?.onWindowUnknown?.(() => void (agent.isLiveServerBlocked && blockLiveServer(agent, true))),
  ];
  return () => stops.forEach((stop) => stop?.());
}

/** The owner may have changed it in another window: this one must not put it back with the next page that it tests. */
function followReleaseMode(): void {
  if (!agent.projectInfo) return;
  const { directorReleaseMode, ...project } = agent.projectInfo;
  const { releaseMode } = getOrCreateDirectorProjectRecord(project);
  if (releaseMode === directorReleaseMode) return;
  changeProjectInfo(agent, { directorReleaseMode: releaseMode });
  agent.emit();
}
