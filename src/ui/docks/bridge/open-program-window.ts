import { programWindowPrefix } from "#platform/windows/main-window.ts";

/** The talk with a coding program, small enough to stand beside it. */
export function openProgramWindow(platformId: string): void {
  const panel = encodeURIComponent(programWindowPrefix + platformId);
  open(`${location.origin}${location.pathname}?popout=${panel}`, `vyra_popout_${platformId}`, "width=460,height=720,menubar=no,toolbar=no,location=no,status=no");
}
