/** A panel beside other work; the name is what the window's address says. */
export function openPanelWindow(panel: "system" | "mission-control"): void {
  open(`${location.origin}${location.pathname}?popout=${panel}`, `vyra_popout_${panel}`, "width=460,height=640,menubar=no,toolbar=no,location=no,status=no");
}
