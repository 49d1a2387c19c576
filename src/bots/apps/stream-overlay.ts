import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { buildObsLiveOverlayHtml } from "../vertical/obs-overlay.ts";

export const noOverlayFile = "OBS Studio needs it as a file, which the studio can only write where its program runs on this computer.";

/** OBS shows the overlay from there, also when the studio is closed. "" where there is no file. */
export async function writeOverlayFile(): Promise<string> {
  const page = { botId: "obs-live-overlay", fileNameOverride: "obs-live-overlay.html", htmlContent: buildObsLiveOverlayHtml() };
  const written = await getShellBridge()?.botWorkspaceWriteUi?.(page).catch(() => null);
  return written?.ok ? written.filePath : "";
}

/** What the owner sees of it in the studio. */
export async function buildOverlayPreview(): Promise<string> {
  const filePath = await writeOverlayFile();
  const next = filePath ? `In OBS Studio, add a browser source of 1920 × 1080 with this local file:\n${filePath}` : noOverlayFile;
  return buildObsLiveOverlayHtml(`This lies over your live stream. Your viewers see through it until something is shown; this note they never see.\n${next}`);
}
