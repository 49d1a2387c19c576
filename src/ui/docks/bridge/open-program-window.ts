import { programWindowPrefix } from "#platform/windows/main-window.ts";
import { openStudioWindow } from "#platform/windows/open-studio-window.ts";

/** The talk with a coding program, small enough to stand beside it. */
export function openProgramWindow(platformId: string): void {
  const panel = encodeURIComponent(programWindowPrefix + platformId);
  openStudioWindow(`popout=${panel}`, `vyra_popout_${platformId}`, { width: 460, height: 720 });
}
