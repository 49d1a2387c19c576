const sizes = { system: [460, 640], "mission-control": [460, 640], "command-center": [1560, 920] } as const;

/** A panel in a window beside other work; the name is what the window's address says. */
export function openPanelWindow(panel: keyof typeof sizes): void {
  const [width, height] = sizes[panel];
  const features = `width=${width},height=${height},menubar=no,toolbar=no,location=no,status=no`;
  open(`${location.origin}${location.pathname}?popout=${panel}`, `vyra_popout_${panel.replace("-", "_")}`, features);
}
